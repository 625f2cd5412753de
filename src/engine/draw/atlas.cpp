/*
 * Reads the sprite list, makes one texture for the whole picture, and keeps the sprites sorted by
 * name, with that texture's id in each of them. Find() relies on this order.
 */
#include "engine/draw/atlas.h"

#include <algorithm>

#include "base/json.h"

Atlas::Atlas(Renderer& renderer, std::string_view json, std::span<const std::byte> png) {
  JsonValue file;
  ReadJson(json, file);
  int width = int(file["width"].Int()), height = int(file["height"].Int());
  // Leaving here keeps the atlas empty: it has no sprites, so Find() answers null to whatever name
  // is asked.
  if (width <= 0 || height <= 0 || width > kLargest || height > kLargest) return;
  Image picture = renderer.HasDevice() ? DecodeImage(png) : Image();
  texture_ = picture ? renderer.NewTexture(picture) : renderer.NewTexture(width, height);
  for (const JsonValue& entry : file["sprites"].Items()) {
    auto number = [&](const char* key, double otherwise = 0) { return float(entry[key].Number(otherwise)); };
    sprites_.push_back({.name = entry["name"].Text(),
                        .texture = texture_.Id(),
                        .pixels = {number("x"), number("y"), number("width"), number("height")},
                        .pivot = {number("pivotX", 0.5), number("pivotY", 0.5)},
                        .pixelsPerUnit = std::max(0.001f, number("pixelsPerUnit", 1)),
                        .left = number("left"),
                        .bottom = number("bottom"),
                        .right = number("right"),
                        .top = number("top")});
  }
  std::ranges::sort(sprites_, {}, &Sprite::name);
}

const Sprite* Atlas::Find(std::string_view name) const {
  // This gives the first name that is not less than the one sought. For an absent name that is a
  // neighbour or the end, hence both tests below.
  auto sprite = std::ranges::lower_bound(sprites_, name, {}, [](const Sprite& s) { return std::string_view(s.name); });
  return sprite != sprites_.end() && sprite->name == name ? &*sprite : nullptr;
}

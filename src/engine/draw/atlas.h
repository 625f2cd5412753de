#pragma once
#include <cstddef>
#include <span>
#include <string_view>
#include <vector>

#include "engine/draw/renderer.h"

// Sprites that share one picture, as the art tool packs them: a PNG file, and a JSON file that says where each lies.
class Atlas {
 public:
  Atlas() = default;
  // Without a device to draw with, the picture is not even decoded; the sprites have their measures all the same.
  Atlas(Renderer& renderer, std::string_view json, std::span<const std::byte> png);

  const Sprite* Find(std::string_view name) const;                 // none where there is none
  const std::vector<Sprite>& Sprites() const { return sprites_; }  // by name

 private:
  static constexpr int kLargest = 8192;  // pixels; a file that says more is broken

  Texture texture_;
  std::vector<Sprite> sprites_;
};

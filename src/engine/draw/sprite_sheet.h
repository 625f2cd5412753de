#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/draw/renderer.h"

// Sprites that share one picture travel as one file: a PNG that any viewer shows, with a text inside that says where
// each sprite lies. A PNG without it is a single picture.
struct SpriteSheet {
  Texture texture;
  std::vector<Sprite> sprites;  // by name
};

// A file that is no PNG gives a sheet without texture. Without a device to draw with the picture is not even decoded;
// the sprites have their measures all the same.
SpriteSheet ReadSpriteSheet(Renderer& renderer, std::string_view file);
std::string WriteSpriteSheet(const Image& picture, const std::vector<Sprite>& sprites);

#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/draw/image.h"
#include "engine/draw/renderer.h"
#include "reader.h"

// Reads the descriptions of data/art/*.art and draws their sprites. data/art/README.md tells how they are written.

// "part sword blade=metal": a drawing that others use, and the colours that it has where they say nothing.
struct ArtPart {
  ArtLine head;
  std::vector<ArtLine> lines;
};

struct ArtSprite {
  std::string name;
  std::vector<ArtLine> settings;  // the sheet's, then its own
  std::string text;               // what "$" stands for: words, or the number of one of a row
  std::vector<ArtLine> lines;
};

struct ArtBook {
  std::map<std::string, Color> colors;
  std::map<std::string, std::string> colorPlaces;  // where each is defined: files share them
  std::map<std::string, ArtPart> parts;
  std::map<std::string, std::vector<ArtSprite>> sheets;
  std::map<std::string, std::string> folders;  // in which the sprites of a sheet lie once more, a file each

  void Read(const std::string& file, std::string_view text);
  std::vector<ArtSprite> SpritesOf(const std::string& sheet) const;  // rows written out
};

struct Drawn {
  Image image;
  Sprite sprite;  // without its place in the sheet
};

Drawn Draw(const ArtBook& book, const ArtSprite& sprite);

#pragma once
#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/draw/renderer.h"
#include "engine/geometry.h"

// Text in two steps. Layout() says where each character stands: in units of the canvas, the same whatever the window's
// size, with or without a device. Draw() paints that with letters made for the very pixels that they cover, so text is
// crisp at any window size. In between, effects may move and colour the characters one by one.

struct TextStyle {
  enum class Across : uint8_t { Left, Center, Right };
  enum class Down : uint8_t { Top, Middle, Bottom };

  float size = 24;  // of the letters, in units
  Color color{};
  bool bold = false;
  Across across = Across::Left;
  Down down = Down::Top;
  bool wrap = true;     // at the width of the area
  float fitDownTo = 0;  // smallest size to which text shrinks that is too large for the area; 0: never
  float lineSpacing = 1;
  float outline = 0;  // width, in units
  Color outlineColor{0, 0, 0, 1};
  bool rich = true;  // heeds <color=#RRGGBB> <color=red> <size=20> <b> <link=id> and their ends
};

// One for each character of the text, line feeds included; tags have none.
struct Letter {
  char32_t character = 0;
  Vec2f place{};      // on the base line
  float advance = 0;  // to the next letter
  float size = 0;
  int link = -1;  // index into TextLayout::links
  bool bold = false;
  std::array<Color, 4> colors{};  // lower left, lower right, upper right, upper left
};

struct TextLink {
  std::string id, text;
  std::vector<Rect> areas;  // one for each line that it touches
};

struct TextLayout {
  std::vector<Letter> letters;
  std::vector<TextLink> links;
  Vec2f size;  // of the lines together
  int lines = 0;
  float outline = 0;
  Color outlineColor;

  const TextLink* LinkAt(Vec2f point) const;
};

class Fonts {
 public:
  // The files of `paths` in order of preference: a later one serves for the characters that those before it lack.
  explicit Fonts(Renderer& renderer, const std::vector<std::string>& paths = DefaultPaths());
  ~Fonts();
  static std::vector<std::string> DefaultPaths();

  // `area` is where the text stands, in the coordinates of `place` at Draw(). A width or height of 0 has no limit.
  TextLayout Layout(std::string_view text, const TextStyle& style, const Rect& area);
  void Draw(const TextLayout& text, const Placement& place, const Color& tint = {}, const Material* material = nullptr);

  // What the text would take, without an area: for layouts that ask for their content's size.
  Vec2f Measure(std::string_view text, const TextStyle& style, float width = 0) {
    return Layout(text, style, {0, 0, width, 0}).size;
  }

 private:
  struct Data;
  std::unique_ptr<Data> data_;
};

#pragma once
#include <array>
#include <string>
#include <string_view>

#include "engine/draw/font.h"
#include "engine/visual.h"

// What widgets are made of: images and texts, drawn into the rectangle of their object.
class Graphic : public Visual {
 public:
  bool touchable = true;  // a finger on it doesn't reach what lies behind
  float light = 1;        // what a control beside it makes of its colour

  // The size at which it shows all that it has; layouts ask for it. A width of 0 has no limit.
  virtual Vec2f PreferredSize(float width) const = 0;
  void Describe(Fields& fields) override;

 protected:
  Renderer::Look Look(float alpha) const;
};

class ImageWidget final : public Graphic {
 public:
  Sprite sprite;  // none: a plain rectangle of its colour
  Renderer::Fill fill = Renderer::Fill::Stretch;
  bool keepShape = false;  // fits into the rectangle without distortion
  bool coversAll = false;  // the same, but nothing stays empty: what is too much lies outside

  void SetNativeSize() { GetObject().SetSize(sprite.Size()); }
  Vec2f PreferredSize(float) const override { return sprite.Size(); }
  void Draw(const Placement& place, float alpha) override;
  void Describe(Fields& fields) override;
};

// Changes the letters of the text beside it whenever they were laid out anew.
class TextEffect : public Component {
 public:
  virtual void Modify(TextLayout& text) = 0;
};

class TextWidget final : public Graphic {
 public:
  TextWidget() { touchable = false; }

  std::string text;
  int shownLetters = -1;  // of all that were laid out; -1: all
  TextStyle style{.size = 30, .across = TextStyle::Across::Center, .down = TextStyle::Down::Middle};

  void Refresh() { known_ = {}; }  // lays out anew: after a TextEffect beside it changed
  const TextLayout& Layout() const;
  const TextLink* LinkAt(Vec2f screen) const;  // null where no link is

  Vec2f PreferredSize(float width) const override;
  void Draw(const Placement& place, float alpha) override;
  void Describe(Fields& fields) override;

 private:
  // What the layout was made from.
  struct Source {
    std::string text;
    TextStyle style;
    Rect area;
    bool operator==(const Source&) const;
  };
  mutable std::optional<Source> known_;
  mutable TextLayout layout_;
  mutable std::optional<std::pair<Source, Vec2f>> measured_;
};

// Writes the text letter by letter. Nothing moves meanwhile, and tags are never seen. Completing it shows the rest.
Tween TypeText(TextWidget& widget, std::string text, float seconds);

constexpr std::array<std::string_view, 3> EnumNames(TextStyle::Across) { return {"Left", "Center", "Right"}; }
constexpr std::array<std::string_view, 3> EnumNames(TextStyle::Down) { return {"Top", "Middle", "Bottom"}; }
void DescribeFields(Fields& fields, TextStyle& style);

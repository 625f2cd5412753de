#pragma once
#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "engine/component.h"
#include "engine/draw/renderer.h"
#include "engine/tween.h"

// What can be seen: sprites and texts of the world, and the widgets below a canvas. A visual only draws itself; where
// it stands in the order of all others is decided when the frame is put together.

enum class SortingLayer : uint8_t {
  Default,
  Actor,
  Effect,
  UpEffect,
  UI,
  PopUI,
  Guide,
  Warn,
  kCount
};  // back to front

constexpr std::array<std::string_view, size_t(SortingLayer::kCount)> EnumNames(SortingLayer) {
  return {"Default", "Actor", "Effect", "UpEffect", "UI", "PopUI", "Guide", "Warn"};
}
constexpr std::array<std::string_view, 2> EnumNames(Renderer::Fill) { return {"Stretch", "Tile"}; }

class Visual : public Component {
 public:
  Color color;
  std::shared_ptr<const Material> material;  // shared by all that hold it; none: painted plainly

  // In the world, within a layer those of a higher order are in front, and of equals the one that stands lower in the
  // picture. Below a canvas only sprites have a place of their own; widgets keep to the canvas and the hierarchy.
  SortingLayer layer = SortingLayer::Default;
  int order = 0;
  float above = 0;  // the ground: what is held or flies stands where its feet would be

  Material& OwnMaterial();  // an own copy, made by the first call; setting `material` gives it up

  // `alpha` is that of the groups around it.
  virtual void Draw(const Placement& place, float alpha) = 0;
  void Describe(Fields& fields) override;

 protected:
  Renderer::Look LookWith(float alpha) const;

 private:
  std::shared_ptr<Material> own_;
};

// All that is worn or held below its object stands where that does, or so much lower in the picture; what comes later
// in the hierarchy is in front.
class StandsAsOne final : public Component {
 public:
  float nearer = 0;
};

// A sprite in the world, or an effect between widgets.
class SpriteRenderer final : public Visual {
 public:
  Sprite sprite;
  bool flipX = false, flipY = false;
  std::optional<Vec2f> size;  // none: the sprite's own
  Renderer::Fill fill = Renderer::Fill::Stretch;
  bool add = false;  // light upon what lies below

  Rect Bounds() const;  // in the world
  void Draw(const Placement& place, float alpha) override;
  void Describe(Fields& fields) override;
};

// Sprites that keep their places, drawn as one: a ground with all that grows on it, the stones of a wall.
class SpriteField final : public Visual {
 public:
  struct Piece {
    Sprite sprite;
    Rect area;  // from the object
    Renderer::Fill fill = Renderer::Fill::Stretch;
  };
  std::vector<Piece> pieces;  // back to front

  void Draw(const Placement& place, float alpha) override;
};

Tween ColorTo(Visual& visual, const Color& end, float seconds);
Tween FadeTo(Visual& visual, float alpha, float seconds);

Rect BoundsOf(const Placement& place, const Rect& area);  // the upright rectangle around a placed one

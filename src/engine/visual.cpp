#include "engine/visual.h"

#include "engine/app.h"

REGISTER_COMPONENT(SpriteRenderer);
REGISTER_COMPONENT(SpriteField);
REGISTER_COMPONENT(StandsAsOne);

Material& Visual::OwnMaterial() {
  if (!own_ || material != own_) {
    own_ = material ? std::make_shared<Material>(*material) : std::make_shared<Material>();
    material = own_;
  }
  return *own_;
}

Renderer::Look Visual::LookWith(float alpha) const {
  return {.color = color.WithAlpha(color.a * alpha), .material = material.get()};
}

void Visual::Describe(Fields& fields) { fields("color", color)("layer", layer)("order", order)("above", above); }

Tween ColorTo(Visual& visual, const Color& end, float seconds) {
  return {visual, [&visual] { return visual.color; }, [&visual](const Color& c) { visual.color = c; }, end, seconds};
}

Tween FadeTo(Visual& visual, float alpha, float seconds) {
  return {visual, [&visual] { return visual.color.a; }, [&visual](float a) { visual.color.a = a; }, alpha, seconds};
}

Rect BoundsOf(const Placement& place, const Rect& area) {
  const Vec2f corners[] = {place * area.Min(), place * area.Max(), place * Vec2f{area.Max().x, area.y},
                           place * Vec2f{area.x, area.Max().y}};
  Vec2f min = corners[0], max = corners[0];
  for (const Vec2f corner : corners) {
    min = {std::min(min.x, corner.x), std::min(min.y, corner.y)};
    max = {std::max(max.x, corner.x), std::max(max.y, corner.y)};
  }
  return Rect::Between(min, max);
}

Rect SpriteRenderer::Bounds() const {
  return BoundsOf(GetObject().WorldPlacement(), sprite.Bounds(size.value_or(sprite.Size())));
}

void SpriteRenderer::Draw(const Placement& place, float alpha) {
  Placement flipped = place;
  if (flipX) flipped.right = -flipped.right;
  if (flipY) flipped.up = -flipped.up;
  Renderer::Look look = LookWith(alpha);
  look.fill = fill;
  look.add = add;
  GetApp().renderer.Draw(sprite, flipped, sprite.Bounds(size.value_or(sprite.Size())), look);
}

void SpriteRenderer::Describe(Fields& fields) {
  Visual::Describe(fields);
  fields("sprite", sprite)("flipX", flipX)("flipY", flipY)("size", size)("fill", fill)("add", add);
}

void SpriteField::Draw(const Placement& place, float alpha) {
  Renderer::Look look = LookWith(alpha);
  for (const Piece& piece : pieces) {
    look.fill = piece.fill;
    GetApp().renderer.Draw(piece.sprite, place, piece.area, look);
  }
}

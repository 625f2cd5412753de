#include "battle/effect/damage_area.h"

#include "base/text.h"

namespace {
bool IsInRectangle(const DamageArea& area, Vec2 center, Vec2 position, Fixed size) {
  const Vec2 forward = area.direction.Normalized();
  const Fixed halfLength = area.second / 2000, halfWidth = Fixed(area.first) / 2000;
  const Vec2 offset = position - (center + forward * halfLength);
  const Fixed x = Max(Abs(Dot(offset, forward)) - halfLength, 0);
  const Fixed y = Max(Abs(Dot(offset, forward.Perpendicular())) - halfWidth, 0);
  return x <= size && y <= size && x * x + y * y <= size * size;
}

// Whether the middle of what is there lies within the angle.
bool IsInSector(const DamageArea& area, Vec2 center, Vec2 position) {
  constexpr Fixed kHalfDegree = Fixed(0.008726646f);
  const Fixed cosine = Dot(area.direction.Normalized(), (position - center).Normalized());
  const Fixed angle = Acos(Min(Abs(cosine), 1));
  return cosine >= 0 ? angle <= area.first * kHalfDegree : angle > (360 - area.first) * kHalfDegree;
}
}  // namespace

void DamageArea::Setup(const MaterialShapeData::Reader* record) {
  if (!record) return;
  if (const int radius = GetCircleRadius(record); radius >= 1) {
    shape = Shape::Circle;
    second = first = radius;
    return;
  }
  std::string_view text = record->effectDamage_OccurrenceType_MaterializationSingle_Shape_Rectangle();
  shape = Shape::Rectangle;
  if (text.empty()) {
    text = record->effectDamage_OccurrenceType_MaterializationSingle_Shape_Sector();
    shape = text.empty() ? Shape::Circle : Shape::Sector;
  }
  if (text.empty()) return;
  first = ToInt(NextPart(text, ','));
  second = ToInt(NextPart(text, ','));
}

bool DamageArea::Holds(Vec2 center, Vec2 position, Fixed size) const {
  if (shape == Shape::Rectangle) return IsInRectangle(*this, center, position, size);
  const Fixed gap = Distance(position, center) - size;
  if (gap * 1000 > second) return false;
  return shape == Shape::Circle || gap <= 0 || IsInSector(*this, center, position);
}

int GetCircleRadius(const MaterialShapeData::Reader* record) {
  return record ? record->effectDamage_OccurrenceType_MaterializationSingle_Shape_Circle() : 0;
}

Vec2 GetRectData(const MaterialShapeData::Reader* record) {
  if (!record) return {};
  std::string_view text = record->effectDamage_OccurrenceType_MaterializationSingle_Shape_Rectangle();
  const int width = ToInt(NextPart(text, ',')), length = ToInt(NextPart(text, ','));
  return {width, length};
}

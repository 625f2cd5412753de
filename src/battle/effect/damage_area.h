#pragma once
#include "base/vector.h"
#include "battle/data/records/effect.h"

// The ground that damage strikes: a circle or sector about its centre, or a rectangle that begins there and reaches
// forwards. Lengths are in thousandths, as documents have them.
struct DamageArea {
  enum class Shape { Circle, Rectangle, Sector };

  Shape shape = Shape::Circle;
  int first = 0;  // width of a rectangle, opening angle of a sector
  Fixed second;   // length or radius; it grows while a blast spreads
  Vec2 direction;

  void Setup(const MaterialShapeData::Reader* record);
  bool Holds(Vec2 center, Vec2 position, Fixed size) const;  // of something round
};

// Radius of the circle, and width and length of the rectangle, that a record names; zero where it names another shape.
int GetCircleRadius(const MaterialShapeData::Reader* record);
Vec2 GetRectData(const MaterialShapeData::Reader* record);

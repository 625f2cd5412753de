#pragma once
#include "base/vector.h"

// A shape in the battle plane: a circle, a rectangle that lies any way round, or a sector. It tells whether it overlaps
// another. Contacts don't need it: they are found by circles and upright boxes (collision_manager.h).
struct EntityBodyMgr {
  enum class BodyType { Circle, Rectangle, Sector };

  BodyType bodyType = BodyType::Circle;
  Vec2 position;                // the centre, or the tip of a sector
  Vec2 direction = kRight2;     // of length 1; a rectangle's length runs along it, a sector opens to both sides of it
  Fixed length = 0, width = 0;  // of a rectangle
  Fixed radius = 0;             // of the others
  Fixed angle = 0;              // by which a sector opens, in degrees

  // Circles that touch each other overlap; those that touch an edge don't. All sectors overlap each other, and of what
  // else there is, a sector sees the middle alone.
  bool CheckCollide(const EntityBodyMgr& body) const;

 private:
  Vec2 PlaceInFrame(Vec2 point) const;  // along and across the direction
  Fixed HalfExtent(Vec2 axis) const;    // of a rectangle
  bool CoversCircle(const EntityBodyMgr& circle) const;
  bool CoversRectangle(const EntityBodyMgr& other) const;
  bool Sees(const EntityBodyMgr& body) const;
};

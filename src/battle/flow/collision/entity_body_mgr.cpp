#include "battle/flow/collision/entity_body_mgr.h"

#include <algorithm>
#include <array>

namespace {
std::array<Vec2, 2> AxesOf(const EntityBodyMgr& body) { return {body.direction, body.direction.Perpendicular()}; }
}  // namespace

Vec2 EntityBodyMgr::PlaceInFrame(Vec2 point) const {
  return {Dot(point - position, direction), Dot(point - position, direction.Perpendicular())};
}

Fixed EntityBodyMgr::HalfExtent(Vec2 axis) const {
  return (Abs(Dot(direction, axis)) * length + Abs(Dot(direction.Perpendicular(), axis)) * width) / 2;
}

bool EntityBodyMgr::CheckCollide(const EntityBodyMgr& body) const {
  if (bodyType < body.bodyType) return body.CheckCollide(*this);
  switch (bodyType) {
    case BodyType::Circle:
      return (position - body.position).SqrMagnitude() <= (radius + body.radius) * (radius + body.radius);
    case BodyType::Rectangle:
      return body.bodyType == BodyType::Circle ? CoversCircle(body) : CoversRectangle(body);
    case BodyType::Sector:
      return body.bodyType == BodyType::Sector || Sees(body);
  }
  return false;
}

bool EntityBodyMgr::CoversCircle(const EntityBodyMgr& circle) const {
  const Vec2 place = PlaceInFrame(circle.position);
  const Vec2 gap{Max(Abs(place.x) - length / 2, 0), Max(Abs(place.y) - width / 2, 0)};
  return gap.SqrMagnitude() < circle.radius * circle.radius;
}

// Two rectangles are apart when a line along one of their edges parts them.
bool EntityBodyMgr::CoversRectangle(const EntityBodyMgr& other) const {
  const auto overlapsOn = [&](Vec2 axis) {
    return Abs(Dot(other.position - position, axis)) < HalfExtent(axis) + other.HalfExtent(axis);
  };
  return std::ranges::all_of(AxesOf(*this), overlapsOn) && std::ranges::all_of(AxesOf(other), overlapsOn);
}

bool EntityBodyMgr::Sees(const EntityBodyMgr& body) const {
  const Vec2 way = body.position - position;
  const Fixed reach = body.bodyType == BodyType::Circle ? (body.radius + radius) * (body.radius + radius)
                                                        : (body.width + radius) * (body.length + radius);
  return way.SqrMagnitude() <= reach && Acos(Dot(direction, way.Normalized())) < angle / 2 * kDegToRad;
}

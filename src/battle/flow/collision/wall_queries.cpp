#include <algorithm>

#include "battle/flow/collision/collision_manager.h"
#include "battle/map/room.h"

// Walls: what stops bullets, and what is left of an avatar's step.

namespace {
// Whether a body that moves from one place to another touches the wall, or would within one unit ahead. It is tested on
// the ways of its centre and of two opposite corners.
bool IsBoxCollision(const Box& wall, Vec2 half, Vec2 from, Vec2 to, Vec2 direction) {
  return wall.TouchesSegment(from, direction) || wall.TouchesSegment(from - half, to - from) ||
         wall.TouchesSegment(from + half, to - from);
}
}  // namespace

// Of what stops bullets. Not by sections: a muzzle reaches into the outer walls, beyond all of them.
template <class Test>
bool CollisionManager::AnyWall(Test test) const {
  if (!current_) return false;
  return std::any_of(current_->crossBounds.begin(), current_->crossBounds.end(), test) ||
         std::any_of(current_->wallBounds.begin(), current_->wallBounds.end(), test) ||
         std::any_of(current_->doorBounds.begin(), current_->doorBounds.end(),
                     [&](const RoomWallBoundsData::Gate& gate) { return !gate.door->isGateOpen && test(gate.wall); });
}

bool CollisionManager::IsInWallBounds(const Box& body, Vec2 lastPosition, Vec2 position, WallHit& hit) const {
  hit = {{}, body};
  const Vec2 half = (body.Size() * kHalf).Flat();
  const Vec2 middle = (position + lastPosition) * kHalf;

  // All that the tests can reach, and a little more for their rounding: the body's way, and one unit ahead. Most walls
  // lie outside, and most bullets are near none.
  constexpr Fixed kSlack = Fixed::FromRaw(1 << 20);
  const Vec2 margin{Max(half.x, 1) + kSlack, Max(half.y, 1) + kSlack};
  const Box reach{Vec2{Min(position.x, lastPosition.x), Min(position.y, lastPosition.y)} - margin,
                  Vec2{Max(position.x, lastPosition.x), Max(position.y, lastPosition.y)} + margin};

  const auto isHit = [&](const WallBounds& wall) {
    if (!reach.Intersects(wall.box)) return false;
    const Vec2 way = position - lastPosition;
    if (Distance(middle, wall.center) > way.Magnitude() + wall.radius) return false;
    if (!IsBoxCollision(wall.box, half, lastPosition, position, way.Normalized())) return false;
    hit = {wall.box.ClosestPoint(lastPosition).Flat(), wall.box};
    return true;
  };
  return AnyWall(isHit);
}

bool CollisionManager::IsWayFree(Vec2 from, Vec2 to) const {
  return !AnyWall([&](const WallBounds& wall) { return wall.box.TouchesSegment(from, to - from); });
}

bool CollisionManager::IsOnLowWall(Vec2 place) const {
  const auto covers = [&](const Box& low) { return low.Contains(place); };
  return current_ && std::ranges::any_of(current_->roomCheckSplitDatas, [&](const RoomCheckSplitData& section) {
           return std::ranges::any_of(section.unwalkableBounds, covers);
         });
}

std::optional<Vec2> CollisionManager::FirstWall(Vec2 from, Vec2 way) const {
  std::optional<Fixed> nearest;
  AnyWall([&](const WallBounds& wall) {
    Fixed entry = 0, exit = 1;
    const bool isMet = ClipToRange(from.x, way.x, wall.box.min.x, wall.box.max.x, entry, exit) &&
                       ClipToRange(from.y, way.y, wall.box.min.y, wall.box.max.y, entry, exit);
    if (isMet) nearest = Min(entry, nearest.value_or(entry));
    return false;
  });
  if (!nearest) return {};
  return from + way * *nearest;
}

Vec2 CollisionManager::BeforeWalls(Vec2 owner, Vec2 place) const {
  constexpr Fixed kRoom = Fixed(1) / 4;  // for the body of a bullet that flies along the wall
  AnyWall([&](const WallBounds& wall) {
    const Vec2 low = wall.box.min.Flat() - Vec2{kRoom, kRoom}, high = wall.box.max.Flat() + Vec2{kRoom, kRoom};
    if (!Box{Vec3(low), Vec3(high)}.TouchesSegment(owner, place - owner)) return false;
    if (owner.y <= wall.box.min.y) {
      place.y = low.y;
    } else if (owner.y >= wall.box.max.y) {
      place.y = high.y;
    } else {
      place.x = owner.x < wall.center.x ? low.x : high.x;
    }
    return false;
  });
  return place;
}

// Visits what stops an avatar near the box, until a visit answers true. Walls aren't looked up by sections: these end
// where the outer walls go on.
template <class Visit>
void CollisionManager::ForWallsNear(const Box& box, Vec2 position, Visit visit) const {
  if (!current_) return;
  for (const auto* walls : {&current_->crossBounds, &current_->wallBounds}) {
    for (const WallBounds& wall : *walls) {
      if (wall.box.Intersects(box) && visit(wall.box)) return;
    }
  }
  for (const RoomCheckSplitData& section : current_->roomCheckSplitDatas) {
    if (!section.checkBounds.Intersects(box)) continue;
    // Whoever came into one of these gets out.
    for (const Box& wall : section.unwalkableBounds) {
      if (!wall.Contains(position) && visit(wall)) return;
    }
    for (const CustomBroken* prop : section.propBounds) {
      const bool blocks = !prop->IsBroken() && !prop->box().Contains(position);
      if (blocks && visit(prop->box())) return;
    }
    if (!section.hasBlockers) continue;
    for (const RoomCheckSplitData::Filed& filed : section.avatarBounds) {
      if (filed.IsCurrent() && filed.entity->NeedCheckWalkable() && visit(filed.entity->GetRendererBox())) return;
    }
  }
  for (const RoomWallBoundsData::Gate& gate : current_->doorBounds) {
    if (!gate.door->isGateOpen && visit(gate.wall.box)) return;
  }
}

Vec2 CollisionManager::AdjustTargetVelocityExt(Vec2 position, Vec2 velocity, Fixed checkDistance) const {
  if (!needCheckWall_) return velocity;
  const Fixed speed = velocity.Magnitude(), size = (speed + checkDistance) * 2;
  const Box near = Box::Around(position, {size, size, 0});  // a slide may lead anywhere

  // On the axis that stands still the start alone decides, which spares most walls the division.
  bool isXBlocked = false, isYBlocked = false;
  ForWallsNear(near, position, [&](const Box& wall) {
    const bool coversX = wall.min.x <= position.x && position.x <= wall.max.x;
    const bool coversY = wall.min.y <= position.y && position.y <= wall.max.y;
    isXBlocked = isXBlocked || (coversY && wall.TouchesSegment(position, {velocity.x, 0}));
    isYBlocked = isYBlocked || (coversX && wall.TouchesSegment(position, {0, velocity.y}));
    return isXBlocked && isYBlocked;
  });
  if (isXBlocked && isYBlocked) return {};

  const Vec2 free{isXBlocked ? Fixed() : velocity.x, isYBlocked ? Fixed() : velocity.y};
  const Vec2 slide = free.Normalized() * speed;
  const bool isTurned = isXBlocked || isYBlocked;  // then nobody has looked at all of the way yet
  bool isStopped = false;
  ForWallsNear(near, position, [&](const Box& wall) {
    return isStopped = isTurned ? wall.TouchesSegment(position, slide) : wall.Contains(position + slide);
  });
  return isStopped ? Vec2{} : slide;
}

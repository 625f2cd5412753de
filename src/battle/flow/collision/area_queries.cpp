#include "battle/flow/collision/collision_manager.h"
#include "battle/flow/custom_broken.h"

// What lies within an area, section by section: its first wall, then props, then entities.

namespace {
template <class Find>
void FindInSections(const RoomWallBoundsData* room, CampSet camps, int exceptId, List<PCollision2DData>& found,
                    Find find) {
  found.clear();
  if (!room) return;
  for (const RoomCheckSplitData& section : room->roomCheckSplitDatas) {
    Vec2 point;
    if (!find(section.checkBounds, point)) continue;
    if (camps.Has(EntityType::ET_WALL)) {
      for (const Box& wall : section.wallBounds) {
        if (!find(wall, point)) continue;
        found.push_back({.collisionType = EntityType::ET_WALL, .collisionPos = point});
        break;
      }
    }
    if (camps.Has(EntityType::ET_PROP)) {
      for (CustomBroken* prop : section.propBounds) {
        if (prop->IsBroken() || !find(prop->box(), point)) continue;
        found.push_back({.collisionType = EntityType::ET_PROP, .collisionPos = point, .prop = prop});
      }
    }
    for (const RoomCheckSplitData::Filed& filed : section.avatarBounds) {
      IEntity& entity = *filed.entity;
      if (!filed.IsCurrent() || entity.IsDead() || !entity.NeedCheckBounds() || entity.entityId == exceptId) continue;
      const EntityType camp = entity.logicEntityType();
      if (!camps.Has(camp) || !find(entity.GetRendererBox(), point)) continue;
      found.push_back({.collisionType = camp, .collisionPos = point, .avatar = &entity});
    }
  }
}
}  // namespace

void CollisionManager::GetCollisionDatasByCircle(Vec2 origin, Fixed length, Fixed width, Vec2 direction, CampSet camps,
                                                 int exceptId, List<PCollision2DData>& found) const {
  direction = direction.Normalized();
  const int count = width > 0 ? (length / width).Floor() + 2 : 0;
  FindInSections(current_, camps, exceptId, found, [&](const Box& box, Vec2& point) {
    const Vec2 center = box.Center().Flat();
    const Fixed reach = width / 2 + Max(box.max.x - box.min.x, box.max.y - box.min.y) / 2;
    for (int i = 0; i < count; ++i) {
      point = origin + direction * i * width;
      if (Distance(point, center) <= reach) return true;
    }
    return false;
  });
  for (PCollision2DData& hit : found) {
    if (hit.prop) hit.collisionPos = hit.prop->box().Center().Flat();
  }
}

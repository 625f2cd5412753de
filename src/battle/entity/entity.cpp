#include "battle/entity/entity.h"

#include <algorithm>

#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/effect/base_effect.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/flow/collision/collision_manager.h"

IEntity::IEntity(Battle& battle, EntityType type)
    : battle(battle), entityId(battle.NextEntityId()), entityType(type), body(*this), camp_(type) {}

IEntity::~IEntity() = default;

void IEntity::SetLogicEntityType(EntityType camp) {
  camp_ = camp;
  if (AsAvatar()) battle.entities->OnCampChanged();
}

void IEntity::SetPosition(Vec2 position, bool isForce, bool updatePos) {
  const bool isElsewhere = position != position_;
  lastPosition_ = isForce ? position : position_;
  position_ = position;
  if (isForce && isElsewhere) battle.Show(EntityPlaced{entityId});
  // An entity that was never placed stands at the origin, but no way leads from there.
  if (updatePos) battle.collisions->RelocateEntityState(*this, lastPosition_ == Vec2{} ? position : lastPosition_);
}

Box IEntity::GetRendererBox(Vec2) const {
  const Vec3 half = body.HalfBox();
  return {Vec3(position_) - half, Vec3(position_) + half};
}

bool IEntity::IsCollisionOccur(const IEntity& other) {
  if (std::find(contacts_.begin(), contacts_.end(), other.entityId) != contacts_.end()) return false;
  contacts_.push_back(other.entityId);
  collision.hadContact = other.collision.hadContact = true;
  if (other.entityType == EntityType::ET_BULLET) other.collision.heldBy.push_back(entityId);
  return true;
}

bool IEntity::MayPartFrom(int otherId) const {
  const auto holds = [otherId](const List<int>& ids) {
    return std::find(ids.begin(), ids.end(), otherId) != ids.end();
  };
  return collision.hadContact && (entityType != EntityType::ET_BULLET || holds(contacts_) || holds(collision.heldBy));
}

std::uint32_t IEntity::MayPartFromIds() const {
  if (!collision.hadContact) return 0;
  if (entityType != EntityType::ET_BULLET) return ~0u;
  std::uint32_t ids = 0;
  for (const int id : contacts_) ids |= 1u << id % 32;
  for (const int id : collision.heldBy) ids |= 1u << id % 32;
  return ids;
}

void IEntity::OnCollisionExit(const IEntity& other) { std::erase(contacts_, other.entityId); }

bool IEntity::IsCollisionEffect(const IEntity& other) const {
  return logicEntityType() != other.logicEntityType() || IsEffectOwner() || other.IsEffectOwner();
}

#include "battle/entity/components/warning_mgr.h"

#include <algorithm>

#include "battle/battle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/entity_manager.h"
#include "config/tables/monster.h"

WarningMgr::WarningMgr(Avatar& owner, Fixed warningRange) : owner_(owner), range_(warningRange) {
  if (!owner.avatarData.isMonster) return;
  if (const auto row = ConfigUtility::GetMonsterData(owner.avatarData.tplId)) lockTargetId_ = row->defaultTarget;
}

void WarningMgr::Update() {
  if (lockWarning) return;
  targets_.clear();
  if (TakeTaunts()) return;
  EntityManager& entities = *owner_.battle.entities;
  for (int camp = 0; camp < EntityManager::kCamps; ++camp) {
    if (owner_.IsInSameCamp(EntityType(camp))) continue;
    for (Avatar* avatar : entities.AvatarsOfCamp(EntityType(camp))) {
      if (avatar == &owner_ || avatar->IsDead() || !avatar->canBeAtk()) continue;
      if (Distance2(*avatar) <= range_ * range_) targets_.push_back(avatar);
    }
  }
  if (!targets_.empty() || lockTargetId_ < 1) return;
  if (Avatar* avatar = entities.GetAvatarByMonsterId(lockTargetId_); avatar && !avatar->IsDead()) {
    targets_.push_back(avatar);
  }
}

bool WarningMgr::TakeTaunts() {
  std::erase_if(taunting_, [](const Counted<IEntity>& entity) { return !entity->AsAvatar() || entity->IsDead(); });
  for (const auto& entity : taunting_) targets_.push_back(entity->AsAvatar());
  return !taunting_.empty();
}

Fixed WarningMgr::Distance2(const Avatar& avatar) const {
  return (avatar.GetPosition() - owner_.GetPosition()).SqrMagnitude();
}

const List<Counted<Avatar>>& WarningMgr::Source() const {
  IEntity* summoner = owner_.battle.entities->GetEntityByID(owner_.ownerId);
  const Avatar* avatar = summoner && summoner != &owner_ ? summoner->AsAvatar() : nullptr;
  return avatar && avatar->warningMgr ? avatar->warningMgr->Source() : targets_;
}

List<Counted<Avatar>> WarningMgr::GetTargets() const {
  List<Counted<Avatar>> targets;
  for (const auto& avatar : Source()) {
    if (!avatar->IsDead()) targets.push_back(avatar);
  }
  std::sort(targets.begin(), targets.end(),
            [this](const Counted<Avatar>& a, const Counted<Avatar>& b) { return IsNearer(*a, *b); });
  return targets;
}

Avatar* WarningMgr::GetFocusTarget() const {
  Avatar* nearest = nullptr;
  for (const auto& avatar : Source()) {
    if (avatar->IsDead() || avatar->canNotBeFocus) continue;
    if (!nearest || IsNearer(*avatar, *nearest)) nearest = avatar;
  }
  return nearest;
}

bool WarningMgr::IsNearer(const Avatar& a, const Avatar& b) const {
  const Fixed distanceA = Distance2(a), distanceB = Distance2(b);
  return distanceA != distanceB ? distanceA < distanceB : a.entityId < b.entityId;
}

void WarningMgr::SetupLockTarget(Avatar& target) {
  targets_.assign(1, &target);
  lockWarning = true;
}

void WarningMgr::SetupTauntTargets(int tauntId, std::span<const Counted<IEntity>> taunting, bool canCover) {
  if (!canCover_) return;
  taunting_.assign(taunting.begin(), taunting.end());
  canCover_ = canCover;
  tauntId_ = tauntId;
}

void WarningMgr::CleanTauntTargets(int tauntId) {
  if (tauntId != tauntId_) return;
  taunting_.clear();
  canCover_ = true;
  tauntId_ = -1;
}

/*
 * Tracks where an avatar aims and where its focus point sits. Update takes the direction from the
 * target in the two automatic states, otherwise keeps the one given to SetupDirection, and then
 * places the point around the owner.
 */
#include "battle/entity/components/focus_mgr.h"

#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/warning_mgr.h"
#include "config/tables/hero.h"

FocusMgr::FocusMgr(Avatar& owner) : owner_(owner) {
  // Taken once at construction; nothing here follows later speed changes.
  speedZeroState = owner.attrMgr->GetAttrValue(AttrType::AT_SPEED) < 1;
  // Monsters, and heroes without a table row, keep the default radius.
  if (owner.avatarData.isMonster) return;
  if (const auto row = ConfigUtility::GetHeroData(owner.avatarData.tplId)) radius_ = Fixed(row->gunRing);
}

void FocusMgr::Update() {
  if (owner_.IsDead() || lockState) return;
  if (state_ == FocusState::NORMAL || state_ == FocusState::TARGET) {
    if (const IEntity* target = owner_.GetTarget()) direction_ = target->GetPosition() - owner_.GetPosition();
  }
  UpdateFocusPosition();
}

void FocusMgr::UpdateFocusPosition() {
  const Vec2 forward = direction_.Normalized();
  position_ = owner_.GetPosition() + kUp2 * offset_.y + forward * (radius_ + offset_.x);
  // Without a direction the last rotation stays, so the aim does not collapse to zero.
  if (forward != Vec2{}) rotation_ = forward;
}

void FocusMgr::SetupDirection(Vec2 direction, FocusState state) {
  direction_ = direction;
  state_ = state;
}

void FocusMgr::CancelManual() {
  const bool isIdle = owner_.warningMgr && owner_.warningMgr->HasNoTargets();
  state_ = isIdle ? FocusState::NORMAL : FocusState::TARGET;
}

// Asks for the target's position at the time of the call, so the answer can be newer than the
// direction stored by Update.
Vec2 FocusMgr::curDirection() const {
  if (lockState || state_ == FocusState::SKILL_MOVE) return direction_;
  const IEntity* target = owner_.GetTarget();
  return target ? target->GetPosition() - owner_.GetPosition() : direction_;
}

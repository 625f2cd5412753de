#include "battle/entity/player_ctrl.h"

#include "battle/battle.h"
#include "battle/entity/components/focus_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/hero.h"
#include "battle/skill/base_skill.h"
#include "battle/weapon/weapon.h"

// ----- Buttons -----

void PlayerCtrlMgr::OnInput(const BattleInput& input) {
  if (isDisposed_) return;
  PlayerCtrlRenderer& sticks = *hero_.playerCtrlRenderer;
  switch (input.kind) {
    case InputKind::kStickEnter:
      return sticks.OnJoystickEnter();
    case InputKind::kStickMove:
      return sticks.OnJoystickMove(input.direction);
    case InputKind::kStickExit:
      return sticks.OnJoystickExit();
    case InputKind::kAimEnter:
      return sticks.OnEnterChangeFocusState(input.direction, input.flag);
    case InputKind::kAimExit:
      return sticks.OnExistChangeFocusState();
    default:
      break;
  }
  if (input.kind == InputKind::kFireDown) isFireHeld_ = true;
  // Whoever is stunned can let go of the trigger, or the gun would go on by itself.
  if (input.kind == InputKind::kFireUp) {
    isFireHeld_ = false;
    return ReleaseFire();
  }
  if (!CanAct()) return;
  switch (input.kind) {
    case InputKind::kFireDown:
      return PressFire();
    case InputKind::kDodge:
      return Dodge(input);
    case InputKind::kReleaseSpell:
      return ReleaseSkill(input);
    case InputKind::kChangeWeapon:
      if (hero_.enterDodge) return;
      ReleaseFire();
      return hero_.ChangeWeapon(input.serverId, true);
    case InputKind::kReload:
      return Reload();
    default:
      return;
  }
}

const Weapon* PlayerCtrlMgr::ActiveWeapon() const {
  return hero_.weaponMgr ? hero_.weaponMgr->GetActiveWeapon() : nullptr;
}

// A weapon hears of a press once, however often it is repeated; so does the one that takes its place when it is empty.
void PlayerCtrlMgr::PressFire() {
  const Weapon* weapon = ActiveWeapon();
  if (weapon == firing_ || hero_.battle.IsLimited(BattleActionLimitType::LIMIT_FIRE)) return;
  firing_ = weapon;
  hero_.ClickDown();
}

void PlayerCtrlMgr::ReleaseFire() {
  if (!firing_) return;
  firing_ = nullptr;
  hero_.ClickUp();
}

void PlayerCtrlMgr::Reload() {
  const Weapon* weapon = ActiveWeapon();
  if (weapon && !weapon->magazine().IsFull() && !hero_.inFrozen) hero_.Reload();
}

void PlayerCtrlMgr::Dodge(const BattleInput& input) {
  if (hero_.battle.IsLimited(BattleActionLimitType::LIMIT_DODGE)) return;
  ReleaseFire();
  hero_.DodgeAction(input.direction);
}

void PlayerCtrlMgr::ReleaseSkill(const BattleInput& input) {
  if (hero_.battle.IsLimited(BattleActionLimitType::LIMIT_SPELL)) return;
  if (input.id < 0) return hero_.ServantTransformModel();
  BaseSkill* skill = hero_.spellMgr->GetSkillById(input.id);
  if (!skill || !skill->charges.IsPauseOver()) return;
  skill->SetupFireDirection(input.target);
  hero_.TriggerSkill(input.id, input.direction, input.flag);
}

bool PlayerCtrlMgr::CanAct() const { return !isDisposed_ && !hero_.IsDead() && !isLocked_ && !hero_.inControl; }

// Whoever holds the trigger all along goes on behind a portal, after a roll and with another weapon.
void PlayerCtrlMgr::Update() {
  if (isFireHeld_ && CanAct() && !hero_.enterDodge) PressFire();
}

void PlayerCtrlMgr::SetupLockState(bool isLock) {
  isLocked_ = isLock;
  ReleaseFire();
}

// The weapon is told by its manager.
void PlayerCtrlMgr::Dispose() {
  firing_ = nullptr;
  isDisposed_ = true;
}

// ----- Sticks -----

bool PlayerCtrlRenderer::CanMove() const {
  return !hero_.enterDodge && !hero_.lockState && !hero_.IsDead() && !hero_.inControl;
}

void PlayerCtrlRenderer::Update() {
  if (!CanMove()) return;
  if (!isMoving_) {
    if (endsMove_) EndMoveState();
    return;
  }
  const Vec2 direction = moveDir_.Normalized();
  const bool stands = direction == Vec2{};
  stands ? hero_.Stay() : hero_.Move(direction);
  if (inChangeFocus_) {
    hero_.FocusCallBack(focusDir_, FocusState::SKILL_MOVE, false);
  } else {
    hero_.FocusCallBack(direction, FocusState::NORMAL, stands);
  }
  moveDir_ = direction;
}

void PlayerCtrlRenderer::OnJoystickExit() {
  isMoving_ = isHeld_ = false;
  endsMove_ = true;
  if (CanMove()) EndMoveState();
}

void PlayerCtrlRenderer::EndMoveState() {
  hero_.Stay();
  hero_.FocusCallBack(kRight2, FocusState::NORMAL, true);
  moveDir_ = {};
  endsMove_ = false;
}

void PlayerCtrlRenderer::ForceEndMoveState() {
  hero_.Stay();
  isMoving_ = false;
}

void PlayerCtrlRenderer::OnEnterChangeFocusState(Vec2 direction, bool inState) {
  focusDir_ = direction;
  inChangeFocus_ = inState;
  if (!isMoving_ && CanMove()) hero_.FocusCallBack(direction, FocusState::SKILL_MOVE, !inState);
}

void PlayerCtrlRenderer::OnExistChangeFocusState() {
  inChangeFocus_ = false;
  focusDir_ = {};
  if (!isMoving_ && CanMove()) hero_.FocusCallBack({}, FocusState::NORMAL, true);
}

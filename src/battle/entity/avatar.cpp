#include "battle/entity/avatar.h"

#include <algorithm>

#include "base/messages/battleviewmsg.h"
#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/bullet/base_surrounder.h"
#include "battle/data/param_modify.h"
#include "battle/effect/base_effect.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/bullet_bank_mgr.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/components/element_effect_mgr.h"
#include "battle/entity/components/focus_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/surrounder_mgr.h"
#include "battle/entity/components/warning_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/entity/player_ctrl.h"
#include "battle/flow/battle_logic.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/flow/custom_broken.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/path/a_star_path.h"
#include "battle/skill/base_skill.h"
#include "battle/weapon/weapon.h"
#include "config/tables/monster.h"

namespace {
constexpr int kWarningRange = 10;
constexpr int kBackInterval = 5;  // frames that a knock-back moves
}  // namespace

Avatar::Avatar(Battle& battle, EntityType type, CampSet friends) : IEntity(battle, type) { SetupSameCamps(friends); }

Avatar::~Avatar() = default;

void Avatar::Init(AvatarData data, std::string_view bodyPath) {
  avatarData = std::move(data);
  body.Setup(bodyPath);
  InitComponents();
}

// Later managers read earlier ones when they are made.
void Avatar::InitComponents() {
  attrMgr = std::make_unique<AttrMgr>(*this, avatarData);
  healthMgr = std::make_unique<HealthMgr>(*this);
  buffMgr = std::make_unique<BuffMgr>(*this);
  effectMgr = std::make_unique<EffectMgr>(*this);
  spellMgr = std::make_unique<SpellMgr>(*this);
  warningMgr = std::make_unique<WarningMgr>(*this, kWarningRange);
  focusMgr = std::make_unique<FocusMgr>(*this);
  paramModifyMgr_ = std::make_unique<ParamModifyMgr>();
  magicMgr = std::make_unique<MagicValueMgr>(*this);
}

void Avatar::SetupFromRow(const MonsterData& row) {
  warningMgr->ChangeWarningRange(row.warningRange);
  focusMgr->SetupCenterRadius(Fixed(row.gunRing));
  healthMgr->Reset();
  if (row.weaponJson.empty()) {
    focusMgr->SetAutoFocus();
    return;
  }
  weaponMgr = std::make_unique<WeaponMgr>(*this);
  weaponMgr->Init(avatarData);
  weaponMgr->ChangeWeapon(0);
  focusMgr->SetDisableAutoFocus();  // its weapons aim
}

void Avatar::ClearControlState() { inControl = inFrozen = {}; }

void Avatar::SetCanNotBeFocus(bool isHeld) {
  canNotBeFocus.Set(isHeld);
  battle.Show(LookChanged{entityId, LookChanged::Look::kHpBar, !canNotBeFocus, -1, nullptr});
}

// ----- Frame -----

void Avatar::Update() {
  if (focusMgr) focusMgr->Update();
  UpdateDeadLogic();
  if (canAction) UpdateBehaviour();
  if (isInBackState_ && !IsDead()) BackState(kBackInterval);
  ForgetEndedContacts();
}

// A bullet that ends in the avatar never parts from it. A hero may come back.
void Avatar::ForgetEndedContacts() {
  const EntityManager& entities = *battle.entities;
  std::erase_if(contacts_, [&](int id) { return !entities.GetEntityByID(id) && !entities.IsHeroEntityId(id); });
}

void Avatar::UpdateDeadLogic() {
  if (warningMgr) warningMgr->Update();
  if (buffMgr) buffMgr->Update();
  if (effectMgr) effectMgr->Update();
  if (spellMgr) spellMgr->Update();
  if (weaponMgr) weaponMgr->Update();
}

// ----- Behaviour -----

void Avatar::SetupFsmState(bool isActive) {
  isGraphOn_ = isActive;
  if (!isActive || graph_ || body.Graph().empty()) return;
  const StateGraph* graph = battle.graphs->Find(body.Graph());
  if (!graph) return;
  BattleGraphHost host(battle);
  host.avatar = this;
  graph_ = std::make_unique<BattleGraph>(*graph, host, ObjectOf(this));
  graph_->machine.Start();
}

void Avatar::UpdateBehaviour() {
  if (isGraphOn_ && graph_) graph_->machine.Step();
  if (lockTime_ > 0 && battle.frameCount() - lockStartTime_ >= lockTime_) ResumeFsmStates();
}

void Avatar::LockFsmStates(int frames) {
  static const MsgId kLock("lockStateEvent");
  lockTime_ = frames;
  lockStartTime_ = battle.frameCount();
  if (graph_) graph_->machine.Send(kLock);
}

void Avatar::ResumeFsmStates() {
  static const MsgId kResume("resumeLockState");
  lockTime_ = 0;
  if (graph_) graph_->machine.Send(kResume);
}

// ----- Movement -----

Vec2 Avatar::GetForward() const { return focusMgr ? focusMgr->curDirection() : kRight2; }

int Avatar::GetSpeed() const {
  const auto speed = attrMgr ? attrMgr->GetAttrValue(AttrType::AT_SPEED) : 0;
  return speed < 1 ? 5000 : int(speed);
}

void Avatar::Move(Vec2 direction) {
  direction = TurnMove(direction);
  Slide(direction * Fixed(attrMgr->GetAttrValue(AttrType::AT_SPEED)) * kFrameTime / 1000);
  inMoveState_ = true;
}

Vec2 Avatar::TurnMove(Vec2 direction) const {
  return deltaMoveDir_ == 0 ? direction : direction.Turned(deltaMoveDir_).Normalized();
}

void Avatar::Slide(Vec2 velocity) {
  SetupPosition(GetPosition() + battle.collisions->AdjustTargetVelocityExt(GetPosition(), velocity, kHalf));
}

void Avatar::Stay() { inMoveState_ = false; }

void Avatar::AddBackForce(Fixed force, Vec2 direction) {
  backDir_ = direction;
  backVelocity_ = force;
  const auto row = avatarData.isMonster ? ConfigUtility::GetMonsterData(avatarData.tplId) : nullptr;
  const bool stands = row && row->isRepel == 0;
  if (enterDead_) {
    if (avatarData.isMonster && !stands && force > 0) body.EnterDead(direction, force);
    return;
  }
  if (stands || (row && row->repelInterval >= battle.frameCount() - backTime_)) return;
  if (buffMgr && buffMgr->IsImmuneState(ResistanceStateType::Repel)) return;
  backTime_ = battle.frameCount();
  isInBackState_ = true;
}

void Avatar::BackState(int interval) {
  if (battle.frameCount() - backTime_ >= interval) {
    isInBackState_ = false;
  } else if (battle.aStarPath->IsNodeWalkable(GetPosition())) {
    Slide(backDir_ * backVelocity_ / 1000 * kFrameTime);
  }
}

void Avatar::ChangeCampTypes(CampSet camps, IEntity* entity, ILogicBase*, EntityType camp) {
  SetLogicEntityType(entity ? entity->logicEntityType() : camp);
  SetupSameCamps(camps);
}

// ----- Aim, weapons and skills -----

Avatar* Avatar::GetTarget() { return warningMgr ? warningMgr->GetFocusTarget() : nullptr; }

void Avatar::FocusCallBack(Vec2 direction, FocusState state, bool isCancel) {
  if (!focusMgr) return;
  if (isCancel) {
    focusMgr->CancelManual();
  } else {
    focusMgr->SetupDirection(direction, state);
  }
}

void Avatar::ChangeWeapon(std::uint64_t serverId, bool resetSkill) {
  if (!weaponMgr) return;
  const Weapon* weapon = weaponMgr->ChangeWeapon(serverId);
  if (resetSkill) {
    spellMgr->ReloadGroupSpells();
    weaponMgr->ReloadActiveWeaponSpells();
    spellMgr->ResetHeroSkills();
  }
  if (Hero* hero = AsHero()) hero->AddServantEnergy(0, 0);  // tells the energy of the new one
  if (magicMgr) magicMgr->UpdateMagicValue(0);
  if (!weapon) return;
  const BattleType type = battle.data.battleType;
  if (type != BattleType::BT_ROGUE_PVE) {
    spellMgr->SetupWeaponBigTypeSpells(true);
  } else if (battle.battleLogic) {
    battle.battleLogic->RenewExtraTypeBuffs(*this, true);
  }
  if (type == BattleType::BT_ROGUE_PVE || type == BattleType::BT_SURVIVE_ROGUE) {
    battle.Show(BattleViewMsg::RogueBuffChange{.entity = entityId});
  }
}

void Avatar::Reload() {
  if (weaponMgr) weaponMgr->Reload();
}

void Avatar::TriggerSkill(int spellId, Vec2 pos, bool isShowRange) {
  if (spellMgr) spellMgr->TriggerSpell(spellId, pos, isShowRange);
}

// ----- Summons -----

void Avatar::SetupDeadTrigger(std::string_view message) {
  deadTriggers_.push_back(battle.bus.ListenByName(message, this, &Avatar::OnDeadTriggerMsg));
}

void Avatar::OnDeadTriggerMsg(IEntity* about) {
  if (about && about->entityId == ownerId) ForceDead();
}

void Avatar::SetupAutoTransferTag(bool isTransferred, bool isDestroyed) {
  isAutoTransferred_ = isTransferred;
  isAutoDestroyed_ = isDestroyed;
}

// ----- Contacts -----

void Avatar::OnCollisionOccur(PCollision2DData& data) {
  if (entityType != EntityType::ET_PLAYER || data.collisionType != EntityType::ET_PROP) return OnCollisionEnter(data);
  data.collisionType = EntityType::ET_WALL;
  if (data.prop) data.prop->Impact(1, DestroyTrigger::Actor);
}

#include "battle/entity/hero.h"

#include <algorithm>

#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/bullet_bank_mgr.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/surrounder_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/player_ctrl.h"
#include "battle/skill/base_skill.h"
#include "battle/weapon/weapon.h"
#include "config/tables/item.h"

namespace {
constexpr int kSlowDownFrame = 11;  // of a rush; from there on it has 72 % of its speed
}  // namespace

Hero::Hero(Battle& battle)
    : Avatar(battle, EntityType::ET_PLAYER, {EntityType::ET_PLAYER, EntityType::ET_NPC, EntityType::ET_PLAYER_NPC}) {}

Hero::~Hero() = default;

void Hero::InitComponents() {
  Avatar::InitComponents();
  spellMgr->Init();
  weaponMgr = std::make_unique<WeaponMgr>(*this);
  weaponMgr->Init(avatarData);
  bulletBankMgr = std::make_unique<BulletBankMgr>(*this);
  playerCtrlMgr = std::make_unique<PlayerCtrlMgr>(*this);
  playerCtrlRenderer = std::make_unique<PlayerCtrlRenderer>(*this);
  healthMgr->Reset();
  lastHitTime_ = curChargeTime_ = battle.frameCount();
  curDodgeTimes_ = battle.argHelper->dodgeChargeMaxTimes;
  surrounderMgr = std::make_unique<SurrounderMgr>(*this);
  // It may have died on its way, or in its servant's form.
  Stay();
  for (auto& energy : wpServantDatas_) energy.isInTransformState = false;
}

// ----- Frame -----

void Hero::Update() {
  if (playerCtrlRenderer) playerCtrlRenderer->Update();
  UpdateRush();
  if (playerCtrlMgr) playerCtrlMgr->Update();
  Avatar::Update();
  if (healthMgr) healthMgr->Update();
  if (surrounderMgr) surrounderMgr->Update();
  UpdateUntouchable();
  if (inTransformTime_ && battle.frameCount() - transformTime_ >= totalTransTime_) {
    SetCanBeAtk(true);
    inTransformTime_ = false;
  }
  UpdateDodgeCharge();
}

int Hero::GetSpeed() const { return int(attrMgr->GetAttrValue(AttrType::AT_SPEED)); }

bool Hero::IsInJoyControlState() const { return playerCtrlRenderer && playerCtrlRenderer->inChangeFocusState(); }

void Hero::ClickDown() {
  if (weaponMgr) weaponMgr->ClickTrigger();
}

void Hero::ClickUp() {
  if (weaponMgr) weaponMgr->ReleaseTrigger();
}

void Hero::SetLockState(bool isLock) {
  if (playerCtrlMgr) playerCtrlMgr->SetupLockState(isLock);
  lockState = isLock;
  if (isLock) Stay();
}

// ----- Dodge -----

int Hero::GetDodgeChargeMaxTimes() const { return battle.argHelper->dodgeChargeMaxTimes + chargeMaxTmpTimes_; }

int Hero::GetDodgeChargeTime() const { return FramesOf(battle.argHelper->dodgeChargeTime + chargeTmpTime_); }

int Hero::GetInvincibleExtendTime() const {
  return FramesOf(battle.argHelper->dodgeInvincibleExtTime + invincibleExtTime_);
}

// Also holds in the first frames of a battle, before any dodge.
bool Hero::IsInDodgeTime() const { return FramesOf(battle.argHelper->dodgeTime) >= battle.frameCount() - startTime_; }

void Hero::DodgeAction(Vec2 direction) {
  if (IsInDodgeTime() || !IsHasDodgeTimes()) return;
  if (weaponMgr) weaponMgr->EnterDodgeState();
  if (direction == Vec2{} && playerCtrlRenderer && !playerCtrlRenderer->inChangeFocusState()) {
    direction = playerCtrlRenderer->curMoveDir();
  }
  if (direction == Vec2{}) direction = GetForward();
  Stay();
  rushDir_ = TurnMove(direction.Normalized());
  startTime_ = battle.frameCount();
  dodgeSpeed_ = ToInt32(float(GetSpeed()) * 3.0f);
  inEndRush_ = false;
  enterDodge = true;
  enterDodgeExt = false;
  battle.Show(LookChanged{entityId, LookChanged::Look::kDodge, true, -1, nullptr});
  SpendDodge();
  dodgeStateEvent(*this, 0);
}

void Hero::EndDodgeAction() {
  enterDodge = false;
  enterDodgeExt = true;
  inEndRush_ = true;
  endRushTime_ = battle.frameCount();
  Stay();
  battle.Show(LookChanged{entityId, LookChanged::Look::kDodge, false, -1, nullptr});
  dodgeStateEvent(*this, 1);
}

void Hero::UpdateRush() {
  if (enterDodge && !IsInDodgeTime()) {
    EndDodgeAction();
  } else if (enterDodge) {
    Slide(rushDir_ * Fixed(dodgeSpeed_) / 1000 * kFrameTime);
    if (battle.frameCount() - startTime_ == kSlowDownFrame) dodgeSpeed_ = ToInt32(float(dodgeSpeed_) * 0.72f);
  }
  if (inEndRush_ && battle.frameCount() - endRushTime_ > GetInvincibleExtendTime()) inEndRush_ = enterDodgeExt = false;
}

void Hero::SpendDodge() {
  if (curDodgeTimes_ >= GetDodgeChargeMaxTimes()) curChargeTime_ = battle.frameCount();
  --curDodgeTimes_;
  TellDodgeCharge(false);
}

void Hero::UpdateDodgeCharge() {
  if (curDodgeTimes_ >= GetDodgeChargeMaxTimes()) return;
  const bool isAdded = battle.frameCount() - curChargeTime_ >= GetDodgeChargeTime();
  if (isAdded) {
    curChargeTime_ = battle.frameCount();
    ++curDodgeTimes_;
  }
  TellDodgeCharge(isAdded);
}

void Hero::TellDodgeCharge(bool isAdded) {
  dodgeChargeEvent(*this, curDodgeTimes_, curChargeTime_, GetDodgeChargeMaxTimes(), GetDodgeChargeTime(), isAdded);
  battle.Show(ValueChanged{.entityId = entityId,
                           .value = ValueChanged::Value::kDodge,
                           .current = curDodgeTimes_,
                           .maximum = GetDodgeChargeMaxTimes(),
                           .id = battle.frameCount() - curChargeTime_});
}

void Hero::ChangeDodgeAttrs(int chargeTime, int chargeMaxTimes, int addCurTime) {
  chargeTmpTime_ += chargeTime;
  chargeMaxTmpTimes_ += chargeMaxTimes;
  curChargeTime_ += addCurTime;
  if (curDodgeTimes_ >= GetDodgeChargeMaxTimes()) {
    curDodgeTimes_ = GetDodgeChargeMaxTimes();
    TellDodgeCharge(false);
  }
  if (chargeMaxTimes != 0) battle.bus.Send(DodgeMaxTimesChangeMsg{this, GetDodgeChargeMaxTimes()});
}

// ----- Hits and death -----

void Hero::PlayHitAction(bool ignoreImmune) {
  if (isUntouchable || ignoreImmune) return;
  SetupRevDmgTime();
  Avatar::PlayHitAction(ignoreImmune);
  if (!IsInServantState()) battle.bus.Send(ShowHitWhiteMsg{this});
}

void Hero::SetupRevDmgTime() {
  lastHitTime_ = battle.frameCount();
  isUntouchable = true;
}

Fixed Hero::GetUntouchableTime() const { return 3 * (battle.argHelper->injuryShineTimes + extraBlinks_); }

void Hero::UpdateUntouchable() {
  if (isUntouchable && battle.frameCount() - lastHitTime_ > GetUntouchableTime()) isUntouchable = false;
}

// The longer a battle of growing monsters lasts, the more they hurt.
void Hero::RevDmgFixed(DamageTypeData& damage) {
  ScaleByGrowth(damage, false, 1, battle.argHelper->abilityHitParamLimit);
}

void Hero::RunDeadLogic() {
  Avatar::RunDeadLogic();
  isUntouchable = false;
}

void Hero::RemoveRefences() {
  Avatar::RemoveRefences();
  if (playerCtrlMgr) playerCtrlMgr->Dispose();
  if (playerCtrlRenderer) playerCtrlRenderer->Dispose();
  if (surrounderMgr) surrounderMgr->Dispose();
}

void Hero::Dispose() {
  Avatar::Dispose();
  if (playerCtrlMgr) playerCtrlMgr->Dispose();
}

// ----- The servant's form -----

bool Hero::IsInServantState() const { return playerCtrlMgr && playerCtrlMgr->inTransformState; }

void Hero::ServantTransformModel() {
  const BattleServantData* servant = weaponMgr ? weaponMgr->GetServantData() : nullptr;
  const int equipPos = ActiveEquipPos();
  if (!servant || !IsServantEnergyFull(equipPos)) return;
  if (inTransformTime_ || IsInServantState()) ResumeServantModel(curServantData_);
  healthMgr->ServantModelChange(*servant);  // first: it throws where there is no such servant
  curServantData_ = *servant;
  SetCanBeAtk(false);
  Stay();
  if (BaseSkill* attack = spellMgr->AddSpellToList(curServantData_.transformSpellId(), false)) {
    attack->Trigger({}, true, true);
  }
  AddServantEnergy(-battle.argHelper->transformCost, equipPos);  // before the form locks it
  playerCtrlMgr->inTransformState = true;
  for (auto& energy : wpServantDatas_) energy.isInTransformState |= energy.equipPos == equipPos;
  ShowModel(true);
}

void Hero::ResumeServantModel(const BattleServantData& servant) {
  SetCanBeAtk(false);
  Stay();
  if (playerCtrlMgr) playerCtrlMgr->inTransformState = false;
  healthMgr->ClearServantState();
  ShowModel(false);
  if (weaponMgr) weaponMgr->ForceResetWeaponBullets();
  const int spellId = (servant.tplId > 0 ? servant : curServantData_).transformSpellId();
  buffMgr->RemoveFromSourceId(spellId, false, false);
  effectMgr->RemoveFromSourceId(spellId);
  for (auto& energy : wpServantDatas_) energy.isInTransformState = false;
}

// Nobody can hurt the hero for a frame while it changes.
void Hero::ShowModel(bool isServant) {
  inTransformTime_ = true;
  transformTime_ = battle.frameCount();
  totalTransTime_ = 1;
  battle.Show(LookChanged{entityId, LookChanged::Look::kModel, isServant, curServantData_.tplId, nullptr});
  battle.bus.Send(ServantChangeModelMsg{.isTransformed = isServant,
                                        .servantId = curServantData_.tplId,
                                        .hero = this,
                                        .shapeLevel = curServantData_.shapeLevel()});
}

int Hero::ActiveEquipPos() const {
  const Weapon* weapon = weaponMgr ? weaponMgr->GetActiveWeapon() : nullptr;
  return weapon && weapon->infoData() ? int(weapon->infoData()->curPos) : 0;
}

void Hero::AddServantEnergy(int energy, int equipPos) {
  for (auto& data : wpServantDatas_) {
    if (data.isInTransformState || (equipPos > 0 && data.equipPos != equipPos)) continue;
    data.servantEnergy = std::min(data.servantEnergy + energy, battle.argHelper->transformCost);
  }
  TellServantEnergy();
}

void Hero::ClearServantEnergy(int equipPos) {
  for (auto& data : wpServantDatas_) {
    if (equipPos < 1 || data.equipPos == equipPos) data.servantEnergy = 0;
  }
  TellServantEnergy();
}

void Hero::TellServantEnergy() {
  const int equipPos = ActiveEquipPos();
  if (equipPos < 1) return;
  battle.Show(ValueChanged{.entityId = entityId,
                           .value = ValueChanged::Value::kServantEnergy,
                           .current = GetServantEnergy(equipPos),
                           .maximum = battle.argHelper->transformCost,
                           .id = equipPos});
}

int Hero::GetServantEnergy(int equipPos) const {
  if (equipPos == 0) equipPos = ActiveEquipPos();
  for (const auto& data : wpServantDatas_) {
    if (data.equipPos == equipPos) return data.servantEnergy;
  }
  return 0;
}

bool Hero::IsServantEnergyFull(int equipPos) const {
  return (equipPos == 1 || equipPos == 2) && GetServantEnergy(equipPos) >= battle.argHelper->transformCost;
}

// ----- Energies -----

int Hero::EnergyRate::Rate() const {
  int rate = 1000;
  for (const int multiplier : multipliers) rate = int(std::int64_t(rate) * multiplier / 1000);
  return rate + sum;
}

void Hero::EnergyRate::Change(int rate, int multiplier, bool isAdd) {
  sum += rate;
  if (multiplier == 0) return;
  if (isAdd) return multipliers.push_back(multiplier);
  const auto found = std::find(multipliers.begin(), multipliers.end(), multiplier);
  if (found != multipliers.end()) multipliers.erase(found);
}

void Hero::AddSpellAttrData(int energyRate, int times, int multRate, bool isAdd) {
  spellEnergy_.Change(energyRate, multRate, isAdd);
  if (spellMgr) spellMgr->AddSpellStorageTimes(times);
}

void Hero::AddTransferEnergyData(int energyRate, int multRate, bool isAdd) {
  transferEnergy_.Change(energyRate, multRate, isAdd);
}

void Hero::AddElementEnergyData(int energyRate, int multRate, bool isAdd) {
  elementEnergy_.Change(energyRate, multRate, isAdd);
}

void Hero::AddSpellEnergy(int curStar, int itemId) {
  const auto item = ConfigUtility::GetItemData(itemId);
  if (!spellMgr || !item) return;
  const auto& args = *battle.argHelper;
  const auto gain = EnergyOfHit(item->spellEnergy, curStar, GetSpellEnergyRate(), args.shootingSpellEnergyPer,
                                args.shootingSpellFramePer);
  magicMgr->UpdateMagicValue(std::max<std::int64_t>(gain, 1));
}

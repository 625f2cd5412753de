#include "battle/skill/base_skill.h"

#include <algorithm>

#include "base/messages/warningrangemsg.h"
#include "base/text.h"
#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/data/param_modify.h"
#include "battle/data/unit_data.h"
#include "battle/effect/base_effect.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/damage_rates.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/components/focus_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/weapon/weapon.h"
#include "config/tables/spell.h"

namespace {
const Weapon* ActiveWeapon(const Avatar& avatar) {
  return avatar.weaponMgr ? avatar.weaponMgr->GetActiveWeapon() : nullptr;
}
}  // namespace

BaseSkill::BaseSkill(Battle& battle, Avatar& owner) : ILogicBase(battle, &owner), uid_(battle.NextSkillId()) {}
BaseSkill::~BaseSkill() = default;

// ----- Set-up -----

bool BaseSkill::Init(int skillId) {
  row_ = GetConfigDic<SpellData>().Find(skillId).get();
  const auto* record = row_ ? battle.unitData->GetUnitDataInstance<SkillUnitData>(row_->json) : nullptr;
  if (!record) return false;
  data_ = new SkillUnitReader(*record);
  if (ParamModifyMgr* modifications = GetOwner()->GetParamModifyMgr()) modifications->ModifyDatas(data_.get(), {});
  MakeMuzzles();
  charges.Setup();
  return true;
}

void BaseSkill::MakeMuzzles() {
  const auto add = [&](const AbilityData& ability) {
    if (auto muzzle = MakeMuzzle(battle, this, *GetOwner(), ability, true)) muzzles_.push_back(std::move(muzzle));
  };
  Named<AbilityData> abilities = data_->abilities();
  if (abilities.record && !abilities.record->abilityShotMode) abilities.record = nullptr;
  battle.unitData->ForEach(abilities, add);
}

void BaseSkill::Dispose() {
  DisposeMuzzles(true);
  muzzles_.clear();
}

void BaseSkill::DisposeMuzzles(bool isDispose) {
  for (std::size_t i = 0; i < muzzles_.size(); ++i) muzzles_[i]->Dispose(isDispose);
}

int BaseSkill::GetBaseLogicId() const { return row_->id; }

ConfigRow BaseSkill::GetConfigRow() const {
  return {.table = &ConfigUtility::GetConfigInfoByType(SpellData::kTable), .row = row_, .firstPartOnly = true};
}

int BaseSkill::GetAnimatorIndex() const {
  const auto* animator = data_->spellAnimator();
  return animator ? ToInt(animator->spellAnimator_Call()) : 0;
}

// ----- Casting -----

void BaseSkill::Trigger(Vec2 pos, bool isRelease, bool isEnterCD) {
  if (!IsToggled()) return TriggerAuto(pos, isRelease, isEnterCD);
  activeSpell_ = !activeSpell_;
  if (!activeSpell_) return EndActiveSpellState();
  TriggerAuto(pos, false, isEnterCD);
  activeStartTime_ = 0;
  TellScreens(WarningRangeMsg::ActiveSpell::kId);
}

void BaseSkill::TriggerAuto(Vec2 pos, bool isRelease, bool isEnterCD) {
  const Counted<BaseSkill> kept = this;  // whoever hears of the cast may take the skill away
  targetPos_ = IsPassive() ? Vec2() : pos;
  if (phase_ != Phase::kBegun) {
    phase_ = Phase::kBegun;
    PreStart(isEnterCD);
  }
  battle.bus.Send(ReleaseSkillMsg{GetBaseLogicId(), data_->spellCd(), GetOwner(), this, isEnterCD});
  TellScreens(WarningRangeMsg::ReleaseSkill::kId);
  if (isEnterCD) charges.Take();
  if (isRelease) PayEnergy();
  if (isEnterCD) charges.Tell();
}

void BaseSkill::PreStart(bool isEnterCD) {
  Avatar& owner = *GetOwner();
  if (const EffectUnitData* effect = data_->spellMuzzleEffect(); effect && owner.effectMgr) {
    owner.effectMgr->SetupEffectWithData(&owner, *effect, this);
  }
  if (!IsPassive()) {
    const int index = GetAnimatorIndex();
    owner.body.PlayAnimation(index < 1 ? "attack" : battle.KeepText(Format("attack{0}", index)));
    SetupAvatarSpeed(true);
  }
  if (isEnterCD) charges.BeginCast();
  if (owner.focusMgr) AimForCast(*owner.focusMgr);
}

void BaseSkill::AimForCast(FocusMgr& focus) const {
  focus.lockState = data_->spellFaceLock();
  if (data_->spellLockFaceRight() != 1) return;
  focus.SetupDirection(kRight2, FocusState::NORMAL);
  focus.UpdateFocusPosition();
}

void BaseSkill::Update() {
  const Counted<BaseSkill> kept = this;  // its muzzles may bring its owner down
  if (phase_ == Phase::kBegun) {
    phase_ = Phase::kRunning;
    atkFrame_ = 0;
  } else if (phase_ == Phase::kRunning) {
    Frame();
  }
  for (std::size_t i = 0; i < muzzles_.size(); ++i) muzzles_[i]->Update();
  charges.Update();
  DrainMana();
}

void BaseSkill::Frame() {
  const auto* animator = data_->spellAnimator();
  if (!animator || atkFrame_ >= animator->spellAnimator_TotalFrame()) return End();
  const int endFrame = animator->spellAnimator_EndFrame();
  if (endFrame != 0 && atkFrame_ == endFrame && !animator->spellAnimator_End_Call().empty()) {
    GetOwner()->body.PlayAnimation(animator->spellAnimator_End_Call());
  }
  if (atkFrame_++ != animator->spellAnimator_AtkFrame()) return;
  for (std::size_t i = 0; i < muzzles_.size(); ++i) muzzles_[i]->StartTrigger();
}

void BaseSkill::End() {
  if (phase_ == Phase::kOver) return;
  phase_ = Phase::kOver;
  Avatar& owner = *GetOwner();
  for (std::size_t i = 0; i < muzzles_.size(); ++i) muzzles_[i]->EndTrigger();
  if (!IsPassive()) {
    if (data_->spellResumeAction()) owner.body.PlayAnimation("stand");
    SetupAvatarSpeed(false);
  }
  if (data_->spellFaceLock() && owner.focusMgr) owner.focusMgr->lockState = false;
}

// What was added is remembered, for a modification may come or go during the cast.
void BaseSkill::SetupAvatarSpeed(bool isAdd) {
  const int movable = data_->spellMovable();
  const int rate = isAdd && movable >= 0 ? movable - 1000 : 0;
  if (rate == moveAddRate_) return;
  GetOwner()->attrMgr->SetupTmpAttrData(AttrType::AT_SPEED, 0, rate - moveAddRate_);
  moveAddRate_ = rate;
}

void BaseSkill::ForceEnd(bool needRemoveBuff, bool isForce) {
  const Counted<BaseSkill> kept = this;
  End();
  BuffMgr* buffs = GetOwner()->buffMgr.get();
  if (needRemoveBuff && buffs) buffs->RemoveFromSourceId(GetBaseLogicId(), !isForce, false);
  DisposeMuzzles(false);
}

void BaseSkill::EnterDead() { DisposeMuzzles(!RunsPastDeath()); }

void BaseSkill::RemoveAllSkillEffect() {
  if (isUndone) return;
  Avatar& owner = *GetOwner();
  if (owner.buffMgr) owner.buffMgr->RemoveFromSrcUid(uid_, true);
  if (owner.effectMgr) owner.effectMgr->RemoveFromSrcUid(uid_);
  isUndone = true;
}

void BaseSkill::TellScreens(MsgId message) const {
  MessageSent shown = WarningRangeMsg::ActiveSpell{
      .entity = GetOwner()->entityId, .skill = GetBaseLogicId(), .cooldown = data_->spellCd()};
  shown.id = message;
  battle.Show(shown);
}

// ----- Between casts -----

bool BaseSkill::CanRelease() const {
  return charges.IsPauseOver() && (IsToggled() || charges.count() > 0) && IsCostEnergyEnough();
}

void BaseSkill::ClearCd() {
  charges.ClearCoolDown();
  TellScreens(WarningRangeMsg::ClearSkillCd::kId);
}

bool BaseSkill::IsCostEnergyEnough() const {
  const MagicValueMgr* mana = GetOwner()->magicMgr.get();
  return !mana || mana->GetCurMagicValue() >= GetCostEnergy();
}

void BaseSkill::PayEnergy() {
  if (row_->energy > 0 && GetOwner()->magicMgr) GetOwner()->magicMgr->UpdateMagicValue(-GetCostEnergy());
}

// ----- Toggled skills -----

bool BaseSkill::IsToggled() const { return row_->activeSpell == 1; }

void BaseSkill::EndActiveSpellState() {
  Avatar& owner = *GetOwner();
  if (owner.buffMgr) owner.buffMgr->RemoveFromSrcUid(uid_, false);
  if (owner.effectMgr) owner.effectMgr->RemoveFromSourceId(GetBaseLogicId());
  TellScreens(WarningRangeMsg::ActiveSpell::kId);
}

void BaseSkill::DrainMana() {
  if (!activeSpell_ || ++activeStartTime_ < kFramesPerSecond) return;
  activeStartTime_ = 0;
  MagicValueMgr* mana = GetOwner()->magicMgr.get();
  if (!mana) return;
  mana->UpdateMagicValue(-GetCostEnergy());
  if (IsCostEnergyEnough()) return;
  activeSpell_ = false;
  EndActiveSpellState();
}

// ----- Damage -----

int BaseSkill::GetLogicElementType() const { return GetOwner()->GetElementType(); }

std::int64_t BaseSkill::GetWeaponAtkValue(std::int64_t curDamage) {
  const Weapon* weapon = ActiveWeapon(*GetOwner());
  if (!weapon) return curDamage;
  const AttrMgr& attrs = *GetOwner()->attrMgr;
  const int attack = battle.random.Range(int(attrs.GetAttrValue(AttrType::AT_WEAPON_ATK_MIN)),
                                         int(attrs.GetAttrValue(AttrType::AT_WEAPON_ATK_MAX)));
  return weapon->RaiseAttack(curDamage) + attack;
}

// The order of the draws: attack, the weapon's attack, then those of the target.
DamageAnswer BaseSkill::GetDmgRate(IEntity& target, const DamageRequest& request) {
  Avatar& owner = *GetOwner();
  const AttrMgr& attrs = *owner.attrMgr;
  DamageAnswer answer;
  answer.realDmgType = request.dmgType;

  const int roll =
      battle.random.Range(int(attrs.GetAttrValue(AttrType::AT_ATK_MIN)), int(attrs.GetAttrValue(AttrType::AT_ATK_MAX)));
  std::int64_t attack = DamageRates(owner).GetFinalAtkValue(roll, owner.healthMgr->GetHpRate());
  const std::int64_t extra =
      owner.buffMgr ? owner.buffMgr->GetDamageExtraDmgData(attack, request.strKeyword, request.needWeaponDmg) : 0;
  if (request.needWeaponDmg) attack = GetWeaponAtkValue(attack);
  if (attack * request.dmgRate < 1000) return answer;

  const Weapon* weapon = ActiveWeapon(owner);
  answer.damage = DamageOf({.value = attack * request.dmgRate / 1000,
                            .extra = extra,
                            .logicRate = attrs.GetAttrValue(AttrType::AT_SKILL_RATE) + row_->attackRate,
                            .weaponElement = weapon ? weapon->GetLogicElementType() : 1},
                           target, request, answer);
  return answer;
}

// ----- What its muzzles ask -----

Vec2 BaseSkill::GetBaseDir(Vec2 curPos) const {
  return muzzles_.empty() || fireDir_ == Vec2{} ? ILogicBase::GetBaseDir(curPos) : fireDir_;
}

bool BaseSkill::SetupMuzzleEffect(std::string_view path) {
  if (path.empty()) return false;
  GetOwner()->body.PlayEffect({.path = path, .seconds = 1, .point = EffectPointType::WeaponEffectPoint});
  return true;
}

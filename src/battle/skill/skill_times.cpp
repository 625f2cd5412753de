#include <algorithm>

#include "base/messages/warningrangemsg.h"
#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/skill/base_skill.h"
#include "config/tables/spell.h"

// A skill may be ready from the start, or first cool down; and it may wait a while longer, in part by chance.
void BaseSkill::SetupTimeDatas() {
  lastPlayTime_ = Now() - (data_->spellIsCd() == "spellIsCd_False" ? data_->spellCd() : 0);
  const int wait = data_->spellPreCd(), spread = data_->spellPreCdRandom();
  lastPlayTime_ += spread == 0 ? wait : battle.random.Range(std::max(wait - spread, 0), wait + spread);
}

// ----- Cool-down -----

bool BaseSkill::IsReady() const { return data_->spellCd() < 1 || Now() - lastPlayTime_ >= data_->spellCd(); }

bool BaseSkill::IsMultipleSpellReady() const {
  const auto& args = *battle.argHelper;
  return !row_ || Now() - lastPlayTime_ >= (IsToggled() ? args.activeSpellCd : args.multipleSpellCd);
}

bool BaseSkill::CanRelease() const {
  return IsMultipleSpellReady() && (IsToggled() || storageTimes_ > 0) && IsCostEnergyEnough();
}

bool BaseSkill::IsInCastCd() const { return IsToggled() || Now() - castTime_ < ChargeFrames(); }

void BaseSkill::ClearCd() {
  lastPlayTime_ = Now() - data_->spellCd();
  castTime_ = chargeTime_ = Now() - ChargeFrames();
  TellScreens(WarningRangeMsg::ClearSkillCd::kId);
}

void BaseSkill::GoOnFrom(const BaseSkill& last) {
  lastPlayTime_ = last.lastPlayTime_;
  castTime_ = last.castTime_;
  chargeTime_ = last.chargeTime_;
  storageTimes_ = last.storageTimes_;
  spellEnergy_ = last.spellEnergy_;
  const int frames = ChargeFrames();
  for (; frames > 0 && storageTimes_ < GetStorageTimes() && Now() - chargeTime_ >= frames; chargeTime_ += frames) {
    ++storageTimes_;
  }
}

// ----- Charges -----

int BaseSkill::GetStorageTimes() const {
  return addStorageTimes_ + (row_ ? row_->storageTimes : 0) + data_->spellStorageTimes();
}

int BaseSkill::GetCastCoolDown() const {
  const std::int64_t shorter = std::min<std::int64_t>(battle.argHelper->coolDownLimit,
                                                      GetOwner()->attrMgr->GetAttrValue(AttrType::AT_COOL_DOWN));
  return int((1000 - shorter) * data_->spellCastCD() / 1000);
}

void BaseSkill::UpdateSpellCD() {
  const int frames = ChargeFrames();
  if (!row_ || frames < 1 || storageTimes_ >= GetStorageTimes() || Now() - chargeTime_ < frames) return;
  ++storageTimes_;
  chargeTime_ = Now();
  TellCharges();
}

void BaseSkill::ForceSetCastTime(bool isReset) {
  castTime_ = chargeTime_ = Now() - (isReset ? 0 : ChargeFrames());
  storageTimes_ = isReset ? 0 : GetStorageTimes();
}

void BaseSkill::AddSpellStorageTimes(int addTimes) {
  addStorageTimes_ += addTimes;
  if (addTimes > 0) castTime_ = chargeTime_ = Now();
  TellCharges();
}

void BaseSkill::TellCharges() const {
  battle.Show(ValueChanged{.entityId = GetOwner()->entityId,
                           .value = ValueChanged::Value::kSpellEnergy,
                           .current = storageTimes_,
                           .maximum = GetStorageTimes(),
                           .id = GetBaseLogicId()});
}

void BaseSkill::TellScreens(MsgId message) const {
  MessageSent shown = WarningRangeMsg::ActiveSpell{
      .entity = GetOwner()->entityId, .skill = GetBaseLogicId(), .cooldown = data_->spellCd()};
  shown.id = message;
  battle.Show(shown);
}

// ----- Energy -----

bool BaseSkill::IsCostEnergyEnough() const {
  const MagicValueMgr* mana = GetOwner()->magicMgr.get();
  return !mana || mana->GetCurMagicValue() >= GetCostEnergy();
}

void BaseSkill::PayEnergy() {
  if (row_ && row_->energy > 0 && GetOwner()->magicMgr) GetOwner()->magicMgr->UpdateMagicValue(-GetCostEnergy());
}

int BaseSkill::StartEnergy() const {
  return int(std::int64_t(battle.argHelper->startSpellEnergyRate) * TotalEnergy() / 1000);
}

void BaseSkill::AddSpellEnergy(int addEnergy) {
  if (!row_) return;
  spellEnergy_ = std::min(spellEnergy_ + addEnergy, TotalEnergy());
  TellCharges();
}

// ----- Toggled skills -----

bool BaseSkill::IsToggled() const { return row_ && row_->activeSpell == 1; }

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

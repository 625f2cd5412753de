#include "battle/skill/base_skill.h"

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
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/components/focus_mgr.h"
#include "config/tables/spell.h"

BaseSkill::BaseSkill(Battle& battle, Avatar& owner) : ILogicBase(battle, &owner), uid_(battle.NextSkillId()) {}
BaseSkill::~BaseSkill() = default;

int BaseSkill::Now() const { return battle.frameCount(); }

// ----- Set-up -----

bool BaseSkill::Init(int skillId) {
  const auto row = GetConfigDic<SpellData>().Find(skillId);
  const auto* record = row ? battle.unitData->GetUnitDataInstance<SkillUnitData>(row->json) : nullptr;
  return record && InitByUnitData(skillId, *record);
}

bool BaseSkill::InitByUnitData(int skillId, const SkillUnitData& record) {
  row_ = GetConfigDic<SpellData>().Find(skillId).get();
  data_ = new SkillUnitReader(record);
  if (ParamModifyMgr* modifications = GetOwner()->GetParamModifyMgr()) modifications->ModifyDatas(data_.get(), {});
  MakeMuzzles();
  SetupTimeDatas();
  if (row_ && row_->energy > 0) spellEnergy_ = StartEnergy();
  return true;
}

void BaseSkill::MakeMuzzles() {
  const auto add = [&](const auto& ability) {
    if (auto muzzle = MakeMuzzle(battle, this, *GetOwner(), ability, true)) muzzles_.push_back(std::move(muzzle));
  };
  const AbilityData* ability = data_->spellAbilityCall();
  if (ability && ability->abilityShotMode) add(*ability);
  ForEachPath(data_->spellAbilityCall_Path(), ',', add);
  for (const AbilityData* entry : data_->spellAbilityCall_Array()) add(*entry);
}

void BaseSkill::Dispose() {
  DisposeMuzzles(true);
  muzzles_.clear();
}

void BaseSkill::DisposeMuzzles(bool isDispose) {
  for (std::size_t i = 0; i < muzzles_.size(); ++i) muzzles_[i]->Dispose(isDispose);
}

int BaseSkill::GetBaseLogicId() const { return row_ ? row_->id : 0; }

ConfigRow BaseSkill::GetConfigRow() const {
  if (!row_) return {};
  return {.table = &ConfigUtility::GetConfigInfoByType(SpellData::kTable), .row = row_, .firstPartOnly = true};
}

bool BaseSkill::IsPassive() const { return data_->spllIsPassive() == "spllIsPassive_True"; }

bool BaseSkill::IsDeadOnRun() const { return data_->spellDeathInterrupt() == "spellDeathInterrupt_False"; }

bool BaseSkill::IsFaceLocked() const { return data_->spellFaceLock() == "spellFaceLock_True"; }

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
  if (state_ != State::START) {
    state_ = State::START;
    PreStart(isEnterCD);
  }
  battle.bus.Send(ReleaseSkillMsg{GetBaseLogicId(), data_->spellCd(), GetOwner(), this, isEnterCD});
  TellScreens(WarningRangeMsg::ReleaseSkill::kId);
  if (isEnterCD) storageTimes_ = std::max(storageTimes_ - 1, 0);
  if (isRelease) PayEnergy();
  if (isEnterCD) TellCharges();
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
  if (isEnterCD) lastPlayTime_ = castTime_ = chargeTime_ = Now();
  if (owner.focusMgr) AimForCast(*owner.focusMgr);
}

void BaseSkill::AimForCast(FocusMgr& focus) const {
  focus.lockState = IsFaceLocked();
  if (data_->spellLockFaceRight() != 1) return;
  focus.SetupDirection(kRight2, FocusState::NORMAL);
  focus.UpdateFocusPosition();
}

void BaseSkill::Update() {
  const Counted<BaseSkill> kept = this;  // its muzzles may bring its owner down
  if (state_ == State::START) {
    state_ = State::RUN;
    atkFrame_ = 0;
  } else if (state_ == State::RUN) {
    OnRun();
  }
  for (std::size_t i = 0; i < muzzles_.size(); ++i) muzzles_[i]->Update();
  UpdateSpellCD();
  DrainMana();
}

void BaseSkill::OnRun() {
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
  if (state_ == State::END) return;
  state_ = State::END;
  Avatar& owner = *GetOwner();
  for (std::size_t i = 0; i < muzzles_.size(); ++i) muzzles_[i]->EndTrigger();
  if (!IsPassive()) {
    if (data_->spellResumeAction() == "spellResumeAction_True") owner.body.PlayAnimation("stand");
    SetupAvatarSpeed(false);
  }
  if (IsFaceLocked() && owner.focusMgr) owner.focusMgr->lockState = false;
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

void BaseSkill::EnterDead() { DisposeMuzzles(!IsDeadOnRun()); }

void BaseSkill::RemoveAllSkillEffect() {
  if (isUndone) return;
  Avatar& owner = *GetOwner();
  if (owner.buffMgr) owner.buffMgr->RemoveFromSrcUid(uid_, true);
  if (owner.effectMgr) owner.effectMgr->RemoveFromSrcUid(uid_);
  isUndone = true;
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

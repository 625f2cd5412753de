#include "battle/skill/skill_charges.h"

#include <algorithm>

#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/skill/base_skill.h"
#include "config/tables/spell.h"

int SkillCharges::Now() const { return skill_.battle.frameCount(); }

// A skill may be ready from the start, or first cool down; and it may wait a while longer, in part by chance.
void SkillCharges::Setup() {
  const SkillUnitReader& data = skill_.curData();
  lastCast_ = Now() - (data.spellIsCd_False() ? data.spellCd() : 0);
  const int wait = data.spellPreCd(), spread = data.spellPreCdRandom();
  lastCast_ += spread == 0 ? wait : skill_.battle.random.Range(std::max(wait - spread, 0), wait + spread);
}

void SkillCharges::Update() {
  if (RefillTime() < 1 || count_ >= Most() || Now() - refillStart_ < RefillFrames()) return;
  ++count_;
  refillStart_ = Now();
  Tell();
}

void SkillCharges::GoOnFrom(const SkillCharges& last) {
  count_ = last.count_;
  lastCast_ = last.lastCast_;
  listenedCast_ = last.listenedCast_;
  refillStart_ = last.refillStart_;
  const int frames = RefillFrames();
  for (; RefillTime() > 0 && count_ < Most() && Now() - refillStart_ >= frames; refillStart_ += frames) ++count_;
}

int SkillCharges::Most() const {
  const int added = skill_.IsPassive() ? 0 : skill_.GetOwner()->spellMgr->addedCharges();
  return added + skill_.tplData().storageTimes + skill_.curData().spellStorageTimes();
}

int SkillCharges::RefillTime() const {
  const std::int64_t shorter = std::min<std::int64_t>(skill_.battle.argHelper->coolDownLimit,
                                                      skill_.GetOwner()->attrMgr->GetAttrValue(AttrType::AT_COOL_DOWN));
  return int((1000 - shorter) * skill_.curData().spellCastCD() / 1000);
}

int SkillCharges::FramesSinceCast() const { return Now() - lastCast_; }

bool SkillCharges::IsCooledDown() const {
  const int time = skill_.curData().spellCd();
  return time < 1 || FramesSinceCast() >= time;
}

bool SkillCharges::IsPauseOver() const {
  const auto& args = *skill_.battle.argHelper;
  return FramesSinceCast() >= (skill_.IsToggled() ? args.activeSpellCd : args.multipleSpellCd);
}

bool SkillCharges::IsRefilling() const { return skill_.IsToggled() || Now() - listenedCast_ < RefillFrames(); }

void SkillCharges::BeginCast() { lastCast_ = listenedCast_ = refillStart_ = Now(); }

void SkillCharges::Take() { count_ = std::max(count_ - 1, 0); }

void SkillCharges::ClearCoolDown() {
  lastCast_ = Now() - skill_.curData().spellCd();
  listenedCast_ = refillStart_ = Now() - RefillFrames();
}

void SkillCharges::Fill() {
  listenedCast_ = refillStart_ = Now() - RefillFrames();
  count_ = Most();
}

void SkillCharges::Empty() {
  listenedCast_ = refillStart_ = Now();
  count_ = 0;
}

void SkillCharges::OnRoomAdded(int charges) {
  if (charges > 0) listenedCast_ = refillStart_ = Now();
  Tell();
}

void SkillCharges::Tell() const {
  skill_.battle.Show(ValueChanged{.entityId = skill_.GetOwner()->entityId,
                                  .value = ValueChanged::Value::kSpellEnergy,
                                  .current = count_,
                                  .maximum = Most(),
                                  .id = skill_.GetBaseLogicId()});
}

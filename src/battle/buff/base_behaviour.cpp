/*
 * Runs the life of a buff: InitWithData sets it up and begins it, Update steps it, and Finish or
 * Dispose closes it. The phase decides which hooks may run, and LetGo sees to it that TakeBack is
 * called once at most, whichever way the buff goes. InitWithData must come first, as owner_ and
 * data_ are empty until then.
 */
#include "battle/buff/base_behaviour.h"

#include <algorithm>
#include <utility>

#include "battle/battle.h"
#include "battle/effect/base_effect.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/shared_reader.h"

BaseBehaviour::BaseBehaviour(Battle& battle) : battle_(battle), uid_(battle.NextBuffId()) {}
BaseBehaviour::~BaseBehaviour() = default;

Hero* BaseBehaviour::OwnerHero() const {
  Avatar* avatar = OwnerAvatar();
  return avatar ? avatar->AsHero() : nullptr;
}

// ----- Life -----

void BaseBehaviour::InitWithData(IEntity& owner, IEntity* sender, const BehaviourData& record, ILogicBase* logic) {
  owner_ = &owner;
  sender_ = sender;
  logic_ = logic;
  data_ = GetSharedReader(sender, record, logic, srcLogicId());
  SetStackTimes(data_->behaviourStackNumber());
  SetupParams();
  // SetupParams() may already have finished the buff; going on would bring it back to life.
  if (IsEnd()) return;
  phase_ = Phase::kBegun;
  startTime_ = Now();
  SetupArtEffect(data_->behaviourArtEffect());
  Begin();
}

void BaseBehaviour::Update() {
  if (phase_ == Phase::kBegun) {
    phase_ = Phase::kRunning;
    FirstFrame();
  } else if (phase_ == Phase::kRunning) {
    IsBuffEnd() ? Finish() : Frame();
  }
}

void BaseBehaviour::Finish() {
  if (IsEnd()) return;
  // Phase and subscriptions go first, so that an answer to BuffEndMsg can't finish the buff twice
  // or reach its handlers.
  phase_ = Phase::kOver;
  subscriptions_.clear();
  DisableArtEffect();
  battle_.bus.Send(BuffEndMsg{this, owner_});
  LetGo();
  End();
}

void BaseBehaviour::Dispose() {
  subscriptions_.clear();
  DisableArtEffect();
  LetGo();
}

void BaseBehaviour::LetGo() {
  // hasLetGo_ is set before TakeBack() runs, so a call from within it doesn't take back twice.
  if (phase_ != Phase::kNone && !std::exchange(hasLetGo_, true)) TakeBack();
}

bool BaseBehaviour::IsBuffEnd() const { return HasLasted(data_->behaviourStackLifeTime()); }

bool BaseBehaviour::HasLasted(int frames) const { return frames > 0 && Now() - startTime_ >= frames; }

int BaseBehaviour::Now() const { return battle_.frameCount(); }

BattleBus& BaseBehaviour::Bus() const { return battle_.bus; }

// ----- Stacks -----

void BaseBehaviour::SetStackTimes(int times) {
  const int before = std::exchange(stackTimes_, std::min(times, GetTotalStackTimes()));
  battle_.bus.Send(BuffStackTimesChangeMsg{this, owner_});
  // The message goes out even if the number stays, but the hook needs a real change after the
  // start; the first call, from InitWithData, comes too early for it.
  if (stackTimes_ != before && (phase_ == Phase::kBegun || phase_ == Phase::kRunning)) OnStackChange();
}

void BaseBehaviour::ResetStackTimes(int times) {
  if (times < 1) return Finish();
  SetStackTimes(times);
  Reset(false);
}

void BaseBehaviour::Reset(bool refresh) {
  if (!refresh) return battle_.bus.Send(NewBuffAddMsg{owner_, &data_->Record(), uid_, false});
  startTime_ = Now();
  if (artEffectUid_ >= 0) owner_->body.ResetEffectObjTime(artEffectUid_);
}

// ----- Its look -----

void BaseBehaviour::SetupArtEffect(const EffectUnitData* record) {
  EffectMgr* effects = owner_->effectMgr.get();
  if (!record || !effects) return;
  const BaseEffect* effect = effects->GetEffectByUid(effects->SetupEffectWithData(sender_, *record, nullptr));
  if (effect && effect->ArtUid() >= 0) artEffectUid_ = effect->ArtUid();
}

void BaseBehaviour::DisableArtEffect() {
  // The uid is cleared as it is used, so that Dispose() after Finish() doesn't disable it again.
  if (artEffectUid_ >= 0) owner_->body.DisableEffectByID(std::exchange(artEffectUid_, -1));
}

// ----- Where it comes from -----

int BaseBehaviour::srcLogicId() const { return logic_ ? logic_->GetBaseLogicId() : 0; }
int BaseBehaviour::srcLogicUid() const { return logic_ ? logic_->GetLogicUid() : 0; }

// What a weapon gives for good is its own, even where a servant sits on it.
bool BaseBehaviour::isServantSign() const { return logic_ && !logic_->IsSteadyBuff(uid_) && logic_->IsServantType(); }

bool BaseBehaviour::IsSwitchEnd() const {
  return !logic_ || (logic_->IsWeaponSwitchEnd() && data_->behaviourSwitchWeaponClear() == 1);
}

// A rate of 250 holds for draws from 0 to 249, and 1000 holds for each draw.
bool BaseBehaviour::Happens(int rate) { return rate < 1 || battle_.random.Range(0, 1000) < rate; }

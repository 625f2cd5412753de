#include "battle/effect/base_effect.h"

#include <utility>

#include "battle/battle.h"
#include "battle/entity/shared_reader.h"

BaseEffect::BaseEffect(Battle& battle) : battle_(battle), uid_(battle.NextEffectId()) {}

BaseEffect::~BaseEffect() = default;

void BaseEffect::Init(IEntity& host, IEntity* sender, const EffectUnitData& record, ILogicBase* logic) {
  host_ = &host;
  sender_ = sender;
  logic_ = logic;
  data_ = GetSharedReader(sender, record, logic, srcLogicId());
  SetupParams();
}

void BaseEffect::SetupOtherParam(const EffectOtherParam* params) {
  if (params) params_ = *params;
}

void BaseEffect::Start() {
  Begin();
  if (phase_ == Phase::kNone) Finish();
}

void BaseEffect::Update() {
  if (phase_ == Phase::kBegun) {
    phase_ = Phase::kRunning;
    FirstFrame();
  } else if (phase_ == Phase::kRunning) {
    Frame();
  }
}

void BaseEffect::Finish() {
  if (std::exchange(phase_, Phase::kOver) == Phase::kOver) return;
  endTime_ = battle_.frameCount();
  End();
}

bool BaseEffect::IsEnd() const { return HasEnded() && battle_.frameCount() - endTime_ >= data_->effectWaitEndTime(); }

bool BaseEffect::RunsPastDeath() const {
  return data_->effectDeathInterrupt() == 1 || (logic_ && logic_->RunsPastDeath());
}

int BaseEffect::srcLogicId() const { return logic_ ? logic_->GetBaseLogicId() : 0; }
int BaseEffect::srcLogicUid() const { return logic_ ? logic_->GetLogicUid() : 0; }
bool BaseEffect::isServantSign() const { return logic_ && logic_->IsServantType(); }

List<Counted<IEntity>> BaseEffect::FindTargets(const EffectUnitData* record) const {
  List<IEntity*> found;
  TargetSearch(record, Context()).Find(found);
  return {found.begin(), found.end()};
}

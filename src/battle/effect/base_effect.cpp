#include "battle/effect/base_effect.h"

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

void BaseEffect::SetState(State state) {
  if (state_ == state) return;
  state_ = state;
  if (state == State::START) OnStart();
  if (state == State::END) {
    endTime_ = battle_.frameCount();
    OnEnd();
  }
}

void BaseEffect::Update() {
  if (state_ == State::START) {
    InStart();
  } else if (state_ == State::RUN) {
    OnRun();
  }
}

void BaseEffect::FinishEffect() { SetState(State::END); }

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

#include "battle/buff/base_behaviour.h"

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/data/logic_base.h"
#include "battle/entity/avatar.h"

BaseBehaviour::BaseBehaviour(Battle& battle) : battle_(battle), uid_(battle.NextBuffId()) {}
BaseBehaviour::~BaseBehaviour() = default;
void BaseBehaviour::InitWithData(IEntity&, IEntity*, const BehaviourData&, ILogicBase*) {}
void BaseBehaviour::Update() {}
void BaseBehaviour::Reset(bool) {}
int BaseBehaviour::srcLogicId() const { return {}; }
int BaseBehaviour::srcLogicUid() const { return {}; }
bool BaseBehaviour::isServantSign() const { return {}; }
bool BaseBehaviour::IsSwitchEnd() const { return {}; }
void BaseBehaviour::SetStackTimes(int) {}
void BaseBehaviour::OnStart() {}
void BaseBehaviour::OnEnd() {}
bool BaseBehaviour::IsBuffEnd() const { return {}; }
void BaseBehaviour::DisableArtEffect() {}
void BaseBehaviour::SetState(State) {}
Avatar* BaseBehaviour::OwnerAvatar() const { return {}; }
void BaseBehaviour::SetupArtEffect(const EffectUnitData*) {}
bool BaseBehaviour::HasLasted(int frames) const {
  return frames > 0 && battle_.frameCount() - startTime_ >= frames;
}
bool BaseBehaviour::IsTrigger(int) { return {}; }
BattleBus& BaseBehaviour::Bus() const {
  static BattleBus none;
  return none;
}

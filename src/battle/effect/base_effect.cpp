#include "battle/effect/base_effect.h"

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/data/logic_base.h"
#include "battle/entity/avatar.h"

BaseEffect::BaseEffect(Battle& battle) : battle_(battle), uid_(battle.NextEffectId()) {}
BaseEffect::~BaseEffect() = default;
void BaseEffect::Init(IEntity&, IEntity*, const EffectUnitData&, ILogicBase*) {}
void BaseEffect::SetupOtherParam(const EffectOtherParam*) {}
void BaseEffect::Update() {}
void BaseEffect::FinishEffect() {}
bool BaseEffect::IsEnd() const { return {}; }
bool BaseEffect::IsDeadRun() const { return {}; }
int BaseEffect::srcLogicId() const { return {}; }
int BaseEffect::srcLogicUid() const { return {}; }
bool BaseEffect::isServantSign() const { return {}; }
void BaseEffect::SetState(State) {}
void BaseEffect::StartOn(IEntity&, const EffectUnitData*) {}
void BaseEffect::StartOn(IEntity&, Records<EffectUnitData>) {}
void BaseEffect::StartOn(IEntity&, std::string_view, char) {}

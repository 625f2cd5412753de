#include "battle/buff/listener_buff.h"

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/entity/avatar.h"

void Gate::Reset(int, bool, int) {}
bool Gate::Open(int) const { return {}; }
void Gate::Stamp(int) {}
void Grants::Give(IEntity&, IEntity*, ILogicBase*, const BehaviourData*, Records<BehaviourData>, std::string_view,
                  char) {}
void Grants::TakeBack() {}
void BaseListenerBuff::SetupEffects(const EffectUnitData*, Records<EffectUnitData>, std::string_view, IEntity&) {}

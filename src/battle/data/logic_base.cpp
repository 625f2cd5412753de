#include "battle/data/logic_base.h"

#include "battle/entity/avatar.h"

ILogicBase::ILogicBase(Battle& battle, Avatar* owner) : battle(battle), owner_(owner) {}
ILogicBase::~ILogicBase() = default;

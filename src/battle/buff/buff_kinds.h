#pragma once
#include <memory>
#include <optional>

#include "battle/buff/base_behaviour.h"

// A new buff of the kind; for None, and what has no class, the plain base, which only lasts and shows its effect. Kinds
// are defined with BUFF_KIND in the files of this folder; the table stands in buff_kinds.cpp.
std::unique_ptr<BaseBehaviour> MakeBuff(Battle& battle, BehaviourKind kind);

// By which class of immunity an entity may refuse the buff, if there is one.
std::optional<ResistanceStateType> GetFunctionStr(const BehaviourData& record);

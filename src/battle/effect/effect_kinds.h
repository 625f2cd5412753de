#pragma once
#include <memory>

#include "battle/effect/base_effect.h"

// A new effect of the kind; for None, and what has no class, the inert base. Kinds are defined with EFFECT_KIND in the
// files of this folder; the table stands in effect_kinds.cpp.
std::unique_ptr<BaseEffect> MakeEffect(Battle& battle, EffectKind kind);

#include "battle/effect/base_effect.h"

namespace {
// "effectDelay"
class DelayEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectTarget"
class SetTargetEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectDestroy"
class DestroyEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

}  // namespace

EFFECT_KIND(DelayEffect)
EFFECT_KIND(SetTargetEffect)
EFFECT_KIND(DestroyEffect)

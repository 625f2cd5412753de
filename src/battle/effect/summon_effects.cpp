#include "battle/effect/base_effect.h"

namespace {
// "effectSummon"
class SummonEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectBarrier"
class BerrierEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectFunnel"
class SurrounderEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

}  // namespace

EFFECT_KIND(SummonEffect)
EFFECT_KIND(BerrierEffect)
EFFECT_KIND(SurrounderEffect)

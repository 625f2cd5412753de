#include "battle/effect/base_effect.h"

namespace {
// "effectLightningChain"
class LightChainEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectRate"
class RateTriggerEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectRateRandom"
class RateRandomEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectRandom"
class CallRandomEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

}  // namespace

EFFECT_KIND(LightChainEffect)
EFFECT_KIND(RateTriggerEffect)
EFFECT_KIND(RateRandomEffect)
EFFECT_KIND(CallRandomEffect)

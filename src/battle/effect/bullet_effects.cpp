#include "battle/effect/base_effect.h"

namespace {
// "effectShot"
class AbilityEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectEjection"
class EjectionEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectBounce"
class BounceEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectPenetration"
class PenetrationEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectReload"
class BulletReloadEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectEotBurst"
class EotBrustEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectReloadComplete"
class ReloadCompleteEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectExtraShot"
class ExtraShotEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

}  // namespace

EFFECT_KIND(AbilityEffect)
EFFECT_KIND(EjectionEffect)
EFFECT_KIND(BounceEffect)
EFFECT_KIND(PenetrationEffect)
EFFECT_KIND(BulletReloadEffect)
EFFECT_KIND(EotBrustEffect)
EFFECT_KIND(ReloadCompleteEffect)
EFFECT_KIND(ExtraShotEffect)

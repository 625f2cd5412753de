#include "battle/effect/base_effect.h"

namespace {
// "effectImpact"
class AvatarImpactEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectForceField"
class ForceFieldEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectTrack"
class TrackEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectTeleport"
class TeleportEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectForce"
class ForceEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

}  // namespace

EFFECT_KIND(AvatarImpactEffect)
EFFECT_KIND(ForceFieldEffect)
EFFECT_KIND(TrackEffect)
EFFECT_KIND(TeleportEffect)
EFFECT_KIND(ForceEffect)

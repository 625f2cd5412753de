#include "battle/effect/base_effect.h"

namespace {
// "effectDamage"
class DamageEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

}  // namespace

EFFECT_KIND(DamageEffect)

#include "battle/effect/base_effect.h"

namespace {
// "effectSearchTarget"
class SearchTargetEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectSearchPosition"
class SearchPositionEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

}  // namespace

EFFECT_KIND(SearchTargetEffect)
EFFECT_KIND(SearchPositionEffect)

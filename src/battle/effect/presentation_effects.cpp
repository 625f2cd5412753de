#include "battle/effect/base_effect.h"

namespace {
// "effectArtEffect"
class ArtEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectShock"
class ShakeScreenEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectSound"
class SoundEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectPrefabZoom"
class ZoomPrefabEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

}  // namespace

EFFECT_KIND(ArtEffect)
EFFECT_KIND(ShakeScreenEffect)
EFFECT_KIND(SoundEffect)
EFFECT_KIND(ZoomPrefabEffect)

#include "battle/effect/base_effect.h"

namespace {
// "effectAddBehaviour"
class BuffEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectCastSpell"
class CastSpellEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectInterruptSpell"
class InterruptSpellEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectBuffConditionCast"
class BuffConditionCastEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectAutoCastSpell"
class AutoCastSpellEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectExchangeBehaviour"
class ExchangeBuffEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectServantTrigger"
class ServantTriggerEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// "effectRefreshSpellCd"
class ResetSpellCdEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

}  // namespace

EFFECT_KIND(BuffEffect)
EFFECT_KIND(CastSpellEffect)
EFFECT_KIND(InterruptSpellEffect)
EFFECT_KIND(BuffConditionCastEffect)
EFFECT_KIND(AutoCastSpellEffect)
EFFECT_KIND(ExchangeBuffEffect)
EFFECT_KIND(ServantTriggerEffect)
EFFECT_KIND(ResetSpellCdEffect)

#include "battle/buff/listener_buff.h"

namespace {
// "behaviourCastSpell"
class CastSpellBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourMultipleCast"
class MultipleCastBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourSpellModify"
class SpellChargeBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourBuffNum"
class StackTimesBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

// "behaviourStandardNum"
class StandardNumBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

}  // namespace

BUFF_KIND(CastSpellBuff)
BUFF_KIND(MultipleCastBuff)
BUFF_KIND(SpellChargeBuff)
BUFF_KIND(StackTimesBuff)
BUFF_KIND(StandardNumBuff)

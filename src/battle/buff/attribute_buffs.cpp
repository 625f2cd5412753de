#include "battle/buff/base_behaviour.h"

namespace {
// "behaviourAttributeModify"
class AttrBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourSpecificBuffDamage"
class SpecificBuffDmgBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourAttributeExchange"
class AttributeExchangeBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourDmgAdd"
class DamageAddBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourAdditionDamage"
class AdditionDamageBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourDecDmg"
class DecDmgBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

}  // namespace

BUFF_KIND(AttrBuff)
BUFF_KIND(SpecificBuffDmgBuff)
BUFF_KIND(AttributeExchangeBuff)
BUFF_KIND(DamageAddBuff)
BUFF_KIND(AdditionDamageBuff)
BUFF_KIND(DecDmgBuff)

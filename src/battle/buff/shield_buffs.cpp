#include "battle/buff/listener_buff.h"

namespace {
// "behaviourShield"
class CastShieldBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourBuffDisappear"
class BuffDisappearBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

// "behaviourShieldRecover"
class ShieldRecoverBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourShieldHp"
class ShieldHpBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourBreakShield"
class BreakShieldBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

}  // namespace

BUFF_KIND(CastShieldBuff)
BUFF_KIND(BuffDisappearBuff)
BUFF_KIND(ShieldRecoverBuff)
BUFF_KIND(ShieldHpBuff)
BUFF_KIND(BreakShieldBuff)

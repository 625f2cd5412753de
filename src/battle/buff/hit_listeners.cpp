#include "battle/buff/listener_buff.h"

namespace {
// "behaviourDeadListener"
class DeadListenerBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourHitListener"
class HitListenerBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourHitCountNumberListener"
class HitCountListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

// "behaviourBeHitListener"
class BeHitListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

// "behaviourElementListener"
class ElementEffectListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

}  // namespace

BUFF_KIND(DeadListenerBuff)
BUFF_KIND(HitListenerBuff)
BUFF_KIND(HitCountListenerBuff)
BUFF_KIND(BeHitListenerBuff)
BUFF_KIND(ElementEffectListenerBuff)

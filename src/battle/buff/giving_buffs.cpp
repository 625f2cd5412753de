#include "battle/buff/listener_buff.h"

namespace {
// "behaviourAura"
class AuraBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourHpListener"
class HpPercentBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

// "behaviourAttrChange"
class AttrChangeBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourBuffAccumulate"
class AccumulateBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

}  // namespace

BUFF_KIND(AuraBuff)
BUFF_KIND(HpPercentBuff)
BUFF_KIND(AttrChangeBuff)
BUFF_KIND(AccumulateBuff)

#include "battle/buff/listener_buff.h"

namespace {
// "behaviourFlagCarrier"
class StateBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourFatal"
class FatalBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

// "behaviourTargetModify"
class CampBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourTauntTarget"
class TauntTargetBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

}  // namespace

BUFF_KIND(StateBuff)
BUFF_KIND(FatalBuff)
BUFF_KIND(CampBuff)
BUFF_KIND(TauntTargetBuff)

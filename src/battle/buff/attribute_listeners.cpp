#include "battle/buff/base_behaviour.h"

namespace {
// "behaviourAttr"
class OnAttrListenerBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourStandardListener"
class AttrStandardListenerBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

}  // namespace

BUFF_KIND(OnAttrListenerBuff)
BUFF_KIND(AttrStandardListenerBuff)

#include "battle/buff/base_behaviour.h"

namespace {
// "behaviourMirage"
class TrailShowBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourOutlineLight"
class OutlineLightBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourColorBlink"
class ColorBlinkBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

}  // namespace

BUFF_KIND(TrailShowBuff)
BUFF_KIND(OutlineLightBuff)
BUFF_KIND(ColorBlinkBuff)

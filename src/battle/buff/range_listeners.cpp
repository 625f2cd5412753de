#include "battle/buff/base_behaviour.h"

namespace {
// "behaviourRangeEnemyListener"
class RangeEnemyListenerBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourDistanceListener"
class DistanceListenerBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

}  // namespace

BUFF_KIND(RangeEnemyListenerBuff)
BUFF_KIND(DistanceListenerBuff)

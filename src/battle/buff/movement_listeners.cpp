#include "battle/buff/listener_buff.h"

namespace {
// "behaviourMoveListener"
class MoveListenerBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourRoomListener"
class RoomStateListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

// "behaviourDodgeListener"
class DodgeListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

// "behaviourIntervalListener"
class IntervalListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

// "behaviourDodgeTimesListener"
class DodgeTimesListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

}  // namespace

BUFF_KIND(MoveListenerBuff)
BUFF_KIND(RoomStateListenerBuff)
BUFF_KIND(DodgeListenerBuff)
BUFF_KIND(IntervalListenerBuff)
BUFF_KIND(DodgeTimesListenerBuff)

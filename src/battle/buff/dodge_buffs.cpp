#include "battle/buff/base_behaviour.h"

namespace {
// "behaviourDodgeModify"
class DodgeAttrModifyBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourHitInvincibleExtend"
class HitInvincibleExtendBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourDodgeInvincibleExtend"
class DodgeInvicibleExtendBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourAngleBundle"
class AngleBundleBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourMoveDirection"
class MoveDirectionBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

}  // namespace

BUFF_KIND(DodgeAttrModifyBuff)
BUFF_KIND(HitInvincibleExtendBuff)
BUFF_KIND(DodgeInvicibleExtendBuff)
BUFF_KIND(AngleBundleBuff)
BUFF_KIND(MoveDirectionBuff)

#include "battle/buff/listener_buff.h"

namespace {
// "behaviourBulletShotNumberListener"
class BulletNumberBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourReloadListener"
class ReloadBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

// "behaviourBulletDamage"
class BulletDamageBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourMagazineBulletNumberListener"
class MagazineNumBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourBulletExtraAttr"
class BulletAtrModifyBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourAutoReload"
class AutoReloadBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

}  // namespace

BUFF_KIND(BulletNumberBuff)
BUFF_KIND(ReloadBuff)
BUFF_KIND(BulletDamageBuff)
BUFF_KIND(MagazineNumBuff)
BUFF_KIND(BulletAtrModifyBuff)
BUFF_KIND(AutoReloadBuff)

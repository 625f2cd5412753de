#include "battle/buff/listener_buff.h"

namespace {
// "behaviourSwitchWeaponListener"
class SwitchWeaponListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

// "behaviourSpellListener"
class SpellListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

// "behaviourTransListener"
class TransListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

// "behaviourSpellCoolDownListener"
class SpellCDListenerBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourShotListener"
class ShotListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

// "behaviourReloadNumListener"
class ReloadNumListenerBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;
};

}  // namespace

BUFF_KIND(SwitchWeaponListenerBuff)
BUFF_KIND(SpellListenerBuff)
BUFF_KIND(TransListenerBuff)
BUFF_KIND(SpellCDListenerBuff)
BUFF_KIND(ShotListenerBuff)
BUFF_KIND(ReloadNumListenerBuff)

#include "battle/buff/base_behaviour.h"

namespace {
// "behaviourTransferEnergyModify"
class TransferEnergyModifyBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourElementEnergyModify"
class ElementEnergyModifyBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourWeaponElement"
class WeaponElementBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

}  // namespace

BUFF_KIND(TransferEnergyModifyBuff)
BUFF_KIND(ElementEnergyModifyBuff)
BUFF_KIND(WeaponElementBuff)

#include "battle/buff/base_behaviour.h"

namespace {
// "behaviourParamModify"
class ParamModifyBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourPartModify"
class ParamUnitModifyBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

// "behaviourMoverModify"
class MoverModifyBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

}  // namespace

BUFF_KIND(ParamModifyBuff)
BUFF_KIND(ParamUnitModifyBuff)
BUFF_KIND(MoverModifyBuff)

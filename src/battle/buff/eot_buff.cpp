#include "battle/buff/base_behaviour.h"

namespace {
// "behaviourEotBuff"
class EotBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;
};

}  // namespace

BUFF_KIND(EotBuff)

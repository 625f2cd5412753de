#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"

namespace {
// A look that the owner's body has while the buff lasts. Views take the details from the record.
template <LookChanged::Look kLook, auto kParameters>
class LookBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

 private:
  void Begin() override { Show(true); }
  void TakeBack() override { Show(false); }
  void Show(bool isOn) {
    battle_.Show(LookChanged{owner_->entityId, kLook, isOn, uid(), data_->Record().*kParameters});
  }
};

using TrailShowBuff = LookBuff<LookChanged::Look::kTrail, &BehaviourData::behaviourMirage_Call>;
using OutlineLightBuff = LookBuff<LookChanged::Look::kOutline, &BehaviourData::behaviourOutlineLight_Call>;
using ColorBlinkBuff = LookBuff<LookChanged::Look::kBlink, &BehaviourData::behaviourColorBlink_Call>;
}  // namespace

BUFF_KIND(TrailShowBuff)
BUFF_KIND(OutlineLightBuff)
BUFF_KIND(ColorBlinkBuff)

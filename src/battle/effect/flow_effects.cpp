#include "battle/battle.h"
#include "battle/effect/base_effect.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"

// Effects that lead to others, or end them.

namespace {
// "effectDelay": starts others on its host after a while.
class DelayEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    if (data_->effectDelay_Call()) GoOn();
  }

 protected:
  void FirstFrame() override { startTime_ = battle_.frameCount(); }
  void Frame() override {
    const auto& call = *data_->effectDelay_Call();
    if (battle_.frameCount() - startTime_ < call.effectDelay_Time()) return;
    StartOn(*host_, call.effects());
    Finish();
  }

 private:
  int startTime_ = 0;
};

// "effectTarget": starts others on all avatars that it finds.
class SetTargetEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const auto* call = data_->effectTarget_Call();
    if (!call) return;
    for (const auto& target : FindTargets(call->effectTargetEffect_Target())) {
      if (!target->AsAvatar()) continue;
      StartOn(*target, call->effects());
    }
  }
};

// "effectDestroy": ends effects and buffs of a name and keyword on all that it finds. Given a number, buffs only lose
// so many stacks.
class DestroyEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const auto* call = data_->effectDestroy_Call();
    if (!call) return;
    const Keywords keyword = call->effectDestroy_Keyword(), name = call->effectDestroy_Name();
    const int times = call->effectDestroy_RemoveBuffTimes();
    for (const auto& target : FindTargets(call->effectDestroy_Target())) {
      if (target->effectMgr) target->effectMgr->RemoveByKeyword(keyword, name);
      if (!target->buffMgr) continue;
      if (times < 1) {
        target->buffMgr->RemoveByKeyword(keyword, name);
      } else {
        target->buffMgr->RemoveStackTimesByKeyword(keyword, name, times);
      }
    }
  }
};
}  // namespace

EFFECT_KIND(DelayEffect)
EFFECT_KIND(SetTargetEffect)
EFFECT_KIND(DestroyEffect)

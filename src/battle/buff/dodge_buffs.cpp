#include <utility>

#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/entity/hero.h"
#include "config/cells.h"

namespace {
// "behaviourDodgeModify": changes how many dodges the hero has, and how fast they come back.
class DodgeAttrModifyBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

 private:
  void Frame() override {
    if (!std::exchange(isOn_, true)) Change(stackTimes());
  }
  void OnStackChange() override {
    if (isOn_) Change(stackTimes());
  }
  void TakeBack() override {
    if (isOn_) Change(0);
  }

  void Change(int times) {
    const auto& call = *data_->behaviourDodgeModify_Call();
    const int chargeTime = call.behaviourDodgeModify_ChargeTime() * times;
    const int chargeMax = call.behaviourDodgeModify_ChargeMax() * times;
    Hero* hero = OwnerHero();
    if (!hero) return;
    hero->ChangeDodgeAttrs(chargeTime - std::exchange(chargeTime_, chargeTime),
                           chargeMax - std::exchange(chargeMax_, chargeMax), call.behaviourDodgeModify_Time() * times);
  }

  bool isOn_ = false;
  int chargeTime_ = 0, chargeMax_ = 0;  // as the hero has them
};

// "behaviourHitInvincibleExtend": the hero blinks longer after a hit, and can't be hurt meanwhile.
class HitInvincibleExtendBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

 private:
  void Begin() override {
    added_ = data_->behaviourHitInvincibleExtend_Call()->behaviourHitInvincibleExtend_ShineTimes();
    if (Hero* hero = OwnerHero()) hero->SetupExtraShineTime(added_);
  }
  void TakeBack() override {
    if (Hero* hero = OwnerHero()) hero->SetupExtraShineTime(-added_);
  }

  int added_ = 0;
};

// "behaviourDodgeInvincibleExtend": the hero can't be hurt for longer after a dodge.
class DodgeInvincibleExtendBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

 private:
  void Begin() override {
    added_ = data_->behaviourDodgeInvincibleExtend_Call()->behaviourDodgeInvincibleExtend_Time();
    if (Hero* hero = OwnerHero()) hero->SetupInvincibleExtendTime(added_);
  }
  void TakeBack() override {
    if (Hero* hero = OwnerHero()) hero->SetupInvincibleExtendTime(-added_);
  }

  int added_ = 0;
};

// "behaviourAngleBundle": the owner's volleys spread wider or closer. Muzzles ask for it.
class AngleBundleBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

  Fixed GetExtraValue() const override { return data_->behaviourAngleBundle_Call()->behaviourAngleBundle_Rate(); }
};

// "behaviourMoveDirection": the owner goes astray, by an angle or by one that is drawn now and then.
class MoveDirectionBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

 private:
  const auto& Call() const { return *data_->behaviourMoveDirection_Call(); }

  void Begin() override { Turn(); }
  void Frame() override {
    const bool isDue = battle_.frameCount() - turnTime_ >= Call().behaviourMoveDirection_RandomInterval();
    if (isDue && !Call().behaviourMoveDirection_RandomAngle().empty()) Turn();
  }
  void TakeBack() override {
    if (Avatar* avatar = OwnerAvatar()) avatar->SetupMoveDirectionDelta(0);
  }

  void Turn() {
    turnTime_ = battle_.frameCount();
    int angle = Call().behaviourMoveDirection_Angle();
    if (angle == 0) {
      const auto [least, most] = CellFields<int, 2>(Call().behaviourMoveDirection_RandomAngle());
      angle = battle_.random.Range(least, most);
    }
    if (Avatar* avatar = OwnerAvatar()) avatar->SetupMoveDirectionDelta(angle);
  }

  int turnTime_ = 0;
};
}  // namespace

BUFF_KIND(DodgeAttrModifyBuff)
BUFF_KIND(HitInvincibleExtendBuff)
BUFF_KIND(DodgeInvincibleExtendBuff)
BUFF_KIND(AngleBundleBuff)
BUFF_KIND(MoveDirectionBuff)

#include "effect_world.h"

namespace {
class FlowEffects : public EffectWorld {
 protected:
  static std::string Delay(int time, std::string_view rest = "") {
    return Effect("Delay", Format("'effectDelay_Time':{0},'effectDelay_Effect':{1}", time, Damage("Single")), rest);
  }
};

// Documents count in 1/30 s. The damage itself takes two frames, the delay's start one.
TEST_F(FlowEffects, WhatIsDelayedComesLater) {
  Monster& monster = AddMonster({3, 0});
  const auto framesToHit = [&](int time) {
    const int before = Hp(monster);
    Start(monster, Delay(time));
    int frames = 0;
    while (Hp(monster) == before && frames < 50) {
      Step();
      ++frames;
    }
    return frames;
  };
  const int least = framesToHit(1);
  EXPECT_EQ(framesToHit(2), least);
  EXPECT_EQ(framesToHit(20), least + 9);
}

TEST_F(FlowEffects, TargetsAreHitWhereverTheyAre) {
  const Monster &near = AddMonster({3, 0}), &far = AddMonster({-9, 0});
  Start(hero, Effect("Target", Format("'effectTargetEffect_Target':{0},'effectTargetEffect_Effect':{1}",
                                      Targets("SelfOpponent"), Damage("Single"))));
  Step(3);
  EXPECT_EQ(Hp(near), 90);
  EXPECT_EQ(Hp(far), 90);
  EXPECT_EQ(Hp(hero), 1000);
}

TEST_F(FlowEffects, DestroyEndsWhatItNames) {
  Monster& monster = AddMonster({3, 0});
  const auto destroy = [&](std::string_view keyword) {
    Start(hero, Effect("Destroy", Format("'effectDestroy_Target':{0},'effectDestroy_Name':'effectDelay',"
                                         "'effectDestroy_Keyword':'{1}'",
                                         Targets("SelfOpponent"), keyword)));
  };
  Start(monster, Delay(20, ",'effectKeyword':'Fuse'"));
  Start(monster, Delay(20));
  destroy("Other");
  destroy("Fuse");
  Step(20);
  EXPECT_EQ(Hp(monster), 90);
}
}  // namespace

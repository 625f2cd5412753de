#include "buff_world.h"

namespace {
using Buffs = BuffWorld;

TEST_F(Buffs, LastTheirTimeAndAreRefreshed) {
  const std::string buff =
      Buff("AngleBundle", "", ",'behaviourName':'a','behaviourStackLifeTime':10,'behaviourStackTimes':2");
  const auto framesLeft = [this] {
    int frames = 0;
    for (; hero.buffMgr->HasBuffType(BehaviourKind::behaviourAngleBundle) && frames < 99; ++frames) Step();
    return frames;
  };
  PutOn(hero, buff);
  EXPECT_EQ(framesLeft(), 6);
  const int uid = PutOn(hero, buff);
  Step(3);
  EXPECT_EQ(PutOn(hero, buff), uid);
  EXPECT_EQ(hero.buffMgr->GetBuffByUid(uid)->stackTimes(), 2);
  Step(3);
  EXPECT_EQ(PutOn(hero, buff), uid);
  EXPECT_EQ(hero.buffMgr->GetBuffByUid(uid)->stackTimes(), 2);
  EXPECT_EQ(framesLeft(), 6);
}

TEST_F(Buffs, StacksAreTakenAwayUntilNoneIsLeft) {
  const std::string rest = ",'behaviourName':'a','behaviourStackTimes':5,'behaviourStackNumber':";
  const int uid = PutOnHero("AngleBundle", "", rest + "3");
  EXPECT_EQ(PutOnHero("AngleBundle", "", rest + "-1"), uid);
  EXPECT_EQ(hero.buffMgr->GetBuffByUid(uid)->stackTimes(), 2);
  EXPECT_EQ(PutOnHero("AngleBundle", "", rest + "-2"), -1);
  EXPECT_FALSE(hero.buffMgr->GetBuffByUid(uid));
}

TEST_F(Buffs, ADeathLeavesOnlyWhatModifiesTheHero) {
  const std::string art = Effect("ArtEffect", "'effectArtEffect_Prefab':'Bubble'");
  PutOnHero("AngleBundle", "", ",'behaviourArtEffect':" + art);
  PutOnHero("ParamModify", "");
  const int bubble = Last<EffectShown>()->uid;
  hero.buffMgr->Dispose(false);
  EXPECT_EQ(Last<EffectHidden>()->uid, bubble);
  EXPECT_FALSE(hero.buffMgr->HasBuffType(BehaviourKind::behaviourAngleBundle));
  EXPECT_TRUE(hero.buffMgr->HasBuffType(BehaviourKind::behaviourParamModify));
}
}  // namespace

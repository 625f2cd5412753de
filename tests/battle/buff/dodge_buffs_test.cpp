#include "buff_world.h"

namespace {
using DodgeBuffs = BuffWorld;

TEST_F(DodgeBuffs, DodgesComeAndGoWithTheStacks) {
  const std::string buff = Buff("DodgeModify", "'_ChargeMax':1,'_ChargeTime':-10",
                                ",'behaviourName':'more','behaviourStackTimes':3,'behaviourStackNumber':2");
  const int times = hero.GetDodgeChargeMaxTimes(), charge = hero.GetDodgeChargeTime();
  const int uid = PutOn(hero, buff);
  Step(2);
  EXPECT_EQ(hero.GetDodgeChargeMaxTimes(), times + 2);
  EXPECT_EQ(hero.GetDodgeChargeTime(), charge - 10);
  PutOn(hero, buff);
  EXPECT_EQ(hero.GetDodgeChargeMaxTimes(), times + 3);
  End(hero, uid);
  Step();
  EXPECT_EQ(hero.GetDodgeChargeMaxTimes(), times);
  EXPECT_EQ(hero.GetDodgeChargeTime(), charge);
}

TEST_F(DodgeBuffs, AHeroBlinksLongerAfterAHitUntilTheBuffIsGone) {
  const Fixed before = hero.GetUntouchableTime();
  const int uid = PutOnHero("HitInvincibleExtend", "'_ShineTimes':2");
  EXPECT_EQ(hero.GetUntouchableTime(), before + 6);
  End(hero, uid);
  EXPECT_EQ(hero.GetUntouchableTime(), before);
}

TEST_F(DodgeBuffs, SpreadsAddUp) {
  PutOnHero("AngleBundle", "'_Rate':200", ",'behaviourName':'a'");
  PutOnHero("AngleBundle", "'_Rate':-100", ",'behaviourName':'b'");
  EXPECT_EQ(hero.buffMgr->GetAngleBundle(), 100);
}

TEST_F(DodgeBuffs, AHeroGoesAstray) {
  const auto heading = [this] {
    const Vec2 from = hero.GetPosition();
    hero.Move(kRight2);
    return (hero.GetPosition() - from).Normalized();
  };
  const Vec2 ahead = heading();
  const int fixed = PutOnHero("MoveDirection", "'_Angle':90");
  EXPECT_EQ(heading(), ahead.Perpendicular());
  End(hero, fixed);
  EXPECT_EQ(heading(), ahead);
  const auto drawn = battle.random.Drawn();
  PutOnHero("MoveDirection", "'_RandomAngle':'-90,90','_RandomInterval':3");
  Step(7);
  EXPECT_EQ(battle.random.Drawn(), drawn + 3);
}
}  // namespace

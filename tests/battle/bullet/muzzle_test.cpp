#include "battle/bullet/base_muzzle.h"

#include <algorithm>

#include "bullet_world.h"

namespace {
class Muzzles : public BulletWorld {
 protected:
  void Update(BaseMuzzle& muzzle, int frames = 1) {
    for (int i = 0; i < frames; ++i) {
      muzzle.Update();
      Step();
    }
  }
  // Degrees in which the bullets fly, in the order of their making.
  std::vector<int> Directions() {
    std::vector<int> degrees;
    for (const BaseBullet* bullet : Bullets()) {
      const Vec2 direction = bullet->GetForward();
      degrees.push_back((Atan2Degrees(direction.y, direction.x) + kHalf).Floor());
    }
    return degrees;
  }
};

TEST_F(Muzzles, PlainShotPaysFirstAndFiresInTheNextFrame) {
  const auto muzzle = MakeMuzzle(R"("abilityBulletConsumption":2,"abilityBulletCall":{"bulletSpeed":15000},
                                    "abilityBulletCall_Array":[{}])");
  EXPECT_EQ(muzzle->StartTrigger(), 1);
  EXPECT_EQ(muzzle->StartTrigger(), 0);
  muzzle->Update();
  EXPECT_EQ(weapon->bulletsPaid, 2);
  EXPECT_TRUE(Bullets().empty());
  muzzle->Update();
  EXPECT_EQ(Bullets().size(), 2u);
  EXPECT_TRUE(muzzle->IsEnd());
  EXPECT_EQ(weapon->shotsEnded, 1);
  EXPECT_EQ(muzzle->StartTrigger(), 1);
}

TEST_F(Muzzles, ADocumentWithoutDirectionMakesNone) {
  EXPECT_FALSE(::MakeMuzzle(battle, weapon, hero, Read<AbilityData>("{}"), true));
}

TEST_F(Muzzles, DirectionFollowsTheFirstRuleGiven) {
  hero.SetupPosition({1, 0});
  AddMonster({1, -4});
  AddMonster({1, 9});
  struct Case {
    const char* rule;
    int degrees;
  };
  for (const auto& [rule, degrees] :
       {Case{R"("SceneCoordinate":30)", 30}, Case{R"("SpecifyMonsterIds":"7,1")", -90},
        Case{R"("PropertyType":"1")", -90}, Case{R"("ShotPointGoalConnectCoordinate":20)", 20},
        Case{R"("ShotPointGoalConnectCoordinate_Random":"41,41")", 40}}) {
    const Vec2 direction = MakeMuzzle(R"("abilityName":"")", rule)->GetOriginQuaternion({});
    EXPECT_EQ((Atan2Degrees(direction.y, direction.x) + kHalf).Floor(), degrees) << rule;
  }
  weapon->spread = 15;
  EXPECT_EQ(MakeMuzzle(R"("abilityName":"")")->GetOriginQuaternion({}), kRight2.Turned(15));
  weapon->forcedDirection = {0, 3};
  EXPECT_EQ(MakeMuzzle(R"("abilityName":"")")->GetOriginQuaternion({}), (Vec2{0, 3}));
}

TEST_F(Muzzles, PropertyTypeMeansMonstersOfTheMonstersCamp) {
  AddMonster({0, 9}).SetLogicEntityType(EntityType::ET_PLAYER);  // charmed
  AddMonster({0, -4});
  EXPECT_EQ(MakeMuzzle(R"("abilityName":"")", R"("PropertyType":"1")")->GetOriginQuaternion({}), (Vec2{0, -4}));
}

TEST_F(Muzzles, WavesFanOut) {
  const auto muzzle = MakeMuzzle(R"("abilityBulletCall":{},"abilityBulletSingleShot":{
      "abilityBulletSingleShot_SingleGroupBulletNumber":3,"abilityBulletSingleShot_SingleGroupAngle":"0,10,-10",
      "abilityBulletSingleShot_SingleGroupNumber":2,"abilityBulletSingleShot_SingleGroupInterval":4,
      "abilityBulletSingleShot_SingleGroupAngle_Change":"0,5","abilityBulletSingleShot_SingleGroupExtraSlant":1})");
  Step(5);
  muzzle->StartTrigger();
  Update(*muzzle, 3);
  EXPECT_EQ(Directions(), (std::vector{0, 10, -10, 45, -45}));
  Update(*muzzle, 10);
  EXPECT_EQ(Directions(), (std::vector{0, 10, -10, 45, -45, 5, 15, -5, 45, -45}));
  EXPECT_TRUE(muzzle->IsEnd());
}

TEST_F(Muzzles, OneBulletOfAWaveBecomesARow) {
  const auto muzzle = MakeMuzzle(R"("abilityBulletCall":{},"abilityBulletSingleShot":{
      "abilityBulletSingleShot_SingleGroupBulletNumber":3,"abilityBulletSingleShot_SingleGroupExtraZero":2})");
  muzzle->StartTrigger();
  Update(*muzzle, 2);
  std::vector<Fixed> sides;
  for (const BaseBullet* bullet : Bullets()) sides.push_back(bullet->GetPosition().y);
  EXPECT_EQ(sides, (std::vector<Fixed>{kHalf, 0, -kHalf, 0, 0}));
}

TEST_F(Muzzles, NoDocumentFiresMoreThanTheWorldCanHold) {
  const auto muzzle = MakeMuzzle(R"("abilityBulletCall":{},"abilityBulletSingleShot":{
      "abilityBulletSingleShot_SingleGroupBulletNumber":100000000,"abilityBulletSingleShot_SingleGroupExtraZero":361})");
  muzzle->StartTrigger();
  Update(*muzzle, 2);
  EXPECT_EQ(Bullets().size(), 1u);
}

TEST_F(Muzzles, ABlowWithoutABulletShowsItsSparks) {
  AddMonster({1, 0}, 6);
  weapon->position = 1;
  const auto muzzle = MakeMuzzle(R"("abilityEffectCall":{"effectType":"effectDamage","effectDamage_Call":{
      "effectDamage_Target":{"effectType":"effectSearchTarget","effectSearchTarget_Call":{
      "effectSearchTarget_Type":"effectSearchTarget_Type_Character",
      "effectSearchTarget_Faction":"effectSearchTarget_Faction_SelfOpponent"}},
      "effectDamage_OccurrenceType":"effectDamage_OccurrenceType_Single"}})");
  muzzle->StartTrigger();
  muzzle->Update();
  bool hasSparks = false;
  for (int i = 0; i < 4; ++i) {
    Step();
    const auto* shown = Last<EffectShown>();
    hasSparks = hasSparks || (shown && shown->path == "Sparks");
  }
  EXPECT_TRUE(hasSparks);
}

TEST_F(Muzzles, RaysSendStreams) {
  const auto muzzle = MakeMuzzle(R"("abilityBulletCall_Array":[{},{}],"abilityBulletCircleData":{
      "abilityBulletCircle_StartAngle":10,"abilityBulletCircle_AngleInterval":90,"abilityBulletCircle_BuildCount":2,
      "abilityBulletCircle_AngleBulletNum":2,"abilityBulletCircle_AngleBulletInterval":3})");
  muzzle->StartTrigger();
  Update(*muzzle, 3);
  EXPECT_EQ(Directions(), (std::vector{10, 10, 100, 100}));
  Update(*muzzle, 4);
  EXPECT_TRUE(muzzle->IsEnd());
  // Of each pair only the second was started; the others don't stay behind.
  Step();
  EXPECT_EQ(Directions(), (std::vector{10, 100, 10, 100}));
}

class NodeMuzzles : public Muzzles {
 protected:
  NodeMuzzles() { assets.effects["Ring"].nodes = {{"BulletPos_1", {1, 0}}, {"BulletPos_2", {0, 2}}}; }
  Counted<BaseMuzzle> Make(std::string_view rest) {
    return MakeMuzzle(R"("abilityBulletCall":{"bulletSpeed":15000},"abilityBulletPosition":{
        "abilityBulletPosition_Call":"Ring",)" +
                          std::string(rest) + "}",
                      R"("SceneCoordinate":90)");
  }
};

TEST_F(NodeMuzzles, BulletsWaitOnTheNodesOfAnEffectThatIsTurned) {
  const auto muzzle = Make(R"("abilityBulletPosition_BulletAmount":2)");
  muzzle->StartTrigger();
  muzzle->Update();
  ASSERT_EQ(Bullets().size(), 2u);
  EXPECT_EQ(Bullets()[0]->GetPosition(), (Vec2{0, 1}));
  EXPECT_EQ(Bullets()[1]->GetPosition(), (Vec2{-2, 0}));
  EXPECT_FALSE(Bullets()[0]->HasStarted());
  muzzle->Update();
  EXPECT_TRUE(Bullets()[0]->HasStarted());
  EXPECT_TRUE(muzzle->IsEnd());

  const auto single = Make(R"("abilityBulletPosition_BulletAmount":1)");
  single->StartTrigger();
  Update(*single, 2);
  ASSERT_EQ(Bullets().size(), 3u);
  EXPECT_TRUE(Bullets()[2]->HasStarted());
}

TEST_F(NodeMuzzles, TheEffectGoesWithTheLastBulletThatHungOnIt) {
  const auto muzzle = Make(R"("abilityBulletPosition_BulletAmount":2,"abilityBulletPosition_Follow":1,
                              "abilityBulletPosition_ShotDelayTime":100)");
  muzzle->StartTrigger();
  Update(*muzzle, 2);
  ASSERT_EQ(Bullets().size(), 2u);
  EXPECT_FALSE(Last<EffectHidden>());
  muzzle->Dispose(true);
  EXPECT_TRUE(Last<EffectHidden>());
  Step();
  EXPECT_TRUE(Bullets().empty());
}

TEST_F(NodeMuzzles, AMissingNodeEndsTheShotAndItsBullets) {
  const auto muzzle = Make(R"("abilityBulletPosition_BulletAmount":3)");
  muzzle->StartTrigger();
  muzzle->Update();
  EXPECT_TRUE(muzzle->IsEnd());
  Step();
  EXPECT_TRUE(Bullets().empty());
}

TEST_F(NodeMuzzles, BulletsGlideApartAndAreFiredTogether) {
  const auto muzzle = Make(R"("abilityBulletPosition_BulletAmount":2,"abilityBulletPosition_ShotPointSpread":1)");
  muzzle->StartTrigger();
  for (int frame = 0; frame < 60 && !muzzle->IsEnd(); ++frame) muzzle->Update();
  EXPECT_TRUE(muzzle->IsEnd());
  EXPECT_LT(Distance(Bullets()[1]->GetPosition(), {-2, 0}), Fixed(0.01));
}

TEST_F(NodeMuzzles, ACarrierTakesThemAlong) {
  const auto muzzle = Make(R"("abilityBulletPosition_BulletAmount":2,
                              "abilityBulletPosition_Whole":"abilityBulletPosition_Whole_True")");
  muzzle->StartTrigger();
  Update(*muzzle, 4);
  ASSERT_EQ(Bullets().size(), 3u);
  EXPECT_EQ(Bullets()[0]->GetPosition(), (Vec2{0, 3}));
  EXPECT_EQ(Bullets()[1]->GetPosition(), (Vec2{-2, 2}));
}

// ----- Kinds -----

constexpr std::string_view kShot = R"("abilityBulletCall":{},"abilityShotMode":{"abilityShotMode_Time":20,
                                       "abilityShotMode_Mode":")";
std::string ShotOf(std::string_view mode) { return std::string(kShot).append(mode).append("\"}"); }

TEST_F(Muzzles, ChantFiresAgainUntilItIsReleased) {
  weapon->interval = 5;
  const auto muzzle = MakeMuzzle(ShotOf("abilityShotMode_Mode_Chant"));
  EXPECT_EQ(muzzle->StartTrigger(), 10);
  Update(*muzzle, 10);
  EXPECT_EQ(Bullets().size(), 0u);
  Update(*muzzle, 12);  // at 11, 16 and 21
  EXPECT_EQ(Bullets().size(), 3u);
  weapon->isReloading = true;
  Update(*muzzle, 20);
  weapon->isReloading = false;
  muzzle->EndTrigger();
  Update(*muzzle, 20);
  EXPECT_EQ(Bullets().size(), 3u);
  EXPECT_TRUE(muzzle->IsEnd());

  muzzle->StartTrigger();
  Update(*muzzle, 12);
  const int paid = weapon->bulletsPaid;
  muzzle->Dispose(true);
  EXPECT_EQ(weapon->bulletsPaid, paid);
}

TEST_F(Muzzles, ChargeFiresWhenItWasHeldLongEnough) {
  for (const int held : {9, 10}) {
    const auto muzzle = MakeMuzzle(ShotOf("abilityShotMode_Mode_Charge"));
    muzzle->StartTrigger();
    Update(*muzzle, held);
    muzzle->EndTrigger();
    EXPECT_EQ(Bullets().size(), held == 10 ? 1u : 0u);
    EXPECT_EQ(weapon->bulletsPaid, held == 10 ? 1 : 0);
    EXPECT_TRUE(muzzle->IsEnd());
  }
}

TEST_F(Muzzles, ChargeMultiPaysForAQuickShot) {
  const auto muzzle = MakeMuzzle(ShotOf("abilityShotyMode_Mode_Charge_Multi"));
  weapon->isReady = false;
  muzzle->EndTrigger();
  EXPECT_EQ(weapon->bulletsPaid, 0);
  weapon->isReady = true;
  muzzle->StartTrigger();
  muzzle->EndTrigger();
  EXPECT_EQ(weapon->bulletsPaid, 1);
  EXPECT_TRUE(Bullets().empty());
  muzzle->StartTrigger();
  Update(*muzzle, 11);
  EXPECT_EQ(weapon->animation, "ChargeOver");
  muzzle->EndTrigger();
  EXPECT_EQ(Bullets().size(), 1u);
}

TEST_F(Muzzles, LaserHoldsItsBeams) {
  const auto muzzle = MakeMuzzle(ShotOf("abilityShotyMode_Mode_Laser"));
  muzzle->StartTrigger();
  Update(*muzzle, 2);
  ASSERT_EQ(Bullets().size(), 1u);
  hero.SetupPosition({4, 0});
  Update(*muzzle);
  EXPECT_EQ(Bullets()[0]->GetPosition(), muzzle->GetOriginPos());
  EXPECT_EQ(weapon->bulletsPaid, 2);
  muzzle->EndTrigger();
  Step();
  EXPECT_TRUE(Bullets().empty());
}

TEST_F(Muzzles, LeadRepeatsForAWhile) {
  const auto muzzle = MakeMuzzle(R"("abilityBulletCall":{},"abilityShotMode":{"abilityShotMode_Param":"30,10",
                                    "abilityShotMode_Mode":"abilityShotMode_Mode_Lead"})");
  muzzle->StartTrigger();
  std::vector<int> shots;
  for (int frame = 0; frame < 60; ++frame) {
    const std::size_t before = Bullets().size();
    Update(*muzzle);
    if (Bullets().size() > before) shots.push_back(frame);
    EXPECT_EQ(muzzle->IsEnd(), frame >= 32) << frame;
  }
  EXPECT_EQ(shots, (std::vector{1, 12, 22, 32}));
}
}  // namespace

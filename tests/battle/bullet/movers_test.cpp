#include <cmath>

#include "bullet_world.h"

namespace {
class Movers : public BulletWorld {
 protected:
  std::unique_ptr<BaseMover> Make(std::string_view json) { return MakeMover(Read<MoverUnitData>(json), *bullet); }

  const Counted<BaseBullet> bullet = MakeBullet("{}");
};

void ExpectNear(Vec2 actual, double x, double y) {
  EXPECT_NEAR(actual.x.ToDouble(), x, 1e-6);
  EXPECT_NEAR(actual.y.ToDouble(), y, 1e-6);
}

TEST_F(Movers, PlainOneHomesUntilItHasPassedItsTarget) {
  Monster& monster = AddMonster({3, 4});
  const auto mover = Make(R"({"mover_ConstantAcceleration":300})");
  EXPECT_EQ(mover->ModifySpeed(1000, 15), 1300);
  ExpectNear(mover->Update({}, kRight2), 1, 0);
  mover->SetupTarget(&monster);
  ExpectNear(mover->Update({}, kRight2), 0.6, 0.8);
  monster.SetupPosition({-3, -4});
  ExpectNear(mover->Update({}, kRight2), 0.6, 0.8);
  mover->SetupTarget(nullptr);
  ExpectNear(mover->Update({}, {0, -2}), 0, -1);
}

TEST_F(Movers, TableOfSpeedsAndTurns) {
  const std::string table = R"({"moverName":"mover_SpeedRotationConfig","mover_SpeedRotationConfig":{
      "mover_StraightConfig_Param":"100,100,10,0,15|300,300,0,0,30")";
  const auto once = Make(table + "}}");
  const auto looping = Make(table + R"(,"mover_StraightConfig_Loop":"mover_StraightConfig_Loop_True"}})");
  Vec2 direction = kRight2, other = kRight2;
  for (int frame = 1; frame <= 45; ++frame) {
    direction = once->Update({}, direction);
    other = looping->Update({}, other);
    EXPECT_EQ(once->ModifySpeed(0, 0), frame < 15 ? 100 : 300) << frame;
    EXPECT_EQ(looping->ModifySpeed(0, 0), frame < 15 || (frame >= 30 && frame < 45) ? 100 : 300) << frame;
  }
  ExpectNear(direction, std::cos(M_PI * 150 / 180), std::sin(M_PI * 150 / 180));
  ExpectNear(other, std::cos(M_PI * 300 / 180), std::sin(M_PI * 300 / 180));

  // A later stage is measured from the start of the table, so it gets only half way.
  const auto second = Make(R"({"moverName":"mover_SpeedRotationConfig","mover_SpeedRotationConfig":{
      "mover_StraightConfig_Param":"0,0,0,0,30|0,1000,0,0,60"}})");
  for (int frame = 0; frame < 59; ++frame) second->Update({}, kRight2);
  EXPECT_EQ(second->ModifySpeed(0, 0), 1000 * 29 / 60);
}

TEST_F(Movers, SineSwaysToTheSide) {
  const auto mover = Make(R"({"moverName":"mover_Sin","mover_Sin":{"valueA":90,"valueD":200}})");
  ExpectNear(mover->Update({}, kRight2), 1, 0);
  for (int frame = 1; frame < 15; ++frame) mover->Update({}, kRight2);
  ExpectNear(mover->Update({}, kRight2), 1, 0.2);
  ExpectNear(mover->Update({}, kUp2), -0.2 * std::sin(M_PI * 96 / 180), 1);
  ExpectNear(mover->Update({}, -kUp2), 0.2 * std::sin(M_PI * 102 / 180), -1);
}

TEST_F(Movers, JumpSwingsUpAndBack) {
  const auto mover =
      Make(R"({"moverName":"mover_Jump","mover_jumpConfig":{"mover_JumpPower":100,"mover_JumpMax":250}})");
  for (const double swing : {0.1, 0.2, -0.25, -0.15, -0.05, 0.0, 0.1}) {
    EXPECT_NEAR(mover->ModifySpeed(60000, 0).ToDouble(), std::hypot(60000, swing * 1000), 1e-3);
    ExpectNear(mover->Update({}, kRight2), 1, swing);
  }
}

// Degrees about the hero.
double AngleOf(const BaseBullet& bullet, Vec2 center) {
  return Atan2Degrees(bullet.GetPosition().y - center.y, bullet.GetPosition().x - center.x).ToDouble();
}

TEST_F(Movers, OrbitGoesRoundItsOwnerAndAlongWithHim) {
  hero.SetupPosition({5, 5});
  const auto orbiter = Fire(R"({"moverCall":{"moverName":"mover_StillOrbit","mover_StillOrbit":{
      "mover_StillOrbit_Radius":"2000,2000,9999","mover_StillOrbit_AV":"3000,3000,9999"}}})");
  Step(3);
  for (int frame = 0; frame < 20; ++frame) {
    const double before = AngleOf(*orbiter, {5, 5});
    Step();
    EXPECT_NEAR(Distance(orbiter->GetPosition(), {5, 5}).ToDouble(), 2, 0.02);
    const double turned = std::remainder(AngleOf(*orbiter, {5, 5}) - before, 360);
    EXPECT_NEAR(turned, 0.2 / 2 * 180 / M_PI, 0.2);
  }
  const double before = AngleOf(*orbiter, {5, 5});
  hero.SetupPosition({-20, 0});
  Step();
  EXPECT_NEAR(Distance(orbiter->GetPosition(), {-20, 0}).ToDouble(), 2, 0.02);
  EXPECT_NEAR(std::remainder(AngleOf(*orbiter, {-20, 0}) - before, 360), 5.7, 0.3);
}
}  // namespace

#include "battle/bullet/base_bullet.h"

#include <set>

#include "battle/bullet/base_barrier.h"
#include "battle/bullet/whole_bullet.h"
#include "bullet_world.h"

namespace {
class BulletTest : public BulletWorld {};

// In whole thousandths, as the documents count.
int Thousandths(Fixed value) { return (value * 1000 + kHalf).Floor(); }

TEST_F(BulletTest, FlyStraightAndStopAtTheirDistance) {
  const auto bullet = Fire(R"({"bulletSpeed":15000,"bulletDestroy":{"bulletDestroy_Distance":2500}})");
  std::vector<int> places;
  while (!bullet->IsDead() && places.size() < 20) {
    Step();
    places.push_back(Thousandths(bullet->GetPosition().x));
  }
  // It starts, flies, finds that it is there, and ends when no contact waits.
  EXPECT_EQ(places, (std::vector{0, 1000, 2000, 2500, 2500, 2500}));
  Step();
  EXPECT_FALSE(battle.entities->GetEntityByID(bullet->entityId));
}

TEST_F(BulletTest, WaitOutTheirEndWithoutTakingHits) {
  const auto bullet = Fire(R"({"bulletWaitEndTime":6,"bulletHP":5,"bulletDestroy":{"bulletDestroy_Time":10}})");
  Step(7);  // 10/30 s are 5 frames
  EXPECT_FALSE(bullet->IsDead());
  const int end = battle.frameCount() - 1;
  PCollision2DData hit{.collisionType = EntityType::ET_WALL};
  bullet->OnCollisionEnter(hit);
  while (!bullet->IsDead() && battle.frameCount() < 50) Step();
  EXPECT_EQ(battle.frameCount() - end, 3);
}

// A blast that was started on the bullet strikes a while after its end.
TEST_F(BulletTest, LeaveBehindWhatTheyStarted) {
  for (const int wait : {0, 30}) {
    const auto bullet = Fire(Format(
        R"({"bulletWaitEndTime":{0},"bulletDestroy":{"bulletDestroy_Time":4},"bulletEffect":{"bulletEffect_Time":{
        "bulletEffect_Time_Effect":{"effectType":"effectDelay","effectDelay_Call":{"effectDelay_Time":16,
        "effectDelay_Effect":{"effectType":"effectArtEffect","effectArtEffect_Call":{"effectArtEffect_Prefab":"Blast"}}}}}}})",
        wait));
    bool hasBlasted = false;
    for (int i = 0; i < 20; ++i) {
      Step();
      const auto* shown = Last<EffectShown>();
      hasBlasted = hasBlasted || (shown && shown->path == "Blast");
    }
    EXPECT_EQ(hasBlasted, wait > 0);
    EXPECT_TRUE(bullet->IsDead());
  }
}

TEST_F(BulletTest, EndWithTheirOwner) {
  const auto loyal = Fire(R"({"bulletDestroyOwnerDead":1})");
  const auto other = Fire("{}");
  Monster& monster = AddMonster({9, 9});
  battle.bus.Send(AvatarDeadMsg{&monster});
  EXPECT_FALSE(loyal->IsDead());
  battle.bus.Send(AvatarDeadMsg{&hero});
  EXPECT_TRUE(loyal->IsDead());
  EXPECT_FALSE(other->IsDead());
}

TEST_F(BulletTest, ChangeOfCampCountsAnew) {
  Monster& monster = AddMonster({9, 9});
  const auto bullet = Fire(R"({"bulletSpeed":15000,"bulletDestroy":{"bulletDestroy_Distance":3000}})");
  const auto faithful = Fire(R"({"bulletCanBeChangeCamp":1})");
  Step(3);
  for (const auto& changed : {bullet, faithful}) {
    changed->ChangeCampTypes(monster.GetSameCampTypes(), &monster, nullptr, EntityType::ET_MONSTER);
  }
  EXPECT_EQ(faithful->owner(), &hero);
  EXPECT_EQ(bullet->owner(), &monster);
  while (!bullet->IsDead() && battle.frameCount() < 50) Step();
  EXPECT_EQ(Thousandths(bullet->GetPosition().x), 5000);
}

// A monster in its way, as the search of contacts tells it.
void Hit(BaseBullet& bullet, IEntity& entity) {
  PCollision2DData data{.collisionType = entity.entityType, .collisionPos = entity.GetPosition(), .avatar = &entity};
  bullet.OnCollisionOccur(data);
}

TEST_F(BulletTest, PassThroughEnemiesWithCompoundingDamage) {
  Monster& monster = AddMonster({1, 0});
  const auto bullet =
      Fire(R"({"bulletPenetration":{"bulletPenetration_Times":2,"bulletPenetration_DamageChange":200}})");
  for (const int rate : {0, 200, 440}) {
    Hit(*bullet, monster);
    EXPECT_EQ(bullet->fixedDmgRate, rate);
    EXPECT_EQ(bullet->CollisionAddEnergy(), rate == 0);
  }
}

TEST_F(BulletTest, TurnToTheNextMonsterInRange) {
  Monster& hit = AddMonster({1, 0});
  AddMonster({2, 0}, 2);  // no monster that bullets turn to
  Monster& next = AddMonster({0, 3});
  const auto bullet =
      Fire(R"({"bulletSpeed":15000,"bulletEjection":{"bulletEjection_Times":2,"bulletEjection_Range":4000}})");
  Step();
  Hit(*bullet, hit);
  EXPECT_EQ(bullet->ejectionTimes, 1);
  EXPECT_EQ(bullet->GetTarget(), &next);
  Step();
  EXPECT_EQ(Thousandths(bullet->GetPosition().y), 1000);
  next.SetupPosition({0, 30});
  Hit(*bullet, hit);
  EXPECT_EQ(bullet->ejectionTimes, 1);
}

TEST_F(BulletTest, SpareWhoDodges) {
  Monster& monster = AddMonster({1, 0});
  const auto bullet = Fire(R"({"bulletPenetration":{"bulletPenetration_Times":9}})");
  bullet->SetupCallBack(MakeMuzzle(R"("abilityName":"")"));
  monster.enterDodge = true;
  Hit(*bullet, monster);
  EXPECT_EQ(weapon->hits, 0);
  monster.enterDodge = false;
  Hit(*bullet, monster);
  EXPECT_EQ(weapon->hits, 1);
}

TEST_F(BulletTest, WithHitPointsAreShotDown) {
  struct Case {
    const char* json;
    int damage, hits;
  };
  for (const auto& [json, damage, hits] :
       {Case{R"("bulletHp_Times":3,"bulletHP":1000)", 5000, 3}, Case{R"("bulletHP":1000)", 400, 3},
        Case{R"("bulletHP_Percent":500)", 250, 2}}) {
    const auto bullet = Fire(R"({"bulletType":"bulletType_HpBullet",)" + std::string(json) + "}");
    DamageTypeData hit{.revDmg = damage};
    for (int i = 1; i <= hits; ++i) {
      EXPECT_FALSE(bullet->IsDead()) << json;
      EXPECT_TRUE(bullet->RevDmg(hit, {}));
    }
    EXPECT_TRUE(bullet->IsDead()) << json;
    EXPECT_FALSE(bullet->RevDmg(hit, {}));
  }
}

TEST_F(BulletTest, CarrierTurnsItsGroupAndEndsWithIt) {
  const BulletUnitData& record = Read<BulletUnitData>(R"({"bulletSpeed":15000,"bulletRotateSpeed":90})");
  const auto a = MakeBullet("{}", kRight2, {1, 0}), b = MakeBullet("{}", kRight2, {-2, 0});
  BaseBullet* const group[] = {a, b};
  const Counted<WholeBullet> carrier = battle.entities->CreateWholeBullet(hero, weapon, group, {}, &record);
  carrier->SetupOriginDirection(kRight2);
  carrier->Trigger();
  Step(2);
  EXPECT_EQ(carrier->GetPosition(), (Vec2{1, 0}));
  EXPECT_EQ(a->GetPosition(), (Vec2{1, 1}));
  EXPECT_EQ(b->GetPosition(), (Vec2{1, -2}));
  a->Finish();
  Step();
  EXPECT_FALSE(carrier->IsDead());
  b->Finish();
  Step();
  EXPECT_TRUE(carrier->IsDead());
}

TEST_F(BulletTest, MissilesBendToEitherSideAndHitTheGround) {
  std::set<bool> sides;
  for (int i = 0; i < 12; ++i) {
    const auto missile = Fire(R"({"bulletType":"bulletType_MisslePosition","bulletSpeed":100000,"bulletDestroy":{
        "bulletDestroy_Collision":{"effectType":"effectSearchTarget","effectSearchTarget_Call":{
        "effectSearchTarget_Type":"effectSearchTarget_Type_Wall",
        "effectSearchTarget_Faction":"effectSearchTarget_Faction_Self"}}}})",
                              kRight2, {6, 0});  // it has no target, so it flies to the origin
    Step(10);
    EXPECT_GT(Abs(missile->GetPosition().y), kHalf);
    sides.insert(missile->GetPosition().y > 0);
    for (int frame = 0; frame < 50 && !missile->IsDead(); ++frame) Step();
    EXPECT_TRUE(missile->IsDead());
    EXPECT_LE(missile->GetPosition().Magnitude(), kHalf);
  }
  EXPECT_EQ(sides.size(), 2u);
}

TEST_F(BulletTest, MissilesBendAlikeWhereverTheyFly) {
  const auto missile = Fire(R"({"bulletType":"bulletType_MisslePosition","bulletSpeed":100000,"bulletEffect":{
      "bulletEffect_Time":{"bulletEffect_Time_Effect":{"effectType":"effectDamage","effectDamage_Call":{
      "effectDamage_OccurrenceType":"effectDamage_OccurrenceType_MaterializationSingle",
      "effectDamage_OccurrenceType_MaterializationSingle":{"effectDamage_OccurrenceType_MaterializationSingle_Position":{
      "effectType":"effectSearchPosition","effectSearchPosition_Call":{"effectSearchPosition_Type":{
      "effectSearchPosition_Type_SceneCoordinate":"5,3"}}}}}}}}})",
                            kUp2, {5, -3});
  Fixed most = 0;
  for (int frame = 0; frame < 50; ++frame) {
    Step();
    most = Max(most, Abs(missile->GetPosition().x - 5));
  }
  EXPECT_NEAR(most.ToDouble(), 6 * 0.207, 0.1);  // the height of a quarter of a circle above its chord
  EXPECT_LE(Distance(missile->GetPosition(), {5, 3}), kHalf);
}

// ----- In a room -----

std::string Target(std::string_view type, std::string_view faction = "SelfOpponent") {
  return Format(R"({"effectType":"effectSearchTarget","effectSearchTarget_Call":{
                     "effectSearchTarget_Type":"effectSearchTarget_Type_{0}",
                     "effectSearchTarget_Faction":"effectSearchTarget_Faction_{1}"}})",
                type, faction);
}

class RoomTest : public BulletTest {
 protected:
  // Fires to the right at 15 units a second and answers where the bullet ends, in thousandths.
  int FlyToEnd(std::string_view rules) {
    const auto bullet = Fire(R"({"bulletSpeed":15000,)" + std::string(rules) + "}");
    bullet->SetupCallBack(muzzle_);
    for (int frame = 0; frame < 40 && !bullet->IsDead(); ++frame) Step();
    return Thousandths(bullet->GetPosition().x);
  }

  const Counted<BaseMuzzle> muzzle_ = MakeMuzzle(R"("abilityName":"")");
};

TEST_F(RoomTest, HitsEndBulletsAsTheirRulesSay) {
  EnterField({Box::Around({10, 0, 0}, {1, 8, 0})});
  AddMonster({5, 0});
  const std::string monsters = Target("Character"), walls = Target("Wall");
  EXPECT_NEAR(FlyToEnd(R"("bulletDestroy":{"bulletDestroy_Collision":)" + monsters + "}"), 5000, 100);
  EXPECT_EQ(weapon->hits, 1);
  EXPECT_NEAR(FlyToEnd(R"("bulletDestroy":{"bulletDestroy_Collision_Array":[)" + walls + "]}"), 9500, 1000);
  EXPECT_EQ(weapon->hits, 3);  // the monster on the way, once, and the wall
  EXPECT_GT(FlyToEnd(R"("bulletDestroy":{"bulletDestroy_Time":60})"), 20000);
}

TEST_F(RoomTest, WhatPassesThroughAMonsterHitsItOnceHoweverFastItIs) {
  EnterField();
  AddMonster({5, 0});
  for (int speed = 10000; speed <= 60000; speed += 2500) {
    weapon->hits = 0;
    const auto bullet =
        Fire(R"({"bulletDestroy":{"bulletDestroy_Time":60},"bulletSpeed":)" + std::to_string(speed) + "}");
    bullet->SetupCallBack(muzzle_);
    Step(20);
    EXPECT_EQ(weapon->hits, 1) << speed;
  }
}

TEST_F(RoomTest, BarriersStopWhatTheirRulesName) {
  EnterField();
  const auto add = [&](std::string_view faction, Vec2 position) {
    const std::string json = R"({"barrierObstruct":)" + Target("Bullet", faction) + "}";
    Monster& monster = AddMonster({15, 15});
    battle.entities->CreateBarrierEntity(monster, nullptr, {}, &Read<BarrierUnitData>(json))->SetupPosition(position);
  };
  const std::string rules =
      R"("bulletHP":1,"bulletDestroy":{"bulletDestroy_Time":60,"bulletDestroy_Collision":)" + Target("Wall") + "}";
  add("Self", {5, 0});  // bullets of its own side
  EXPECT_GT(FlyToEnd(rules), 20000);
  add("SelfOpponent", {8, 0});
  EXPECT_NEAR(FlyToEnd(rules), 8000, 100);
}

TEST_F(RoomTest, ALaserPassesTheCrateBesideIt) {
  constexpr int kOneHit = 1;
  EnterField({}, {{.box = Box::Around({2, Fixed(1.5f), 0}, {2, 2, 0}), .blood = kOneHit},
                  {.box = Box::Around({6, 0, 0}, {2, 2, 0}), .blood = kOneHit}});
  AddMonster({4, 0});
  const auto laser = Fire(R"({"bulletType":"bulletType_Laser","bulletDestroy":{"bulletDestroy_Distance":9000,
      "bulletDestroy_Collision_Array":[)" +
                          Target("Wall") + "]}}");
  laser->SetupCallBack(muzzle_);
  Step(2);
  EXPECT_EQ(weapon->hits, 2);         // the monster and the crate behind it
  EXPECT_EQ(laser->BeamLength(), 6);  // to the middle of the crate
  EXPECT_FALSE(Prop(0).IsBroken());
  EXPECT_TRUE(Prop(1).IsBroken());
}

TEST_F(RoomTest, BeamsReachToWhatStopsThem) {
  EnterField({Box::Around({10, 0, 0}, {1, 1, 0})});
  AddMonster({5, 0});
  AddMonster({13, 0});
  const std::string rules = R"("bulletDestroy":{"bulletDestroy_Distance":15000,"bulletDestroy_Collision_Array":[)";
  const auto fire = [&](std::string_view type, std::string_view stop) {
    weapon->hits = 0;
    const auto beam =
        Fire(Format(R"({"bulletType":"bulletType_{0}","bulletSpeed":10000,"laserBulletTriggerInterval":3,)", type) +
             rules + std::string(stop) + "]}}");
    beam->SetupCallBack(muzzle_);
    return beam;
  };
  const auto through = fire("Laser", "");
  Step(2);
  EXPECT_EQ(through->BeamLength(), 15);
  EXPECT_EQ(weapon->hits, 2);
  const auto stopped = fire("Laser", Target("Wall"));
  Step(2);
  EXPECT_NEAR(stopped->BeamLength().ToDouble(), 9, 1);
  EXPECT_EQ(weapon->hits, 1);
  EXPECT_TRUE(stopped->IsDead());
  const auto drawnBack = fire("Laser", Target("Wall"));
  hero.SetupPosition({-3, 0});
  Step(2);
  EXPECT_NEAR(drawnBack->BeamLength().ToDouble(), 12, 1);
  hero.SetupPosition({});

  const auto stream = fire("Liquid", "");
  Step(2);
  EXPECT_NEAR(stream->BeamLength().ToDouble(), 3, 0.001);  // a fifth of what is left, each frame
  Step();
  EXPECT_NEAR(stream->BeamLength().ToDouble(), 5.4, 0.001);
  Step(20);
  EXPECT_GE(weapon->hits, 8);
  EXPECT_FALSE(stream->IsDead());
}
}  // namespace

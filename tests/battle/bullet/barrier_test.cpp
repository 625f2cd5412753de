#include "battle/bullet/base_barrier.h"
#include "battle/bullet/base_surrounder.h"
#include "battle/entity/components/surrounder_mgr.h"
#include "bullet_world.h"

namespace {
class Barriers : public BulletWorld {
 protected:
  Counted<BaseBarrier> MakeBarrier(std::string_view json, Vec2 position = {2, 0}) {
    const Counted<BaseBarrier> barrier =
        battle.entities->CreateBarrierEntity(hero, weapon, {}, &Read<BarrierUnitData>(json));
    barrier->SetupPosition(position);
    return barrier;
  }
  Counted<BaseSurrounder> MakeSurrounder(std::string_view json) {
    auto surrounder = battle.entities->CreateSurrounderEntity(hero, weapon, {}, &Read<SurrounderUnitData>(json));
    hero.surrounderMgr->AddSurrounder(surrounder);
    return surrounder;
  }
};

TEST_F(Barriers, TakeHitsOrDamage) {
  struct Case {
    const char* json;
    std::vector<int> damage;
    std::vector<double> state;  // as the body shows it
  };
  for (const auto& [json, damage, state] :
       {Case{R"({"barrierHp_Times":3})", {1, 9999, 1}, {0.666, 0.333, 0}},
        Case{R"({"barrierHp_Percent":500})", {499, 1}, {0.002, 0}}, Case{"{}", {1}, {0}}}) {
    const auto barrier = MakeBarrier(json);
    for (std::size_t i = 0; i < damage.size(); ++i) {
      EXPECT_FALSE(barrier->IsDead()) << json;
      DamageTypeData hit{.revDmg = damage[i]};
      EXPECT_TRUE(barrier->RevDmg(hit, {}));
      EXPECT_NEAR(Last<AnimatorParameter>()->value.ToDouble(), state[i], 1e-6) << json;
    }
    EXPECT_TRUE(barrier->IsDead()) << json;
    DamageTypeData late;
    EXPECT_FALSE(barrier->RevDmg(late, {}));
  }
}

TEST_F(Barriers, EndWithTimeOrCreator) {
  Monster& monster = AddMonster({9, 9});
  const auto timed = MakeBarrier(R"({"barrierTime":20})");
  const auto loyal = MakeBarrier("{}"), free = MakeBarrier(R"({"barrierHp_Follow_Creator":0})");
  Step(10);
  EXPECT_FALSE(timed->IsDead());
  Step();
  EXPECT_TRUE(timed->IsDead());
  battle.bus.Send(AvatarDeadMsg{&monster});
  EXPECT_FALSE(loyal->IsDead());
  battle.bus.Send(AvatarDeadMsg{&hero});
  EXPECT_TRUE(loyal->IsDead());
  EXPECT_FALSE(free->IsDead());
}

TEST_F(Barriers, FollowTheirCreator) {
  const auto before = MakeBarrier(R"({"barrierFollow":"barrierFollow_True"})");
  const auto locked = MakeBarrier(R"({"barrierFollow":"barrierFollow_True","barrierFaceLock":1})", {0, 3});
  const auto circling =
      MakeBarrier(R"({"barrierFollow":"barrierFollow_True","barrierRotateSpeed":"30000,30000,9999"})");
  hero.SetupPosition({10, 0});
  Step();
  // Each keeps the distance at which it found him.
  EXPECT_EQ(before->GetPosition(), (Vec2{10, 0} + hero.GetForward() * 8));
  EXPECT_LT(Distance(locked->GetPosition(), Vec2{0, 3}), Fixed(0.0001));
  Step(44);
  EXPECT_NEAR(circling->GetPosition().x.ToDouble(), 10, 1e-6);  // a quarter turn from his left
  EXPECT_NEAR(circling->GetPosition().y.ToDouble(), -8, 1e-6);
}

TEST_F(Barriers, SurroundersShareTheirRing) {
  std::vector<Counted<BaseSurrounder>> ring;
  for (int i = 0; i < 3; ++i) {
    ring.push_back(MakeSurrounder(R"({"funnelKeyword":"ring","funnelSurroundRadius":1500,"funnelTime":50,
                                      "funnelSurroundRotateSpeed":"30000,30000,9999","funnelHpTimes":2})"));
  }
  Step();
  for (int i = 0; i < 3; ++i) {
    const Vec2 place = kRight2.Turned(i * 120 + 2) * Fixed(1.5);
    EXPECT_LT(Distance(ring[i]->GetPosition(), place), Fixed(0.0001)) << i;
  }
  DamageTypeData hit;
  EXPECT_TRUE(ring[0]->RevDmg(hit, {}));
  EXPECT_TRUE(ring[0]->RevDmg(hit, {}));
  EXPECT_TRUE(ring[0]->IsDead());
  Step(49);
  EXPECT_FALSE(ring[1]->IsDead());
  Step();
  EXPECT_TRUE(ring[1]->IsDead());
}

TEST_F(Barriers, SurrounderLeavesWithTheWeapon) {
  const auto bound = MakeSurrounder(R"({"funnelDestroySwitchWeapon":1})"), free = MakeSurrounder("{}");
  Monster& monster = AddMonster({9, 9});
  battle.bus.Send(UpdateWeaponMsg{&monster, nullptr, nullptr});
  EXPECT_FALSE(bound->IsDead());
  battle.bus.Send(UpdateWeaponMsg{&hero, nullptr, nullptr});
  EXPECT_TRUE(bound->IsDead());
  EXPECT_FALSE(free->IsDead());
}
}  // namespace

// A hero who fires 1,000 bullets a second, which live four seconds and pass through all they meet, at a crowd that
// can't die, while 30 buffs listen to each hit. Time and allocations are those of one logic frame, which has 67 ms.
//
//   BulletStorm/flight   nobody stands in the way
//   BulletStorm/hits     all of it

#include <benchmark/benchmark.h>

#include "allocations.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/flow/collision/collision_manager.h"
#include "bullet_world.h"

namespace {
// The life of a bullet in logic frames: 60 of 67 ms are about four seconds. kBullets is how many
// should be in the air at once.
constexpr int kFramesOfLife = 60, kBullets = 4000;

// A million penetrations are far more than a crowd of 300 can use up, so hits don't thin out the
// bullets.
constexpr std::string_view kBullet = R"({
  "bulletSpeed": 9000, "bulletNeedRayCast": 0,
  "bulletPenetration": {"bulletPenetration_Times": 1000000},
  "bulletDestroy": {"bulletDestroy_Time": 120, "bulletDestroy_Collision": {
    "effectType": "effectSearchTarget", "effectSearchTarget_Call": {
      "effectSearchTarget_Type": "effectSearchTarget_Type_Wall",
      "effectSearchTarget_Faction": "effectSearchTarget_Faction_SourceOpponent"}}},
  "bulletEffect": {"bulletEffect_Collision": {
    "bulletEffect_Collision_Target": {"effectType": "effectSearchTarget", "effectSearchTarget_Call": {
      "effectSearchTarget_Type": "effectSearchTarget_Type_Character",
      "effectSearchTarget_Faction": "effectSearchTarget_Faction_SourceOpponent"}},
    "bulletEffect_Collision_Effect": {"effectType": "effectDamage", "effectDamage_Call": {
      "effectDamage_CalculationType": "effectDamage_CalculationType_Armor",
      "effectDamage_OccurrenceType": "effectDamage_OccurrenceType_Single"}}}}})";

constexpr std::string_view kListener = R"({
  "behaviourName": "storm", "behaviourType": "behaviourHitListener", "behaviourStackTimes": 1000,
  "behaviourStackNumber": 1000, "behaviourHitListener_Call": {
    "behaviourHitListener_TriggerInterval": 30,
    "behaviourHitListener_Effect": {"effectType": "effectRate"}}})";

struct Storm final : BulletWorld {
  explicit Storm(bool hits) {
    battle.collisions->AutoSetupSplitDatas(1, Box::Around({0, 0, 0}, {80, 80, 0}));
    battle.collisions->UpdateRoomWallBounds(1);
    // Distances run from 2 to 31 and start again, which puts ten monsters at each, while the turn
    // by 137 spreads them around the hero.
    for (int i = 0; hits && i < 300; ++i) {
      const Vec2 place = kRight2.Turned(i * 137) * (Fixed(i % 30) + 2);
      AddMonster(place).healthMgr->lockHpState = true;
    }
    for (int i = 0; hits && i < 30; ++i) hero.buffMgr->SetupBuffWithData(&hero, Read<BehaviourData>(kListener), weapon);
    // Two lifetimes pass before anything is measured. In the first the air fills up; from then on
    // old bullets go as new ones come, so the measured frames carry a steady load. This must come
    // after the crowd and the buffs are set up.
    for (int i = 0; i < 2 * kFramesOfLife; ++i) Frame();
  }

  void Frame() {
    // Whole division gives 66 bullets a frame, so about 3,960 live at once rather than the full
    // 4,000.
    for (int i = 0; i < kBullets / kFramesOfLife; ++i) {
      BaseBullet& bullet = *battle.entities->CreateBulletEntity(hero, weapon, {}, &record);
      bullet.SetupCallBack(muzzle);
      // The angle runs on from frame to frame, so the bullets sweep all around instead of
      // repeating the same 66 directions.
      bullet.SetupOriginDirection(kRight2.Turned(angle += 7));
      bullet.SetupPosition({}, true);
      bullet.Trigger();
    }
    battle.Step();
  }

  // The fixture is a test, which can't be created without a body, even though none is run here.
  void TestBody() override {}
  using BulletWorld::Bullets;
  using BulletWorld::weapon;

  const Counted<BaseMuzzle> muzzle = MakeMuzzle(R"("abilityName":"storm")");
  const BulletUnitData& record = Read<BulletUnitData>(kBullet);
  int angle = 0;
};

void BulletStorm(benchmark::State& state, bool hits) {
  Storm storm(hits);
  // Both counts start after the constructor, so its warm-up isn't charged to the measured frames.
  // Hits and allocations are then divided by the iterations; bullets is just the number in the air
  // at the end.
  const std::int64_t before = Allocations();
  const int hitsBefore = storm.weapon->hits;
  for (auto _ : state) storm.Frame();
  state.counters["bullets"] = double(storm.Bullets().size());
  state.counters["hits"] = benchmark::Counter(storm.weapon->hits - hitsBefore, benchmark::Counter::kAvgIterations);
  state.counters["allocations"] =
      benchmark::Counter(double(Allocations() - before), benchmark::Counter::kAvgIterations);
}
BENCHMARK_CAPTURE(BulletStorm, flight, false)->Unit(benchmark::kMillisecond)->Iterations(300);
BENCHMARK_CAPTURE(BulletStorm, hits, true)->Unit(benchmark::kMillisecond)->Iterations(300);
}  // namespace

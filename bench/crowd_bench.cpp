// Ten minutes of the worst that a battle is made for: a walled room in which a hero who can't die fires at a crowd that
// chases them by the shortest ways and is made up as it dies, while the crowd fires back and 30 buffs listen to each
// hit. A logic frame has 67 ms; the client needs most of them for other things.
//
//   Crowd/usual     300 monsters, 1,000 bullets a second, each a second and a half in the air
//   Crowd/stress    500 monsters, 4,000 bullets in the air
//   PairSearch      Box2D's search for pairs over the circles of the usual crowd, as a comparison

#include <benchmark/benchmark.h>
#include <box2d/box2d.h>
#include <sys/resource.h>

#include <algorithm>
#include <chrono>
#include <numeric>

#include "allocations.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/warning_mgr.h"
#include "battle/map/path/a_star_path.h"
#include "bullet_world.h"

namespace {
constexpr std::string_view kChase = R"({
  "vars": {"foe": {"object": null}}, "start": "Look", "states": {
    "Look": {"do": [["GetMoveTargetAction", {"storeResult": "$foe"}], ["WaitFrameAction", {"time": 8}]],
             "on": {"FINISHED": "Chase"}},
    "Chase": {"do": [["AIMoveState", {"targetTrans": "$foe", "endDistance": 0.5}]], "on": {"FINISHED": "Look"}}}})";

// Ends where it hits an enemy or a wall.
constexpr std::string_view kBullet = R"({
  "bulletSpeed": 9000, "bulletDestroy": {"bulletDestroy_Time": 45, "bulletDestroy_Collision_Array": [
    {"effectType": "effectSearchTarget", "effectSearchTarget_Call": {
      "effectSearchTarget_Type": "effectSearchTarget_Type_Character",
      "effectSearchTarget_Faction": "effectSearchTarget_Faction_SelfOpponent"}},
    {"effectType": "effectSearchTarget", "effectSearchTarget_Call": {
      "effectSearchTarget_Type": "effectSearchTarget_Type_Wall",
      "effectSearchTarget_Faction": "effectSearchTarget_Faction_SelfOpponent"}}]},
  "bulletEffect": {"bulletEffect_Collision": {
    "bulletEffect_Collision_Target": {"effectType": "effectSearchTarget", "effectSearchTarget_Call": {
      "effectSearchTarget_Type": "effectSearchTarget_Type_Character",
      "effectSearchTarget_Faction": "effectSearchTarget_Faction_SelfOpponent"}},
    "bulletEffect_Collision_Effect": {"effectType": "effectDamage", "effectDamage_Call": {
      "effectDamage_CalculationType": "effectDamage_CalculationType_Armor",
      "effectDamage_OccurrenceType": "effectDamage_OccurrenceType_Single"}}}}})";

constexpr std::string_view kListener = R"({
  "behaviourName": "crowd", "behaviourType": "behaviourHitListener", "behaviourStackTimes": 1000,
  "behaviourStackNumber": 1000, "behaviourHitListener_Call": {
    "behaviourHitListener_TriggerInterval": 30, "behaviourHitListener_Effect": {"effectType": "effectRate"}}})";

struct Crowd final : BulletWorld {
  Crowd(int monsters, int bulletsPerFrame) : monsterCount(monsters), bulletsPerFrame(bulletsPerFrame) {
    assets.graphs["Chase"] = kChase;
    assets.bodies["Monster"].graph = "Chase";
    const Box room = Box::Around({}, {40, 40, 0});
    const std::vector<Box> walls{Box::Around({-8, 0, 0}, {1, 12, 0}), Box::Around({8, 4, 0}, {1, 12, 0}),
                                 Box::Around({0, 10, 0}, {10, 1, 0}), Box::Around({0, -19, 0}, {40, 1, 0}),
                                 Box::Around({0, 19, 0}, {40, 1, 0}), Box::Around({-19, 0, 0}, {1, 40, 0}),
                                 Box::Around({19, 0, 0}, {1, 40, 0})};
    EnterField(walls);
    battle.aStarPath->ScanAStarMap(1, room, walls);
    battle.aStarPath->InitWithSaveDatas(1);
    hero.healthMgr->lockHpState = true;
    for (int i = 0; i < 30; ++i) hero.buffMgr->SetupBuffWithData(&hero, Read<BehaviourData>(kListener), weapon);
  }

  void Frame() {
    List<IEntity*> crowd;
    battle.entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, crowd, false);
    for (int i = int(crowd.size()); i < monsterCount; ++i) {
      const Vec2 place = kRight2.Turned(battle.random.Range(0, 360)) * Fixed(battle.random.Range(12, 18));
      Monster& monster = AddMonster(place);
      monster.warningMgr->ChangeWarningRange(40);
      monster.SetupFsmState(true);
      crowd.push_back(&monster);
    }
    for (int i = 0; i < bulletsPerFrame; ++i) {
      const bool isHostile = i % 5 == 0;
      IEntity& shooter = isHostile ? *crowd[battle.random.Range(0, int(crowd.size()))] : hero;
      BaseBullet& bullet = *battle.entities->CreateBulletEntity(shooter, weapon, {}, &bulletRecord);
      bullet.SetupCallBack(muzzle);
      bullet.SetupOriginDirection(isHostile ? (hero.GetPosition() - shooter.GetPosition()).Normalized()
                                            : kRight2.Turned(angle += 7));
      bullet.SetupPosition(shooter.GetPosition(), true);
      bullet.Trigger();
    }
    battle.Step();
  }

  void TestBody() override {}
  using BulletWorld::battle;

  const int monsterCount, bulletsPerFrame;
  const Counted<BaseMuzzle> muzzle = MakeMuzzle(R"("abilityName":"crowd")");
  const BulletUnitData& bulletRecord = Read<BulletUnitData>(kBullet);
  int angle = 0;
};

void FightCrowd(benchmark::State& state, int monsters, int bulletsPerFrame) {
  Crowd crowd(monsters, bulletsPerFrame);
  for (int i = 0; i < 60; ++i) crowd.Frame();
  std::vector<double> frames;  // milliseconds
  const std::int64_t before = Allocations();
  for (auto _ : state) {
    const auto start = std::chrono::steady_clock::now();
    crowd.Frame();
    frames.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
  }
  state.counters["allocations"] = double(Allocations() - before) / double(frames.size());
  std::sort(frames.begin(), frames.end());
  state.counters["p99"] = frames[frames.size() * 99 / 100];
  state.counters["worst"] = frames.back();
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  state.counters["peakMB"] = double(usage.ru_maxrss) / 1024;
  state.counters["entities"] = double(crowd.battle.entities->LiveEntities().size());
  state.SetLabel("state hash " + std::to_string(crowd.battle.StateHash()));
}
BENCHMARK_CAPTURE(FightCrowd, usual, 300, 67)->Name("Crowd/usual")->Unit(benchmark::kMillisecond)->Iterations(9000);
BENCHMARK_CAPTURE(FightCrowd, stress, 500, 178)->Name("Crowd/stress")->Unit(benchmark::kMillisecond)->Iterations(900);

// The broad phase finds pairs of boxes that touch; circles, camps and order would come on top.
struct Pairs {
  void AddPair(void*, void*) { ++count; }
  std::int64_t count = 0;
};

void PairSearch(benchmark::State& state) {
  Crowd crowd(300, 67);
  b2BroadPhase search;
  std::vector<std::int32_t> proxies;
  std::vector<b2AABB> boxes;
  Pairs pairs;
  for (int i = 0; i < 60; ++i) crowd.Frame();
  for (auto _ : state) {
    state.PauseTiming();
    crowd.Frame();
    boxes.clear();
    for (const auto& entity : crowd.battle.entities->LiveEntities()) {
      const b2Vec2 place(entity->GetPosition().x.ToFloat(), entity->GetPosition().y.ToFloat());
      const b2Vec2 half(entity->GetSize().ToFloat(), entity->GetSize().ToFloat());
      boxes.push_back({place - half, place + half});
    }
    state.ResumeTiming();
    for (const std::int32_t proxy : proxies) search.DestroyProxy(proxy);
    proxies.clear();
    for (const b2AABB& box : boxes) proxies.push_back(search.CreateProxy(box, nullptr));
    search.UpdatePairs(&pairs);
  }
  state.counters["pairs"] = benchmark::Counter(double(pairs.count), benchmark::Counter::kAvgIterations);
}
BENCHMARK(PairSearch)->Unit(benchmark::kMillisecond)->Iterations(300);
}  // namespace

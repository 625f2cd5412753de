#pragma once
#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "base/random.h"
#include "base/routine.h"
#include "battle/assets.h"
#include "battle/bus.h"
#include "battle/events.h"
#include "battle/frames.h"
#include "battle/inputs.h"
#include "battle/memory.h"
#include "battle/setup.h"
#include "battle/state_count.h"
#include "config/enums/battleactionlimittype.h"

class AStarPath;
class BaseBattleLogic;
class BattleGraphs;
class CollisionManager;
class EntityManager;
class Map;
class UnitDataObjMgr;
struct BattleArgHelper;

// A battle, from its first frame to its end, without engine, clock or screen. It advances by one call, 15 frames a
// second:
//
//   Battle battle(setup, assets);
//   battle.Step(inputs);
//   for (const BattleEvent& event : battle.Events()) view.Show(event);
//
// The same setup and inputs give the same battle on every machine: it runs on one thread, draws every random number
// from its own source, and reads no clock, no float that differs between compilers and no unordered container. Two
// battles can run side by side. Between steps, views read it as a constant; only inputs act on it.
class Battle {
 public:
  // Builds map and heroes; throws std::runtime_error where there can be no battle.
  Battle(const BattleSetup& setup, const BattleAssets& assets);
  ~Battle();
  Battle(const Battle&) = delete;

  void Step(std::span<const BattleInput> inputs = {});
  const BattleEvents& Events() const { return events_; }  // of the last step; at first, of the start
  bool IsOver() const;
  bool Stands() const;              // somebody holds it
  std::uint64_t StateHash() const;  // two runs in step agree on it after every frame

  // ----- For the parts of the simulation -----

  int frameCount() const { return frame_; }

  // Ids count up from 0 and are never given again.
  int NextEntityId() { return entitySeed_++; }
  int NextBuffId() { return buffSeed_++; }
  int NextEffectId() { return effectSeed_++; }
  int NextSkillId() { return skillSeed_++; }
  int NextEffectResId() { return effectResSeed_++; }  // of an effect that is shown

  template <class Object, class... Args>
  Counted<Object> Make(Args&&... args) {
    return objects_.Add(new Object(*this, std::forward<Args>(args)...));
  }
  template <class Object>
  Counted<Object> Keep(Object* made) {  // by a factory
    return objects_.Add(made);
  }
  void Bury(std::unique_ptr<Transient> ended) { buried_.push_back(std::move(ended)); }

  void Show(BattleEvent event) { events_.push_back(std::move(event)); }
  // A text that an event shows and nobody else keeps: it stays as long as the event.
  std::string_view KeepText(std::string text) { return texts_.emplace_back(std::move(text)); }

  Owned<BattleGraphs> graphs;  // before the objects, which follow them to the end

 private:
  BattleObjects objects_;  // before all others, so that it ends after them: they may still hold objects

 public:
  BattleData data;  // the description, as the battle changed it
  const BattleSetup setup;
  const BattleAssets& assets;
  BattleWinResultData result;

  Random random;
  BattleBus bus;
  BattleRoutines routines;  // waits in logic frames
  Owned<UnitDataObjMgr> unitData;
  const std::unique_ptr<const BattleArgHelper> argHelper;
  Owned<CollisionManager> collisions;
  Owned<EntityManager> entities;
  Owned<AStarPath> aStarPath;
  Owned<Map> map;
  Owned<BaseBattleLogic> battleLogic;

  // What is counted for rules and results.
  struct Counters {
    int battleWaveCount = 0;  // waves of the current room
    int killCount = 0;
    List<int> killCountMonsterIds;
    int specialScore = 0;
    int singleLineErrorCount = 0;
    int curHitCount = 0, battleHitCount = 0;  // in the current room, in those before
    std::optional<int> roomStartFrame = 0;  // empty where time doesn't count: behind a cleared room, and in side rooms
    int battleTotalFrames = 0;              // of the rooms before
    int spawnStartFrame = 0;                // in which the monsters of the current room began to come
    bool inShowBossTime = false;
  };
  Counters counters;
  int RoomFrames() const { return counters.roomStartFrame ? frame_ - *counters.roomStartFrame : 0; }

  // Actions that are forbidden to the players, each as long as someone holds it. By BattleActionLimitType.
  std::array<StateCount, 5> battleLimitTypes;
  bool IsLimited(BattleActionLimitType action) const { return bool(battleLimitTypes[Number(action)]); }

 private:
  void Apply(const BattleInput& input);

  std::vector<std::unique_ptr<Transient>> buried_;
  BattleEvents events_;
  std::deque<std::string> texts_;
  int frame_ = 0;
  Fixed time_;
  bool isPausedByPlayer_ = false;  // however many menus say so
  int entitySeed_ = 0, buffSeed_ = 0, effectSeed_ = 0, skillSeed_ = 0, effectResSeed_ = 0;
};

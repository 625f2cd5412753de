#pragma once
#include <optional>

#include "base/vector.h"
#include "battle/memory.h"
#include "battle/mode/survive/s_monster_move_mgr.h"

class Hero;
class SRogueActionMgr;
struct SurviveroguesubData;
struct TimelinegroupData;

// Brings a survive run its monsters, its boxes, and now and then a wall that closes in on the hero, by a timeline: rows
// of which each holds from a second of the run on. Monsters come on rings around the hero.
class SRogueSpawnLogic {
 public:
  SRogueSpawnLogic(Battle& battle, SRogueActionMgr& actions, const SurviveroguesubData& stage);

  void Start();
  void Update(Hero& hero);  // one logic frame

  int MonsterCount() const { return movers_.Count(); }                     // of those that hunt the hero
  const Box* blockArea() const { return block_ ? &blockArea_ : nullptr; }  // outside of which he loses health

  // All that the timeline may bring, each once.
  List<int> GetPreloadMonsters() const;

 private:
  enum SRogueSpawnType { ST_USEDTIME, ST_DELTA_TIME, ST_REMAINCOUNT };
  struct SRogueSpawnData {
    SRogueSpawnType spawnType;
    int spawnTime;  // frame of the run, interval in frames, or number of monsters below which more come
    int monsterId, count, radius;
    bool hasCome = false;  // came already
  };
  struct SRogueBoxRatioData {
    int ratioTime;  // frame of the row
    int rate;       // per mille
    int groupId, sortId;
    bool hasCome = false;
  };
  struct SRogueBlockData {
    int startTime;  // frame
    int maxRadius, minRadius, totalTime, liveTime;
  };

  void SetupSpawnDatas();
  void AddSpawnDatas(std::string_view cell, SRogueSpawnType type, int frames);
  void CheckSpawnMonsters(Hero& hero, int runTime, int rowTime);
  void CreateMonster(Hero& hero, const SRogueSpawnData& data);
  void TriggerRewardBox(const Hero& hero, int rowTime);
  void TriggerCircleData(const Hero& hero, int rowTime);
  void UpdateBlockArea(Hero& hero);

  Battle& battle_;
  SRogueActionMgr& actions_;
  const SurviveroguesubData& stage_;
  List<const TimelinegroupData*> timeLine_;
  int startTime_ = 0, rowStartTime_ = 0;
  const TimelinegroupData* row_ = nullptr;
  List<SRogueSpawnData> spawns_;
  List<SRogueBoxRatioData> boxes_;
  SMonsterMoveMgr movers_;
  std::optional<SRogueBlockData> block_;
  Box blockArea_;
  int outsideTime_ = 0;  // frames outside since the last damage
};

#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <utility>

#include "base/owner.h"
#include "base/routine.h"
#include "battle/entity/monster.h"
#include "battle/memory.h"
#include "config/cells.h"
#include "config/enums/spawnmonstertype.h"

class Battle;
class Room;

// Brings waves of monsters into a room, each by a row of the wave table: all at once, or one after another. The draws
// of a wave come in a fixed order: its size, then monster and point of each.
class SpawnMonsterLogic : public Owner {
 public:
  // `spawnEnd` is called when the last has come; at once where there is no such row.
  void StartSpawn(Battle& battle, Room* room, int row, std::function<void()> spawnEnd);
  void Stop();                               // nobody comes any more
  bool hasBoss() const { return hasBoss_; }  // of this wave; in a team it needs no entrance and is none

 private:
  struct SpawnInfoData {
    std::string_view spawnIndex;  // name of the point
    int monsterId = 0;
  };

  bool SetupDatas(int row);
  void Finish();
  SpawnInfoData Choose(int number) const;
  const Vec2* PlaceOf(const SpawnInfoData& planned) const;

  Routine SpawnMonsterCoroutine();
  Routine SpawnMonsterWithTime();
  Routine SpawnMonsters(int number);

  void Announce(const SpawnInfoData& planned, bool showsOrdinary) const;
  Monster* CreateMonster(const SpawnInfoData& planned);
  MonsterLevel GetMonsterLevelData(int type) const;

  Battle* battle_ = nullptr;
  Room* room_ = nullptr;
  std::function<void()> spawnEnd_;
  bool hasBoss_ = false;
  SpawnMonsterType type_{};
  int count_ = 0, arrived_ = 0;
  int interval_ = 0;  // frames between two monsters; 0: all at once
  CellList<std::string_view, ','> points_;
  IntList monsters_;
  CellList<std::string_view> patrols_;  // the next wave keeps them where it has none
  int nextPatrol_ = 0;
  std::pair<std::string, std::string> ability_;  // by kind of monster, and more attributes for all
  List<RoutineHandle> routines_;
};

#include "servers/game/counters.h"

#include <algorithm>
#include <map>
#include <string>
#include <utility>

#include "base/text.h"
#include "config/cells.h"
#include "config/tables/guardiangrade.h"
#include "config/tables/map.h"
#include "config/tables/monsterspawn.h"
#include "config/tables/monsterspawnwave.h"
#include "config/tables/room.h"
#include "config/tables/roomgroup.h"
#include "config/tables/taskcondition.h"
#include "servers/game/behaviours.h"

namespace {
using Counts = std::map<std::string, std::uint64_t>;  // by condition, and by "condition,kind"

struct TaskCounters {
  Counts counts;
  std::map<std::string, Counts> before;  // as they were when each period began
};
JSON_FIELDS(TaskCounters, counts, before)

std::string KeyOf(int condition, int kind) {
  return std::to_string(condition) + (kind ? ',' + std::to_string(kind) : "");
}

std::uint64_t At(const Counts& counts, const std::string& key) {
  const auto count = counts.find(key);
  return count == counts.end() ? 0 : count->second;
}

// What the guardian's grade asks for before it rises.
void RenewGradeTasks(Caller& caller) {
  const auto grade = GetConfigDic<GuardiangradeData>().Find(static_cast<int>(caller.player.guardiangrade()));
  caller.player.clear_guardianleveltasklist();
  if (!grade) return;
  for (const std::string_view cell : Split(grade->task, '&')) {
    Messages::GuardianLevelTask& task = *caller.player.add_guardianleveltasklist();
    task.set_taskid(static_cast<std::uint32_t>(ReadTaskArg(cell).condition));
    task.set_curcount(Progress(caller, cell));
  }
}

// A cell names rooms and their groups by the doors between them: "1,1,OR&2,2,IL|2,2,OR&3,4,IL".
std::map<int, int> RoomsOf(const MapData& map) {
  std::map<int, int> groups;  // by room
  for (const std::string_view way : Split(map.exitInInfo, '|')) {
    for (const std::string_view door : Split(way, '&')) {
      const auto [room, group] = CellFields<int, 2>(door);
      groups[room] = group;
    }
  }
  return groups;
}

int MonstersIn(int roomGroup) {
  const auto rooms = GetConfigDic<RoomgroupData>().Find(roomGroup);
  const auto room = GetConfigDic<RoomData>().Find(rooms ? IntList(rooms->roomRandom)[0] : 0);
  const auto spawn = GetConfigDic<MonsterspawnData>().Find(room ? room->monsterSpawn : 0);
  int monsters = 0;
  for (const std::string_view waves : CellList<std::string_view>(spawn ? spawn->monsterSpawnType : "")) {
    const auto wave = GetConfigDic<MonsterspawnwaveData>().Find(IntList(waves)[0]);
    if (wave) monsters += IntList(CellFields<std::string_view, 2, '|'>(wave->waveInfo)[1])[0];
  }
  return monsters;
}
}  // namespace

void Count(Caller& caller, TaskCondition condition, std::uint32_t amount, int kind) {
  Counts& counts = caller.own.Of<TaskCounters>().counts;
  counts[KeyOf(static_cast<int>(condition), 0)] += amount;
  if (kind) counts[KeyOf(static_cast<int>(condition), kind)] += amount;
}

// Clients don't tell whom the hero struck down, but nobody leaves a room before all of its waves are gone: at least so
// many were there.
void CountVictoryOn(Caller& caller, int map) {
  const auto row = GetConfigDic<MapData>().Find(map);
  int monsters = 0;
  for (const auto& [room, group] : row ? RoomsOf(*row) : std::map<int, int>()) monsters += MonstersIn(group);
  if (monsters > 0) Count(caller, TaskCondition::Kills, std::uint32_t(monsters));
  Count(caller, TaskCondition::Victories);
}

void BeginPeriod(Caller& caller, std::string_view period) {
  auto& counters = caller.own.Of<TaskCounters>();
  counters.before[std::string(period)] = counters.counts;
}

std::uint32_t Progress(Caller& caller, std::string_view taskArg, std::string_view since) {
  const TaskArg task = ReadTaskArg(taskArg);
  const auto parameter = [&](int i) { return Int(task.parameters[i]); };
  const Player& player = caller.player;
  switch (TaskCondition(task.condition)) {
    case TaskCondition::GuardianLevel:
      return player.guardianlevel();
    case TaskCondition::Expedition: {
      const std::pair<int, int> best(player.roguerecord().grade(), player.roguerecord().stage());
      return best >= std::pair(parameter(0), parameter(1)) ? 1 : 0;
    }
    default:
      break;
  }
  const std::string key = KeyOf(task.condition, task.parameters.size() > 1 ? parameter(0) : 0);
  const auto& counters = caller.own.Of<TaskCounters>();
  const auto before = counters.before.find(std::string(since));
  const std::uint64_t count = At(counters.counts, key);
  const std::uint64_t old = before == counters.before.end() ? 0 : At(before->second, key);
  return static_cast<std::uint32_t>(std::min<std::uint64_t>(count - old, UINT32_MAX));
}

bool IsDone(Caller& caller, std::string_view taskArg, std::string_view since) {
  const TaskArg task = ReadTaskArg(taskArg);
  const auto row = GetConfigDic<TaskconditionData>().Find(task.condition);
  const bool isMetOrNot = row && row->clientShow == 1;
  const int needed = isMetOrNot ? 1 : Int(task.parameters.AtOrLast(task.parameters.size()));
  return static_cast<int>(Progress(caller, taskArg, since)) >= needed;
}

static const Feature counters([](Behaviours& on) {
  on.NewDay([](Caller& caller) { BeginPeriod(caller, kToday); });
  on.NewWeek([](Caller& caller) { BeginPeriod(caller, kThisWeek); });
  on.Always(RenewGradeTasks);
});

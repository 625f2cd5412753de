#include <algorithm>

#include "base/log.h"
#include "battle/battle.h"
#include "battle/entity/avatar.h"
#include "battle/graph/actions.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/map.h"
#include "config/cells.h"
#include "config/tables/monster.h"
#include "config/tables/monsterspawn.h"
#include "config/tables/room.h"

namespace {
// Whether players have been in the room, it is the first, or the boss's; one of its patrol points; whether they are
// there.
enum class RoomTypeEnum { ENTER_ROOM = 1, BORN_ROOM, BOSS_ROOM, PATROL_POINT, CURRENT_ROOM };

struct GetRoomDataAction {
  RoomTypeEnum roomType{};        // what is asked
  Var<std::string> patrolIDName;  // of the patrol point that is wanted
  Var<bool> storeResult;
  Var<GraphObject> storeTrans;
  GRAPH_FIELDS(roomType, patrolIDName, storeResult, storeTrans)

  void Enter(GraphRun run) {
    if (const Room* room = run.Host<BattleGraphHost>().room) SetupResult(run, *room);
    run.Finish();
  }

 private:
  void SetupResult(GraphRun run, const Room& room) {
    switch (roomType) {
      case RoomTypeEnum::ENTER_ROOM:
        run[storeResult] = room.hasEnter;
        break;
      case RoomTypeEnum::BORN_ROOM:
        run[storeResult] = room.bornRoom;
        break;
      case RoomTypeEnum::BOSS_ROOM:
        run[storeResult] = room.bossRoom;
        break;
      case RoomTypeEnum::CURRENT_ROOM:
        run[storeResult] = run.Host<BattleGraphHost>().battle.map->curRoomId == room.roomId;
        break;
      case RoomTypeEnum::PATROL_POINT:
        if (const Vec2* point = room.FindPatrolPoint(run[patrolIDName])) {
          run[storeTrans] = {.kind = int(BattleObjectKind::kPoint), .id = 0, .point = *point};
        }
        break;
    }
  }
};

// A column of a spawn row, as text.
struct SpawnColumn {
  std::string_view name;
  std::int32_t MonsterspawnData::*number;
  std::string_view MonsterspawnData::*text;
};
constexpr SpawnColumn kSpawnColumns[] = {
    {"id", &MonsterspawnData::id, nullptr},
    {"waveNum", &MonsterspawnData::waveNum, nullptr},
    {"currentWaveEndType", nullptr, &MonsterspawnData::currentWaveEndType},
    {"isEndRoom", &MonsterspawnData::isEndRoom, nullptr},
    {"isBoss", &MonsterspawnData::isBoss, nullptr},
    {"noDeadCamera", &MonsterspawnData::noDeadCamera, nullptr},
    {"endRoomType", nullptr, &MonsterspawnData::endRoomType},
    {"victoryRoomEvent", nullptr, &MonsterspawnData::victoryRoomEvent},
    {"failTarget", nullptr, &MonsterspawnData::failTarget},
    {"failRoomEvent", nullptr, &MonsterspawnData::failRoomEvent},
    {"bossShowPathID", nullptr, &MonsterspawnData::bossShowPathID},
    {"monsterSpawnType", nullptr, &MonsterspawnData::monsterSpawnType},
};

// A value of the room's spawn row, or of another.
struct GetRoomConfigDataAction {
  Var<std::string> attrName;  // the column
  Var<int> roomSpawnId;
  Var<std::string> storeResult;
  GRAPH_FIELDS(attrName, roomSpawnId, storeResult)

  void Enter(GraphRun run) {
    run[storeResult] = Find(run);
    run.Finish();
  }

 private:
  std::string Find(GraphRun run) {
    const BattleGraphHost& host = run.Host<BattleGraphHost>();
    const std::string& name = run[attrName];
    if (name.empty() || !host.room) return {};
    const BattleType type = host.battle.data.battleType;
    const bool isRun = type == BattleType::BT_ROGUE_PVE || type == BattleType::BT_THEME_RACE;
    if (isRun && name == "isEndRoom") return host.room->bossRoom ? "1" : "0";

    const auto room = host.room->roomTplData();
    const int id = run[roomSpawnId] > 0 ? run[roomSpawnId] : room ? room->monsterSpawn : 0;
    if (id <= 0) return {};
    const auto row = GetConfigDic<MonsterspawnData>().Find(id);
    if (!row) return run[storeResult];
    const auto column = std::find_if(std::begin(kSpawnColumns), std::end(kSpawnColumns),
                                     [&](const SpawnColumn& known) { return known.name == name; });
    if (column == std::end(kSpawnColumns)) {
      Log::Error("Spawn rows have no column {0}.", name);
      return {};
    }
    return column->number ? std::to_string((*row).*column->number) : std::string((*row).*column->text);
  }
};

// For the graph of a monster: the stages of its behaviour, with the time, health and skills of each.
struct GetStageDataAction {
  Var<std::vector<float>> stageTimeArr, stageHpRateArr;
  std::vector<Var<std::vector<int>>> stageSpellArr;  // as many as the monster has stages
  Var<int> allStageCount;
  GRAPH_FIELDS(stageTimeArr, stageHpRateArr, stageSpellArr, allStageCount)

  void Enter(GraphRun run) {
    const Avatar* monster = run.Host<BattleGraphHost>().avatar;
    const auto row = monster ? GetConfigDic<MonsterData>().Find(monster->avatarData.tplId) : nullptr;
    if (row && !row->stageTriggerType.empty()) SetupDatas(run, *row);
    run.Finish();
  }

 private:
  // "0,10|1,0.5&1,0.2": what ends each stage, 0 after so many seconds, 1 below that share of its health.
  void SetupDatas(GraphRun run, const MonsterData& row) {
    constexpr int kTime = 0, kHealth = 1;
    std::vector<float>&times = run[stageTimeArr], &healths = run[stageHpRateArr];
    times.clear();
    healths.clear();
    for (const std::string_view stage : Split(row.stageTriggerType, '&')) {
      float time = 0, health = 0;
      for (std::string_view trigger : Split(stage, '|')) {
        const int kind = Int(NextPart(trigger, ','));
        if (kind == kTime) time = float(Number(trigger));
        if (kind == kHealth) health = float(Number(trigger));
      }
      times.push_back(time);
      healths.push_back(health);
    }
    run[allStageCount] = int(times.size());

    std::string_view groups = row.stageSkillJsonGroup;
    for (std::size_t i = 0; i < std::min(times.size(), stageSpellArr.size()); ++i) {
      const IntList spells(NextPart(groups, '|'));
      run[stageSpellArr[i]].assign(spells.begin(), spells.end());
    }
  }
};

// Adds a hero's player to the list of those who came, once.
struct SetupEnterAvatarAction {
  Var<GraphObject> storeCollider;  // the hero
  Var<std::vector<std::string>> playerUids;
  GRAPH_FIELDS(storeCollider, playerUids)

  void Enter(GraphRun run) {
    std::vector<std::string>& uids = run[playerUids];
    std::erase(uids, "");
    if (const Avatar* hero = AvatarOf(run.Host<BattleGraphHost>().battle, run[storeCollider])) {
      const std::string uid = std::to_string(hero->avatarData.uid);
      if (std::find(uids.begin(), uids.end(), uid) == uids.end()) uids.push_back(uid);
    }
    run.Finish();
  }
};
}  // namespace

std::span<const GraphActionType> RoomQueryActions() {
  return GraphActions<GetRoomDataAction, GetRoomConfigDataAction, GetStageDataAction, SetupEnterAvatarAction>();
}

#include <algorithm>

#include "base/integer.h"
#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/entity/monster.h"
#include "battle/flow/battle_logic.h"
#include "battle/flow/rules/battle_room_end_logic.h"
#include "battle/graph/actions.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/map.h"
#include "battle/map/roomflow/spawn_monster_logic.h"
#include "config/cells.h"
#include "config/tables/monster.h"
#include "config/tables/monsterspawnwave.h"

namespace {
constexpr int kCameraTime = 15;  // frames that the camera needs across a room

Battle& BattleOf(GraphRun run) { return run.Host<BattleGraphHost>().battle; }

// What conditions have in common. With continueCheck they test every frame until they hold, and send their event then.
// Without it they test once, when their state is entered, and send it whatever the answer.
template <class Condition>
struct RoomCondition {
  Var<bool> storeResult, continueCheck;
  Var<MsgId> sendEvent;

  void Enter(GraphRun run) {
    if constexpr (requires { &Condition::Begin; }) Self().Begin(run);
    if (!run[continueCheck]) Answer(run, Self().Holds(run), true);
  }
  void Update(GraphRun run) {
    const bool holds = Self().Holds(run);
    Answer(run, holds, holds);
  }

 private:
  Condition& Self() { return static_cast<Condition&>(*this); }
  void Answer(GraphRun run, bool holds, bool isOver) {
    run[storeResult] = holds;
    if (!isOver) return;
    run.Send(run[sendEvent]);
    run.Finish();
  }
};

// ----- Players -----

// Sends its event once all living heroes stand in the area of the door, or in the room whose graph it is.
struct IsAllPlayerReadyAction {
  Var<bool> exitRemove;  // who was there once counts, even if he left again
  Var<MsgId> sendEvent;
  GRAPH_FIELDS(exitRemove, sendEvent)

  void Enter(GraphRun) {
    arrived_.clear();
    isSent_ = false;
  }

  void Update(GraphRun run) {
    if (isSent_) return;
    const BattleGraphHost& host = run.Host<BattleGraphHost>();
    if (!run[exitRemove]) arrived_.clear();
    bool isAnyAlive = false, areAllThere = true;
    for (const int id : host.battle.entities->HeroEntityIds()) {
      const IEntity* hero = host.battle.entities->GetEntityByID(id);
      if (!hero || hero->IsDead()) continue;
      isAnyAlive = true;
      const bool wasThere = std::find(arrived_.begin(), arrived_.end(), id) != arrived_.end();
      if (!wasThere && IsInArea(host, hero->GetPosition())) {
        arrived_.push_back(id);
      } else if (!wasThere) {
        areAllThere = false;
      }
    }
    if (!isAnyAlive || !areAllThere) return;
    isSent_ = true;
    run.Send(run[sendEvent]);
  }

 private:
  static bool IsInArea(const BattleGraphHost& host, Vec2 position) {
    if (!host.room) return false;
    if (!host.door) return host.room->IsWellInside(position);
    const std::vector<Box>& area = host.door->asset->area;
    return std::any_of(area.begin(), area.end(),
                       [&](const Box& box) { return host.room->Placed(box).Contains(position); });
  }

  List<int> arrived_;  // ids of heroes
  bool isSent_ = false;
};

// Whether the texts name all players, by their user ids.
struct IsTriggerMonsterAction {
  Var<std::vector<std::string>> playerUids;
  Var<bool> storeValue;
  GRAPH_FIELDS(playerUids, storeValue)

  void Enter(GraphRun run) {
    const auto& players = BattleOf(run).data.curPlayers;
    std::size_t count = 0;
    for (const std::string& uid : run[playerUids]) {
      count += std::any_of(players.begin(), players.end(), [&](const BattlePlayerData& player) {
        return std::to_string(player.avatarData.uid) == uid;
      });
    }
    run[storeValue] = count == players.size();
    run.Finish();
  }
};

// ----- Monsters -----

// For the graph of a monster: whether it may act.
struct IsAvatarStartAction {
  Var<bool> storeResult, everyFrame;
  Var<MsgId> sendEvent;
  GRAPH_FIELDS(storeResult, everyFrame, sendEvent)

  void Enter(GraphRun run) {
    if (const Avatar* avatar = run.Host<BattleGraphHost>().avatar) run[storeResult] = avatar->canAction;
    if (!run[everyFrame]) run.Finish();
  }
  void Update(GraphRun run) {
    const Avatar* avatar = run.Host<BattleGraphHost>().avatar;
    if (!avatar || !avatar->canAction) return;
    run[storeResult] = true;
    run.Send(run[sendEvent]);
  }
};

struct IsRoomMonsterClearAction : RoomCondition<IsRoomMonsterClearAction> {
  Var<int> checkCount;  // so many may be left
  GRAPH_FIELDS(checkCount, continueCheck, storeResult, sendEvent)

  bool Holds(GraphRun run) { return CountMonsters(BattleOf(run)) <= run[checkCount]; }
};

struct MixAndRoomEndAction : RoomCondition<MixAndRoomEndAction> {
  Var<int> checkCount;
  Var<float> waitTime;  // seconds since the state was entered
  Var<bool> isOrState;  // one of the two is enough
  GRAPH_FIELDS(checkCount, waitTime, isOrState, continueCheck, storeResult, sendEvent)

  void Begin(GraphRun run) { startTime_ = run.Frame(); }
  bool Holds(GraphRun run) {
    const bool isClear = CountMonsters(BattleOf(run)) <= run[checkCount];
    return run[isOrState] ? isClear || IsWaitTimeOver(run) : isClear && IsWaitTimeOver(run);
  }

 private:
  bool IsWaitTimeOver(GraphRun run) {
    if (run[waitTime] <= 0) return true;
    return run.Frame() - startTime_ > std::max(ToInt32(run[waitTime] * kFramesPerSecond), 1);
  }

  int startTime_ = 0;
};

// Whether the waves, row ids joined by ",", bring a boss that has an entrance.
struct HasSpawnBossAction {
  Var<std::string> spawnStr;
  Var<bool> storeResult;
  GRAPH_FIELDS(spawnStr, storeResult)

  void Enter(GraphRun run) {
    const IntList waves(run[spawnStr]);
    run[storeResult] = !BattleOf(run).setup.isTeam && std::any_of(waves.begin(), waves.end(), BringsBoss);
    run.Finish();
  }

 private:
  static bool BringsBoss(int wave) {
    const auto row = GetConfigDic<MonsterspawnwaveData>().Find(wave);
    if (!row) return false;
    const IntList monsters(CellFields<std::string_view, 4, '|'>(row->waveInfo)[3]);
    return std::any_of(monsters.begin(), monsters.end(), [](int id) {
      const auto monster = GetConfigDic<MonsterData>().Find(id);
      return monster && monster->isBoss != 0;
    });
  }
};

// ----- The battle -----

// Whether one of the goals is reached: "5|1001,1002&4|900", as the row of a room names them. None at all means that all
// monsters are dead.
struct IsBattleEndAction : RoomCondition<IsBattleEndAction> {
  Var<std::string> checkParams;
  GRAPH_FIELDS(checkParams, continueCheck, storeResult, sendEvent)

  bool Holds(GraphRun run) {
    const Battle& battle = BattleOf(run);
    const std::string& goals = run[checkParams];
    if (goals.empty()) return IsGoalReached(battle, BattleEndType::BET_ALLCLEAR, {});
    for (std::string_view params : Split(goals, '&')) {
      const auto type = BattleEndType(Int(NextPart(params, '|')));
      if (IsGoalReached(battle, type, params)) return true;
    }
    return false;
  }
};

struct IsNetBattleAction {
  Var<MsgId> netEvent, notNetEvent;
  GRAPH_FIELDS(netEvent, notNetEvent)

  void Enter(GraphRun run) {
    run.Send(run[BattleOf(run).setup.isTeam ? netEvent : notNetEvent]);
    run.Finish();
  }
};

// Sends its event where it is none.
struct IsRogueBattleAction {
  Var<bool> storeValue;
  Var<MsgId> sendEvent;
  GRAPH_FIELDS(storeValue, sendEvent)

  void Enter(GraphRun run) {
    const BattleType type = BattleOf(run).data.battleType;
    run[storeValue] = type == BattleType::BT_ROGUE_PVE || type == BattleType::BT_THEME_RACE;
    if (!run[storeValue]) run.Send(run[sendEvent]);
    run.Finish();
  }
};

// Whether the event of a rogue room is over. Other battles have none to wait for.
struct IsRogueEventFinishedAction {
  Var<bool> storeValue, continueCheck;
  Var<MsgId> sendEvent;
  GRAPH_FIELDS(storeValue, continueCheck, sendEvent)

  void Enter(GraphRun run) {
    if (BattleOf(run).data.battleType != BattleType::BT_ROGUE_PVE) return run.Finish();
    if (!run[continueCheck] && !Test(run)) run.Finish();
  }
  void Update(GraphRun run) {
    if (run[continueCheck]) Test(run);
  }

 private:
  bool Test(GraphRun run) {
    run[storeValue] = BattleOf(run).battleLogic->HasRogueEvent();
    if (run[storeValue]) run.Send(run[sendEvent]);
    return run[storeValue];
  }
};

// The simulation sees no camera, and may not wait for one: it gives it the time that the longest way takes.
struct IsCameraMoveEndAction {
  Var<Vec2> targetPos;
  GRAPH_FIELDS(targetPos)

  void Enter(GraphRun run) { startTime_ = run.Frame(); }
  void Update(GraphRun run) {
    if (run.Frame() - startTime_ >= kCameraTime) run.Finish();
  }

 private:
  int startTime_ = 0;
};

// Whether a door or room belongs to the room of this graph.
struct IsRoomSpawnAction {
  Var<GraphObject> checkObj;
  Var<bool> storeValue;
  GRAPH_FIELDS(checkObj, storeValue)

  void Enter(GraphRun run) {
    const Room* room = run.Host<BattleGraphHost>().room;
    const GraphObject& object = run[checkObj];
    const auto kind = BattleObjectKind(object.kind);
    const bool isPlace = kind == BattleObjectKind::kRoom || kind == BattleObjectKind::kDoor;
    if (room) run[storeValue] = isPlace && object.id == room->roomId;
    run.Finish();
  }
};
}  // namespace

std::span<const GraphActionType> RoomConditionActions() {
  return GraphActions<IsAllPlayerReadyAction, IsAvatarStartAction, IsBattleEndAction, IsCameraMoveEndAction,
                      IsNetBattleAction, IsRogueBattleAction, IsRogueEventFinishedAction, IsRoomMonsterClearAction,
                      IsRoomSpawnAction, IsTriggerMonsterAction, HasSpawnBossAction, MixAndRoomEndAction>();
}

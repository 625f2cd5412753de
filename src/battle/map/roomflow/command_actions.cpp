#include <optional>

#include "base/log.h"
#include "battle/battle.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/monster.h"
#include "battle/graph/actions.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/map.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/endroomevent.h"
#include "config/tables/room.h"

namespace {
constexpr std::string_view kAmmunitionDrop = "Common/Effect/Prefabs/BattleScenes/DropBulletEffect";

Battle& BattleOf(GraphRun run) { return run.Host<BattleGraphHost>().battle; }
Room* RoomOf(GraphRun run) { return run.Host<BattleGraphHost>().room; }

// ----- The end of a room -----

// What happens when a room is over, by rows of the end event table.
struct RoomEndEventAction {
  Var<std::string> endEventStr;  // row ids, joined by ","
  Var<std::string> storeResult;  // which doors open, or what is spawned
  Var<bool> allDoorOpen, needSpawnMonster;
  Var<MsgId> endWinEvent, endFailEvent;
  GRAPH_FIELDS(endEventStr, storeResult, allDoorOpen, needSpawnMonster, endWinEvent, endFailEvent)

  void Enter(GraphRun run) {
    if (run[endEventStr].empty()) return run.Finish();
    run[allDoorOpen] = true;
    bool isWon = false, isLost = false;
    for (const int id : IntList(run[endEventStr])) {
      const auto row = GetConfigDic<EndroomeventData>().Find(id);
      if (!row) continue;
      switch (row->eventType) {
        case 1:
          isWon = true;
          break;
        case 2:
          isLost = true;
          break;
        case 3:
          run[allDoorOpen] = false;
          run[storeResult] = row->parameter1;
          break;
        case 4:
        case 5:
          BattleOf(run).bus.Send(RoomEndEventMsg{id});
          break;
        case 6:
          run[needSpawnMonster] = true;
          run[storeResult] = row->parameter1;
          break;
        default:
          break;
      }
    }
    const bool isTold = (isWon && run[endWinEvent]) || (isLost && run[endFailEvent]);
    if (isWon) run.Send(run[endWinEvent]);
    if (isLost) run.Send(run[endFailEvent]);
    if (!isTold) run.Finish();
  }
};

// Tells the graphs of some doors of the room to open: "IL,IU|OR", entries and exits.
struct OpenSpecifyDoorAction {
  Var<std::string> doorParam;
  GRAPH_FIELDS(doorParam)

  void Enter(GraphRun run) {
    if (Room* room = RoomOf(run)) {
      const auto [entries, exits] = CellFields<std::string_view, 2, '|'>(run[doorParam]);
      for (const std::string_view id : Split(exits, ',')) Open(room->GetOutCrossInfo(id));
      for (const std::string_view id : Split(entries, ',')) Open(room->GetInCrossInfo(id));
    }
    run.Finish();
  }

 private:
  static void Open(RoomCross* door) {
    static const MsgId kDoorsChange("doorBehaviorChangeType");
    if (door && door->graph) door->graph->machine.Send(kDoorsChange, 1);
  }
};

// For the graph of a door: opens its gate or closes it.
struct MoveGateAction {
  Var<bool> open = true;
  GRAPH_FIELDS(open)

  void Enter(GraphRun run) {
    const BattleGraphHost& host = run.Host<BattleGraphHost>();
    if (host.room && host.door) host.room->OpenDoor(*host.door, run[open]);
    run.Finish();
  }
};

// Lets the cleared room's drops lie at its spawn points: "path,chance,count". A rogue room always has ammunition, and
// health for those who bought it.
struct CreateDropItemAction {
  void Enter(GraphRun run) {
    const Battle& battle = BattleOf(run);
    const Room* room = RoomOf(run);
    const auto row = room ? room->roomTplData() : nullptr;
    if (row && !row->hpRoomDrop.empty() && battle.data.battleType != BattleType::BT_THEME_RACE) {
      OnDropItems(BattleOf(run), *room, row->hpRoomDrop);
    }
    run.Finish();
  }

 private:
  static void OnDropItems(Battle& battle, const Room& room, std::string_view cell) {
    DropItems& drops = battle.map->drops;
    const auto [path, chance, count] = CellFields<std::string_view, 3>(cell);
    if (battle.data.battleType == BattleType::BT_ROGUE_PVE) {
      Vec2 place = room.position();
      if (const int health = GetRogueCtrlParam(battle.data, RogueCtrlType::RCT_RES_HP); health > 0) {
        if (const Vec2* first = room.SpawnPointAt(0)) place = *first;
        drops.Add(path, place, health * 10);
      }
      if (const Vec2* second = room.SpawnPointAt(1)) place = *second;
      drops.Add(kAmmunitionDrop, place, Int(Arg(MainRogueArg::kRoomDropValue)) * 10);
      return;
    }
    for (int i = 1; i <= Int(count); ++i) {
      const bool falls = battle.random.Range(0, 1000) <= Int(chance);
      const Vec2* point = falls ? room.FindSpawnPoint(std::to_string(i)) : nullptr;
      if (point) drops.Add(path, *point);
    }
  }
};

struct ClearAllMonsterAction {
  void Enter(GraphRun run) {
    EntityManager& entities = *BattleOf(run).entities;
    List<IEntity*> found;
    entities.GetEntitiesOfCamp(EntityType::ET_MONSTER, found);
    for (IEntity* entity : found) {
      Avatar* monster = entity->AsAvatar();
      if (monster && !monster->IsDead()) monster->ForceDead();
    }
    for (std::size_t i = 0; i < entities.TrapActors().size(); ++i) entities.TrapActors()[i]->ForceDead();
    run.Finish();
  }
};

// ----- Bosses -----

// The last that came: by id, or in the order of the registry, which a revived or turned one leaves.
Monster* FindBoss(const Battle& battle, bool byId) {
  List<IEntity*> found;
  battle.entities->GetEntitiesOfCamp(EntityType::ET_MONSTER, found, byId);
  Monster* boss = nullptr;
  for (IEntity* entity : found) {
    Avatar* avatar = entity->AsAvatar();
    Monster* monster = avatar ? avatar->AsMonster() : nullptr;
    if (monster && monster->IsEndMonsterBoss()) boss = monster;
  }
  return boss;
}

// Lets its first pose go on and starts its behaviour, which waits until it may act.
struct ShowBossStartAction {
  Var<GraphObject> bossGameObj;
  GRAPH_FIELDS(bossGameObj)

  void Enter(GraphRun run) {
    if (Monster* boss = FindBoss(BattleOf(run), true)) {
      BattleOf(run).Show(AnimationSpeed{boss->entityId, 1});
      boss->StartMonsterAction();
      run[bossGameObj] = ObjectOf(boss);
    }
    run.Finish();
  }
};

struct ActiveBossAction {
  void Enter(GraphRun run) {
    if (Monster* boss = FindBoss(BattleOf(run), false)) boss->canAction = true;
    run.Finish();
  }
};

struct BossStartInvisibleAction {
  void Enter(GraphRun run) {
    if (Monster* boss = FindBoss(BattleOf(run), true)) boss->isUntouchable = true;
    run.Finish();
  }
};

// ----- Graphs -----

// For the graph of a door: switches that of its room on or off.
struct SendSpawnMonsterAction {
  Var<bool> activeState;
  GRAPH_FIELDS(activeState)

  void Enter(GraphRun run) {
    const Battle& battle = BattleOf(run);
    const bool isGuide = battle.data.battleType == BattleType::BT_GUIDE_PVE;
    Room* room = RoomOf(run);
    if (!room && isGuide) room = battle.map->GetBornRoom();
    if (room) room->SetupFsmActive(run[activeState]);
    run.Finish();
  }
};

// The same in the rooms of a rogue run.
struct RogueActiveFsmAction : SendSpawnMonsterAction {};

// Waits for a message of the bus, even when its state has long ended, and sends an event for the first.
struct ReceiveEventState {
  Var<std::string> msgEventType;
  Var<GraphObject> eventTarget;  // whose graphs hear of it; this one where it is left out
  Var<MsgId> sendEvent;
  GRAPH_FIELDS(msgEventType, eventTarget, sendEvent)

  void Enter(GraphRun run) {
    run_ = run;
    subscription_ = BattleOf(run).bus.ListenByName(run[msgEventType], this, &ReceiveEventState::OnMsgEventRev);
    run.Finish();
  }

 private:
  void OnMsgEventRev(IEntity*) {
    subscription_.End();
    if (eventTarget.isSet) {
      run_->Host<BattleGraphHost>().SendTo((*run_)[eventTarget], (*run_)[sendEvent], 0);
    } else {
      run_->Send((*run_)[sendEvent]);
    }
  }

  std::optional<GraphRun> run_;
  Subscription subscription_;
};

enum class MsgEventType { UI_Msg, Door_Msg, Normal_Msg, Room_Msg };

// Sends a message: the simulation hears it at once, the screens with the events of the frame.
struct DispatchEventState {
  MsgEventType msgEventType = MsgEventType::Door_Msg;  // what it carries
  Var<std::string> sendMsgStr;                         // its name
  Var<int> viewId;                                     // of a screen
  Var<std::string> curStrValue;
  GRAPH_FIELDS(msgEventType, sendMsgStr, viewId, curStrValue)

  void Enter(GraphRun run) {
    Send(run);
    run.Finish();
  }

 private:
  void Send(GraphRun run) {
    const BattleGraphHost& host = run.Host<BattleGraphHost>();
    Battle& battle = host.battle;
    RoomFlowMsg message{.id = battle.bus.FindId(run[sendMsgStr])};
    if (message.id < MessageId::kFirstRoomFlow) {
      return Log::Error("No graph can send {0}.", run[sendMsgStr]);
    }
    MessageSent shown{MsgId(battle.bus.NameOf(message.id))};
    switch (msgEventType) {
      case MsgEventType::UI_Msg:
        shown.fields = {int(run[viewId])};
        break;
      case MsgEventType::Door_Msg:
        if (!host.room || !host.door) return;
        message.text = host.door->crossId();
        message.roomId = host.room->roomId;
        shown.fields = {message.roomId, message.text};
        break;
      case MsgEventType::Normal_Msg:
        message.text = run[curStrValue];
        if (!message.text.empty()) shown.fields = {battle.KeepText(run[curStrValue])};
        break;
      case MsgEventType::Room_Msg:
        if (!host.room) return;
        message.roomId = host.room->roomId;
        shown.fields = {message.roomId};
        break;
      default:
        return;
    }
    battle.bus.Send(message);
    battle.Show(shown);
  }
};

// ----- Seen and heard -----

struct ChangeCameraStateAction {
  CameraState curCameraState{};
  Var<Vec2> storeResult;  // where it looks
  GRAPH_FIELDS(curCameraState, storeResult)

  void Enter(GraphRun run) {
    Battle& battle = BattleOf(run);
    const Room* room = RoomOf(run);
    const Vec2* point = room ? room->FindSpawnPoint("1") : nullptr;
    if (curCameraState != CameraState::BOSS_CREATE) {
      battle.Show(CameraChanged{curCameraState, {}});
      run[storeResult] = HeroPosition(battle);
    } else if (point) {
      battle.Show(CameraChanged{curCameraState, *point});
      run[storeResult] = *point;
    }
    run.Finish();
  }

 private:
  static Vec2 HeroPosition(const Battle& battle) {
    for (const int id : battle.entities->HeroEntityIds()) {
      if (const IEntity* hero = battle.entities->GetEntityByID(id)) return hero->GetPosition();
    }
    return {};
  }
};

struct PlayAudioAction {
  Var<std::string> audioPath;
  GRAPH_FIELDS(audioPath)

  void Enter(GraphRun run) {
    Battle& battle = BattleOf(run);
    const std::string& path = run[audioPath];
    if (!path.empty())
      battle.Show(SoundPlayed{.path = battle.KeepText(path), .entityId = -1, .loops = false, .isShared = true});
    run.Finish();
  }
};

struct StageChangeState {};  // marks a state that only an event ends
}  // namespace

std::span<const GraphActionType> RoomCommandActions() {
  return GraphActions<RoomEndEventAction, OpenSpecifyDoorAction, MoveGateAction, CreateDropItemAction,
                      ShowBossStartAction, ActiveBossAction, BossStartInvisibleAction, SendSpawnMonsterAction,
                      RogueActiveFsmAction, ClearAllMonsterAction, ChangeCameraStateAction, PlayAudioAction,
                      DispatchEventState, ReceiveEventState, StageChangeState>();
}

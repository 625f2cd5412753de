#include "battle/graph/actions.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/map.h"
#include "battle/map/roomflow/spawn_monster_logic.h"

namespace {
// Brings one wave of monsters into the room. Sends its event when the last has come.
struct SpawnMonstersAction {
  Var<std::string> spawnStr;  // the row
  Var<bool> storeResult;      // whether a boss came that wants an entrance
  Var<MsgId> sendEvent;
  GRAPH_FIELDS(spawnStr, storeResult, sendEvent)

  void Enter(GraphRun run) {
    const std::string& id = run[spawnStr];
    if (id.empty()) return run.Finish();
    run[storeResult] = false;
    const BattleGraphHost& host = run.Host<BattleGraphHost>();
    const bool isGuide = host.battle.data.battleType == BattleType::BT_GUIDE_PVE;
    spawn_.StartSpawn(host.battle, isGuide ? host.battle.map->GetBornRoom() : host.room, Int(id), [this, run] {
      GraphRun now = run;
      now[storeResult] = spawn_.hasBoss();
      now.Send(now[sendEvent]);
      now.Finish();
    });
  }
  void Leave(GraphRun) { spawn_.Stop(); }

 private:
  SpawnMonsterLogic spawn_;
};
}  // namespace

std::span<const GraphActionType> SpawnActions() { return GraphActions<SpawnMonstersAction>(); }

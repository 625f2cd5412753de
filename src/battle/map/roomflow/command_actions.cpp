#include "battle/graph/actions.h"
#include "battle/graph/battle_graph.h"

namespace {
struct RoomEndEventAction {};
struct OpenSpecifyDoorAction {};
struct CreateDropItemAction {};
struct ShowBossStartAction {};
struct ActiveBossAction {};
struct BossStartInvisibleAction {};
struct SendSpawnMonsterAction {};
struct RogueActiveFsmAction {};
struct ClearAllMonsterAction {};
struct ChangeCameraStateAction {};
struct PlayAudioAction {};
struct DispatchEventState {};
struct ReceiveEventState {};
struct StageChangeState {};
}  // namespace

std::span<const GraphActionType> RoomCommandActions() {
  return GraphActions<RoomEndEventAction, OpenSpecifyDoorAction, CreateDropItemAction, ShowBossStartAction,
                      ActiveBossAction, BossStartInvisibleAction, SendSpawnMonsterAction, RogueActiveFsmAction,
                      ClearAllMonsterAction, ChangeCameraStateAction, PlayAudioAction, DispatchEventState,
                      ReceiveEventState, StageChangeState>();
}

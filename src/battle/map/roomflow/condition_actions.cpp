#include "battle/graph/actions.h"
#include "battle/graph/battle_graph.h"

namespace {
struct IsAllPlayerReadyAction {};
struct IsAvatarStartAction {};
struct IsBattleEndAction {};
struct IsCameraMoveEndAction {};
struct IsNetBattleAction {};
struct IsRogueBattleAction {};
struct IsRogueEventFinishedAction {};
struct IsRoomMonsterClearAction {};
struct IsRoomSpawnAction {};
struct IsTriggerMonsterAction {};
struct HasSpawnBossAction {};
struct MixAndRoomEndAction {};
}  // namespace

std::span<const GraphActionType> RoomConditionActions() {
  return GraphActions<IsAllPlayerReadyAction, IsAvatarStartAction, IsBattleEndAction, IsCameraMoveEndAction,
                      IsNetBattleAction, IsRogueBattleAction, IsRogueEventFinishedAction, IsRoomMonsterClearAction,
                      IsRoomSpawnAction, IsTriggerMonsterAction, HasSpawnBossAction, MixAndRoomEndAction>();
}

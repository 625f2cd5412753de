#include "battle/graph/actions.h"
#include "battle/graph/battle_graph.h"

namespace {
struct AIMoveState {};
struct AIMoveTargetState {};
struct GetRunawayPosAction {};
struct GetRandVecAction {};
struct CompareDistanceAction {};
struct GetPatrolPointAction {};
struct GetMovePatrolNameAction {};
struct GetMoveTargetAction {};
struct GetSummonerAction {};
struct CheckWarnRangeAction {};
struct CheckBlockAction {};
struct StopAvatarMoveAction {};
struct LockPlayerAction {};
}  // namespace

std::span<const GraphActionType> MovementActions() {
  return GraphActions<AIMoveState, AIMoveTargetState, GetRunawayPosAction, GetRandVecAction, CompareDistanceAction,
                      GetPatrolPointAction, GetMovePatrolNameAction, GetMoveTargetAction, GetSummonerAction,
                      CheckWarnRangeAction, CheckBlockAction, StopAvatarMoveAction, LockPlayerAction>();
}

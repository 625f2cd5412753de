#include "battle/graph/actions.h"
#include "battle/graph/battle_graph.h"

namespace {
struct GetRoomDataAction {};
struct GetRoomConfigDataAction {};
struct GetStageDataAction {};
struct SetupEnterAvatarAction {};
}  // namespace

std::span<const GraphActionType> RoomQueryActions() {
  return GraphActions<GetRoomDataAction, GetRoomConfigDataAction, GetStageDataAction, SetupEnterAvatarAction>();
}

#include "battle/graph/actions.h"
#include "battle/graph/battle_graph.h"

namespace {
struct SpawnMonstersAction {};
}  // namespace

std::span<const GraphActionType> SpawnActions() { return GraphActions<SpawnMonstersAction>(); }

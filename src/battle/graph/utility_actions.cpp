#include "battle/graph/actions.h"
#include "battle/graph/battle_graph.h"

namespace {
struct GetComponentActionState {};
}  // namespace

std::span<const GraphActionType> UtilityActions() { return GraphActions<GetComponentActionState>(); }

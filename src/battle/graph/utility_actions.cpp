#include "base/text.h"
#include "battle/graph/actions.h"
#include "battle/graph/battle_graph.h"

namespace {
// Objects have no parts that a graph could hold: whoever asks for one gets the object itself.
struct GetComponentActionState {
  OwnerVar ownerDefault;
  Var<GraphObject> storeComponent;
  GRAPH_FIELDS(ownerDefault, storeComponent)

  void Enter(GraphRun run) {
    run[storeComponent] = run[ownerDefault];
    run.Finish();
  }
};

// Cells of config tables hold lists: "2|3,4".
struct SplitTextAction {
  Var<std::string> text, separator = std::string("|");
  Var<std::vector<std::string>> list;
  GRAPH_FIELDS(text, separator, list)

  void Enter(GraphRun run) {
    std::vector<std::string>& parts = run[list];
    parts.clear();
    const std::string whole = run[text];
    if (!whole.empty() && !run[separator].empty()) {
      for (const std::string_view part : Split(whole, run[separator][0])) parts.emplace_back(part);
    }
    run.Finish();
  }
};
}  // namespace

std::span<const GraphActionType> UtilityActions() { return GraphActions<GetComponentActionState, SplitTextAction>(); }

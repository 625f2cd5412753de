#include "battle/graph/actions.h"
#include "battle/graph/battle_graph.h"

namespace {
struct FetchSpellAction {};
struct SplitSpellAction {};
struct GetShieldSpellDataAction {};
struct SetupShieldSpellAction {};
struct SortSpellAction {};
struct SpellReadyAction {};
struct IsSpellCanMoveAction {};
struct CastSpellAction {};
struct SaveCastTimesAction {};
struct GetSpellDataAction {};
struct GetMonsterDataAction {};
struct GetActorStateAction {};
struct GetAnimationTimeAction {};
struct PlayAvatarAnimationAction {};
}  // namespace

std::span<const GraphActionType> SpellActions() {
  return GraphActions<FetchSpellAction, SplitSpellAction, GetShieldSpellDataAction, SetupShieldSpellAction,
                      SortSpellAction, SpellReadyAction, IsSpellCanMoveAction, CastSpellAction, SaveCastTimesAction,
                      GetSpellDataAction, GetMonsterDataAction, GetActorStateAction, GetAnimationTimeAction,
                      PlayAvatarAnimationAction>();
}

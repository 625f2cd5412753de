#pragma once
#include "base/state_graph.h"

// The actions that graphs of a battle can use, a table for each file that defines them. Those that need no battle stand
// in base/graph_actions.h.
std::span<const GraphActionType> UtilityActions();        // graph/utility_actions.cpp
std::span<const GraphActionType> MovementActions();       // map/ai/movement_actions.cpp
std::span<const GraphActionType> SpellActions();          // map/ai/spell_actions.cpp
std::span<const GraphActionType> SpawnActions();          // map/roomflow/spawn_actions.cpp
std::span<const GraphActionType> RoomConditionActions();  // map/roomflow/condition_actions.cpp
std::span<const GraphActionType> RoomCommandActions();    // map/roomflow/command_actions.cpp
std::span<const GraphActionType> RoomQueryActions();      // map/roomflow/query_actions.cpp

std::span<const std::span<const GraphActionType>> BattleGraphActions();  // all of these, and the common ones

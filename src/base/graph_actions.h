#pragma once
#include <span>

#include "base/state_graph.h"

// The actions that need nothing but their graph, for every folder that reads state graphs. Each does its work when its
// state is entered and then finishes, unless it says otherwise.
//
//   Set {variable, value}                        Add {variable, value}
//   If {value, is, send, otherwise}              "is" is true where it is left out
//   Compare {value, to, less, equal, greater}    sends one of three events
//   RandomInt {min, max, variable}               from min up to but not including max, from the host's source
//   GetItem {list, index, variable, missing}     sends the event "missing" beyond the end of the list
//   SendEvent {event, data, target, toAll}       to this machine, to those of an object, or to all
//   GetEventData {variable}                      the number that came with the event which led to this state
//
// and ArrayCopyActionState, GetArrayActionState, ConvertStrToFloatAction, CheckConditionAction, GetBattleFrameAction,
// WaitFrameAction.
std::span<const GraphActionType> CommonGraphActions();

#pragma once
#include "base/state_graph.h"

class Avatar;

// What the actions of behaviour graphs have in common.

// The avatar that an action is about; null, with a line in the log, where the graph names something else.
Avatar* ActorOf(GraphRun run, OwnerVar& owner);

// Nobody holds it and it casts nothing, so it may begin something else.
bool IsFree(const Avatar& avatar);

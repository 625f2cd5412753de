#pragma once
#include "battle/view/land.h"
#include "battle/view/room_plan.h"

// What lies around all rooms, as far as one can see it from them.
void AddSurroundings(const FloorPlan& plan, const Land& land, Object& parent);

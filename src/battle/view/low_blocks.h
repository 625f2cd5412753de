#pragma once
#include "battle/view/land.h"
#include "battle/view/room_plan.h"

// Low blocks: what stands there, or water, over which shots pass, too.
void AddLow(Object& look, const Room& room, const Land& land, const FloorPlan& plan, std::vector<Rect>& shaded);

#pragma once
#include <vector>

#include "fights.h"

// The days of a player who logs in, takes what waits, follows the red marks, spends what there is, and fights until his
// energy is gone. New expeditions are fought as in `Fight`; all else is won by whoever has the Power that it asks for.
// Prints how he gets on, and where everything came from and went. Returns him as he was, at each step of his growth.
std::vector<GrownHero> Live(int days, int visitsADay, const std::vector<Stage>& stages);

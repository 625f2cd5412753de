#pragma once
#include <functional>
#include <vector>

#include "fights.h"

// The days of a player who logs in, takes what waits, follows the red marks, spends what there is, and fights until his
// energy is gone. New expeditions are fought as in `Fight`; all else is won by whoever has the Power that it asks for.
// Prints how he gets on, and where everything came from and went. Each day ends with
// `keep`, which gets him as he was at each step of his growth.
using Keep = std::function<void(const std::vector<GrownHero>&)>;
void Live(int days, int visitsADay, const std::vector<Stage>& stages, const Keep& keep);

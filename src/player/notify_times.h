#pragma once
#include <cstdint>

// When something will be ready that a player away from the game wants to hear of: seconds since 1970 UTC, 0 for
// nothing.
namespace NotifyTimes {

std::int64_t GetPowerTime();        // all energy is back
std::int64_t GetIdleSmelterTime();  // a smelter is done
std::int64_t GetLotteryFreeTime();  // a draw is free again

}  // namespace NotifyTimes

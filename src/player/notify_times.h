#pragma once
#include <cstdint>

class UserInfoManager;

// When something will be ready that a player away from the game wants to hear of: seconds since 1970 UTC, 0 for
// nothing.
namespace CaluteNotifyTimeMgr {

std::int64_t GetPowerTime(UserInfoManager& player);        // all energy is back
std::int64_t GetIdelSmelterTime(UserInfoManager& player);  // a smelter is done
std::int64_t GetLotteryFreeTime(UserInfoManager& player);  // a draw is free again

}  // namespace CaluteNotifyTimeMgr

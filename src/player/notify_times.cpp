#include "player/notify_times.h"

#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/guardianlevel.h"
#include "core/common/time_manager.h"
#include "player/user_info_manager.h"

std::int64_t CaluteNotifyTimeMgr::GetPowerTime(UserInfoManager& player) {
  const auto level = GetConfigDic<GuardianlevelData>().Find(player.guardianData.protectorLevel);
  const auto energy = static_cast<std::int64_t>(player.power());
  const std::int64_t interval = Int(CellList<std::string_view>(Arg(GameArg::kStaminaRecovery))[1]);
  if (!level || energy >= level->apMax || interval <= 0) return 0;
  const auto since = static_cast<std::int64_t>(player.playerInfo.powerTime);
  const std::int64_t regained = (TimeManager::Instance().GetCurrentTime() - since) / interval;
  return since + interval * (regained + level->apMax - energy);
}

std::int64_t CaluteNotifyTimeMgr::GetIdelSmelterTime(UserInfoManager& player) {
  return static_cast<std::int64_t>(player.idelSmelterNextDoTime);
}

std::int64_t CaluteNotifyTimeMgr::GetLotteryFreeTime(UserInfoManager& player) {
  return static_cast<std::int64_t>(player.lotteryFreeTime);
}

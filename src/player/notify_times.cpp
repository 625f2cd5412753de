#include "player/notify_times.h"

#include <algorithm>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/guardianlevel.h"
#include "core/common/time_manager.h"
#include "player/models/building_model.h"
#include "player/models/lottery_pools.h"
#include "player/user_info_manager.h"

std::int64_t NotifyTimes::GetPowerTime() {
  const auto level = GetConfigDic<GuardianlevelData>().Find(User().guardianData.guardianLevel);
  const auto energy = static_cast<std::int64_t>(User().power());
  const std::int64_t interval = Int(CellList<std::string_view>(Arg(GameArg::kStaminaRecovery))[1]);
  if (!level || energy >= level->apMax || interval <= 0) return 0;
  const auto since = static_cast<std::int64_t>(User().playerInfo.powerTime);
  const std::int64_t regained = (TimeManager::Instance().GetCurrentTime() - since) / interval;
  return since + interval * (regained + level->apMax - energy);
}

std::int64_t NotifyTimes::GetIdleSmelterTime() {
  const auto& halls = OwnBuildings().smelterHallDatas;
  if (halls.empty()) return static_cast<std::int64_t>(User().idelSmelterNextDoTime);
  const std::int64_t now = TimeManager::Instance().GetCurrentTime();
  std::int64_t first = 0;
  for (const auto& hall : halls) {
    for (const auto& slot : hall.smelterList) {
      const auto time = static_cast<std::int64_t>(slot.time);
      if (time > now && (first == 0 || time < first)) first = time;
    }
  }
  return first;
}

std::int64_t NotifyTimes::GetLotteryFreeTime() {
  constexpr int kCommonPool = 1;
  const auto& pools = OwnLotteryPools().pools;
  if (pools.empty()) return static_cast<std::int64_t>(User().lotteryFreeTime);
  const auto pool = std::ranges::find(pools, kCommonPool, &LotteryPartInfo::tplId);
  return pool == pools.end() ? 0 : static_cast<std::int64_t>(pool->freeTime);
}

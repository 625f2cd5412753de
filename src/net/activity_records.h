#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "base/json.h"
#include "config/enums/activitytaskstate.h"

// What the text of an activity holds, by its kind. The game server writes it when it lists the activities. A page reads
// it with ReadJson, changes it after a claim or a purchase, and writes it back into its activity.

struct SevenDayActivityJson {
  std::int32_t curLoginDay = 0;  // counted from 1
  std::vector<std::int32_t> hasRewardDays;
};
JSON_FIELDS(SevenDayActivityJson, curLoginDay, hasRewardDays)

struct ActivityTaskJson {
  std::int32_t day = 0;
  std::int32_t tplId = 0;
  std::int32_t finishProgress = 0;
  ActivityTaskState rewardState{};
};
JSON_FIELDS(ActivityTaskJson, day, tplId, finishProgress, rewardState)

struct SevenDayTaskActivityJson {
  std::int32_t activityDay = 0;
  std::vector<ActivityTaskJson> taskList;
  std::vector<std::int32_t> getRewardTplIds;  // boxes that were taken
};
JSON_FIELDS(SevenDayTaskActivityJson, activityDay, taskList, getRewardTplIds)

// The text of a task list is an array of these.
struct ManyTaskActivityJson {
  std::int32_t tplId = 0;
  std::int32_t finishProgress = 0;
  ActivityTaskState rewardState{};
};
JSON_FIELDS(ManyTaskActivityJson, tplId, finishProgress, rewardState)

using ManyGiftActivityJson = std::map<std::int32_t, std::int32_t>;  // how often each gift bag was bought

struct TimeGiftActivityJson {
  bool isBuy = false;
};
JSON_FIELDS(TimeGiftActivityJson, isBuy)

struct LuckyDrawActivityJson {
  struct Prize {
    std::int32_t tplId = 0;
    std::int32_t leftCount = 0;
    std::int32_t sort = 0;
  };
  std::vector<Prize> allItemList;
  std::uint64_t nextFreeTime = 0;  // server seconds; 0: now
};
JSON_FIELDS(LuckyDrawActivityJson::Prize, tplId, leftCount, sort)
JSON_FIELDS(LuckyDrawActivityJson, allItemList, nextFreeTime)

struct FirstChargeActivityJson {
  std::int32_t day = 0;
  std::vector<std::int32_t> rewardDays;
};
JSON_FIELDS(FirstChargeActivityJson, day, rewardDays)

struct ActivityRankTimeInfoJson {
  bool isActive = false;
  std::uint64_t inactiveTime = 0;  // server seconds, when the ranking stops
  std::uint64_t restTime = 0;
};
JSON_FIELDS(ActivityRankTimeInfoJson, isActive, inactiveTime, restTime)

// How a ranked player looks: the text beside each entry of a ranking.
struct ActivityRankGetJson {
  std::int32_t skinId = 0;
  std::int32_t equipTplId = 0;
  std::int32_t equipStar = 0;
  std::vector<std::int32_t> dressList;
  std::int32_t fightTplId = 0;
  JsonValue servant;
};
JSON_FIELDS(ActivityRankGetJson, skinId, equipTplId, equipStar, dressList, fightTplId, servant)

struct ActivityWorldBossJson {
  enum State : std::int32_t { kLocked = 0, kHunting = 1, kClosed = 2 };
  struct Level {
    std::int32_t levelState = 0;  // 0 locked, 1 open with its first reward to win, 2 open
    std::int32_t sortId = 0;
    std::vector<std::int32_t> stars;
    std::int32_t stageTplId = 0;
  };
  std::int32_t state = kLocked;
  std::uint64_t bossTime = 0;  // server seconds, when the state ends
  std::vector<Level> levelInfos;
  std::int32_t bloodPercent = 0;  // of the boss, per mille
  std::int32_t bossTplId = 0;
  std::int32_t huntScore = 0;
};
JSON_FIELDS(ActivityWorldBossJson::Level, levelState, sortId, stars, stageTplId)
JSON_FIELDS(ActivityWorldBossJson, state, bossTime, levelInfos, bloodPercent, bossTplId, huntScore)

struct TrialActivityJson {
  std::int32_t count = 0;
  bool is_open = false;
  std::vector<JsonValue> trial_info;  // each a TrialCommon, to be read with ReadMessageJson
};
JSON_FIELDS(TrialActivityJson, count, is_open, trial_info)

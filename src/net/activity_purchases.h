#pragma once
#include <cstdint>
#include <map>
#include <vector>

#include "base/json.h"

// What the text of an activity holds whose page sells something or rewards payments; see activity_records.h.

struct ItemShopActivityJson {
  struct Bought {
    std::int32_t tplId = 0;  // row of shopItemsEvent
    std::int32_t count = 0;
  };
  std::vector<Bought> allShopItemBuyCount;
};
JSON_FIELDS(ItemShopActivityJson::Bought, tplId, count)
JSON_FIELDS(ItemShopActivityJson, allShopItemBuyCount)

struct ContinuousJson {
  struct DayInfo {
    float Money = 0;          // paid on that day
    std::int32_t Gained = 0;  // above 0: its reward was taken
  };
  std::uint64_t StartTime = 0;  // server seconds, as the player's first day began
  std::int32_t ContiDay = 0;
  std::map<std::int32_t, DayInfo> Days;  // from 1
  bool DailyFreeRewardGained = false;
  bool ContiDayRewardGained = false;
};
JSON_FIELDS(ContinuousJson::DayInfo, Money, Gained)
JSON_FIELDS(ContinuousJson, StartTime, ContiDay, Days, DailyFreeRewardGained, ContiDayRewardGained)

struct ContinuousRewardGiftJson {
  std::int32_t BuyCount = 0;
  std::vector<std::int32_t> GainedDays;
  std::uint64_t StartTimeUnix = 0;
};
JSON_FIELDS(ContinuousRewardGiftJson, BuyCount, GainedDays, StartTimeUnix)

struct FundEventActivityJson {
  struct Claimed {
    std::vector<std::int32_t> free, pay;  // column sort of the rows
  };
  bool is_buy = false;
  Claimed reward;
};
JSON_FIELDS(FundEventActivityJson::Claimed, free, pay)
JSON_FIELDS(FundEventActivityJson, is_buy, reward)

struct WebGoActivityJson {
  std::vector<std::int32_t> scan, reward;  // rows of webSiteGo that were visited, and whose reward was taken
};
JSON_FIELDS(WebGoActivityJson, scan, reward)

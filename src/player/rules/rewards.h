#pragma once
#include <string_view>
#include <vector>

#include "config/enums/lotterytype.h"
#include "player/item.h"
#include "player/player_info.h"

namespace Messages {
class AllReward;
}

// What the player gets, as things to be shown.

// Adds the things that the client's data knows.
template <class Records>
void AddKnown(std::vector<Item>& items, const Records& records) {
  for (const auto& record : records) {
    if (Item item(record); item.IsKnown()) items.push_back(std::move(item));
  }
}

// The argument of messages that show a reward.
struct RewardItems {
  std::vector<Item> items;
};
RewardItems GetAllTypeItems(const Messages::AllReward& reward);  // all but servants
std::vector<Item> GetRewardItems(std::string_view itemList);     // of a cell

// The same for screens that reveal it piece by piece. Of a servant that the player had, something else is left.
struct LotteryRewardInfo {
  struct Servant {
    ServantData servant;
    bool isConvert = false;
  };
  std::vector<Item> equipDatas;
  std::vector<Item> extrItemDatas;  // also what is left of servants
  std::vector<Servant> servantDatas;
  LotteryType type = LotteryType::HeroRecord;  // or a draw of one or ten
  std::vector<bool> posType{};                 // of a draw of ten, by place: a servant, or the next of equipDatas
};
LotteryRewardInfo GetLotteryRewardInfo(const Messages::AllReward& reward);

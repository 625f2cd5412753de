#include "player/rules/rewards.h"

#include "config/cells.h"
#include "net/messages/records.pb.h"

namespace {
template <class Records>
void Add(std::vector<Item>& items, const Records& records) {
  for (const auto& record : records) items.emplace_back(record);
}
}  // namespace

RewardItems GetAllTypeItems(const Messages::AllReward& reward) {
  RewardItems result;
  Add(result.items, reward.equipitemlist());
  Add(result.items, reward.itemlist());
  Add(result.items, reward.skillbooklist());
  Add(result.items, reward.beaconlist());
  Add(result.items, reward.runelist());
  return result;
}

std::vector<Item> GetRewardItems(std::string_view itemList) {
  std::vector<Item> items;
  for (const ItemCount& reward : ItemList(itemList)) {
    items.emplace_back(reward.item, static_cast<std::uint64_t>(reward.count));
  }
  return items;
}

LotteryRewardInfo GetLotteryRewardInfo(const Messages::AllReward& reward) {
  LotteryRewardInfo info;
  Add(info.equipDatas, reward.equipitemlist());
  Add(info.extrItemDatas, reward.itemlist());
  Add(info.extrItemDatas, reward.skillbooklist());
  Add(info.extrItemDatas, reward.beaconlist());
  Add(info.extrItemDatas, reward.runelist());
  for (const Messages::ServantItemDrop& drop : reward.servantitemlist()) {
    LotteryRewardInfo::Servant& gained = info.servantDatas.emplace_back();
    gained.servant.tplId = static_cast<int>(drop.tplid());
    gained.servant.level = 1;
    gained.isConvert = drop.isconvert();
    Add(info.extrItemDatas, drop.itemlist());
  }
  return info;
}

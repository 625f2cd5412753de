/*
 * Turns a reward, be it a server message or a cell of the config, into lists of items to show.
 * Things for which IsKnown is false are dropped on the way, so a list can be shorter than the
 * reward.
 */
#include "player/rules/rewards.h"

#include "config/cells.h"
#include "net/messages/records.pb.h"

RewardItems GetAllTypeItems(const Messages::AllReward& reward) {
  RewardItems result;
  // The order of these calls is the order in which the things are listed.
  AddKnown(result.items, reward.equipitemlist());
  AddKnown(result.items, reward.itemlist());
  AddKnown(result.items, reward.skillbooklist());
  AddKnown(result.items, reward.beaconlist());
  AddKnown(result.items, reward.runelist());
  return result;
}

std::vector<Item> GetRewardItems(std::string_view itemList) {
  std::vector<Item> items;
  for (const ItemCount& reward : ItemList(itemList)) {
    Item item(reward.item, static_cast<std::uint64_t>(reward.count));
    if (item.IsKnown()) items.push_back(std::move(item));
  }
  return items;
}

LotteryRewardInfo GetLotteryRewardInfo(const Messages::AllReward& reward) {
  // Only the three lists are filled here; type and posType keep their defaults.
  LotteryRewardInfo info;
  AddKnown(info.equipDatas, reward.equipitemlist());
  AddKnown(info.extrItemDatas, reward.itemlist());
  AddKnown(info.extrItemDatas, reward.skillbooklist());
  AddKnown(info.extrItemDatas, reward.beaconlist());
  AddKnown(info.extrItemDatas, reward.runelist());
  for (const Messages::ServantItemDrop& drop : reward.servantitemlist()) {
    LotteryRewardInfo::Servant& gained = info.servantDatas.emplace_back();
    gained.servant.tplId = static_cast<int>(drop.tplid());
    gained.servant.level = 1;
    gained.isConvert = drop.isconvert();
    // What a drop leaves besides the servant goes behind the plain items, whether it was converted
    // or not.
    AddKnown(info.extrItemDatas, drop.itemlist());
  }
  return info;
}

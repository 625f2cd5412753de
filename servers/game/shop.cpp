#include <algorithm>
#include <map>
#include <string>

#include "config/cells.h"
#include "config/enums/itemtype.h"
#include "config/marks/shop.h"
#include "config/rules/gift_bags.h"
#include "config/tables/choosebox.h"
#include "config/tables/dailystamina.h"
#include "config/tables/diamondshop.h"
#include "config/tables/groupshopbag.h"
#include "config/tables/item.h"
#include "config/tables/shopitemsbasic.h"
#include "config/tables/vip.h"
#include "net/commands/item.h"
#include "net/commands/shop.h"
#include "net/commands/task.h"
#include "net/messages/item.pb.h"
#include "net/messages/shop.pb.h"
#include "net/messages/task.pb.h"
#include "servers/game/behaviours.h"
#include "servers/game/counters.h"
#include "servers/game/mails.h"
#include "servers/game/purchases.h"

// What is sold, and what VIP players get. How much of it each player has bought stands in the record of GetShopInfo.

namespace {
using Records = GetShopInfoResponse;

// A shop's goods have its number as their group, and may be bought again when its time is over.
struct GoodsShop {
  std::uint32_t id;
  bool isWeekly;
};
constexpr GoodsShop kShops[] = {{1001, false}, {2001, true}, {3001, true}};

Messages::Shop& ShopOf(Records& records, std::uint32_t id) {
  auto& shops = *records.mutable_shoplist();
  if (auto* shop = FindIn(shops, &Messages::Shop::tplid, id)) return *shop;
  Messages::Shop& shop = *shops.Add();
  shop.set_tplid(id);
  return shop;
}

// A count by its row.
template <class List, class Id>
auto& RecordOf(List& list, Id id) {
  using Record = typename List::value_type;
  if (Record* record = FindIn(list, &Record::tplid, id)) return *record;
  Record& record = *list.Add();
  record.set_tplid(id);
  return record;
}

ErrorCodeEnum BuyGoods(Caller& caller, const BuyShopItemRequest& request, BuyShopItemResponse& reply) {
  Player& player = caller.player;
  const auto row = GetConfigDic<ShopitemsbasicData>().Find(static_cast<int>(request.shopitemid()));
  if (!row || row->groupId != static_cast<int>(request.shopid()) || request.count() == 0) return ERR_PARAMS;
  if (static_cast<int>(player.guardianlevel()) < row->guardianLv) return ERR_GUARDIAN_LEVEL_NOT_ENOUGH;
  auto& sold = RecordOf(*ShopOf(caller.own.Of<Records>(), request.shopid()).mutable_shopitems(), request.shopitemid());
  const std::uint64_t total = std::uint64_t{sold.sellcount()} + request.count();
  if (row->buyLimit > 0 && total > static_cast<std::uint64_t>(row->buyLimit)) return ERR_BUY_RECOVER_ITEM_COUNT_MAX;
  if (!PayFor(player, row->cost, request.count())) return ERR_ITEM_INSUFFICIENT;
  sold.set_sellcount(static_cast<std::uint32_t>(total));
  Count(caller, TaskCondition::Purchases);
  Messages::AllReward& reward = *reply.add_rewardlist();
  for (const auto& [item, count] : ItemList(row->reward)) {
    GiveReward(player, Format("{0},{1}", item, count * request.count()), reward);
  }
  return SUCCESSED;
}

// ----- Gift bags -----

using namespace ShopBag;

// Bags that bring something on each of the days after: until which day, by row.
struct LastingBags {
  std::map<int, std::uint64_t> until;
  std::uint64_t broughtOn = 0;  // the day on which they were last looked after
};
JSON_FIELDS(LastingBags, until, broughtOn)

std::uint32_t CountOfBag(Caller& caller, int bag) {
  return RecordOf(*caller.own.Of<Records>().mutable_groupshopitemlist(), bag).count();
}

void GrantBag(Caller& caller, const GroupshopbagData& bag, google::protobuf::RepeatedPtrField<Messages::Item>& told) {
  auto& record = RecordOf(*caller.own.Of<Records>().mutable_groupshopitemlist(), bag.id);
  record.set_count(record.count() + 1);
  Count(caller, TaskCondition::Purchases);
  GiveAndTell(caller, bag.reward, told);
  if (bag.timesReward.empty()) return;
  caller.own.Of<LastingBags>().until[bag.id] = DayOf(caller.now) + static_cast<std::uint64_t>(bag.typeArg);
  RecordOf(*caller.player.mutable_dayscardlist(), bag.id).set_isopen(true);
}

bool CanGet(Caller& caller, const GroupshopbagData& bag) {
  return bag.isShow == 1 && static_cast<int>(caller.player.guardianlevel()) >= bag.guardianLv &&
         (bag.buyLimit < 1 || static_cast<int>(CountOfBag(caller, bag.id)) < bag.buyLimit);
}

ErrorCodeEnum BuyBag(Caller& caller, const BuyGroupShopRequest& request, BuyGroupShopResponse& reply) {
  const auto bag = GetConfigDic<GroupshopbagData>().Find(static_cast<int>(request.tplid()));
  if (!bag || bag->isShow != 1) return ERR_PARAMS;
  if (static_cast<int>(caller.player.guardianlevel()) < bag->guardianLv) return ERR_GUARDIAN_LEVEL_NOT_ENOUGH;
  if (!CanGet(caller, *bag)) return ERR_GIFT_BAG_IS_BUY;
  reply.set_costtype(static_cast<std::uint32_t>(bag->costType));
  if (bag->costType == kMoney) {
    reply.set_param(OpenOrder<BuyGroupShop>(caller, bag->id, Int(bag->costArg)));
    return SUCCESSED;
  }
  if (bag->costType == kItems && !Pay(caller.player, bag->costArg)) return ERR_ITEM_INSUFFICIENT;
  GrantBag(caller, *bag, *reply.mutable_itemlist());
  return SUCCESSED;
}

// Also those of the days on which the player didn't come. A bag that is over can be bought again.
void BringDailyGifts(Caller& caller) {
  auto& [lasting, broughtOn] = caller.own.Of<LastingBags>();
  const std::uint64_t today = DayOf(caller.now), first = broughtOn ? broughtOn + 1 : today;
  for (const auto& [id, until] : lasting) {
    const auto bag = GetConfigDic<GroupshopbagData>().Find(id);
    for (std::uint64_t day = first; bag && day <= std::min(today, until); ++day) {
      SendMail(caller, bag->mailId, bag->timesReward);
    }
    RecordOf(*caller.player.mutable_dayscardlist(), id).set_isopen(bag && today <= until);
    if (today > until) RecordOf(*caller.own.Of<Records>().mutable_groupshopitemlist(), id).set_count(0);
  }
  std::erase_if(lasting, [&](const auto& bag) { return bag.second < today; });
  broughtOn = today;
}

void Renew(Caller& caller, bool isWeek) {
  Records& records = caller.own.Of<Records>();
  for (const GoodsShop& shop : kShops) {
    if (shop.isWeekly == isWeek) ShopOf(records, shop.id).clear_shopitems();
  }
  for (auto& record : *records.mutable_groupshopitemlist()) {
    const auto bag = GetConfigDic<GroupshopbagData>().Find(record.tplid());
    if (bag && bag->refreshType == (isWeek ? kEachWeek : kEachDay)) record.set_count(0);
  }
}

void TellShops(Caller& caller, Records& reply) {
  Records& own = caller.own.Of<Records>();
  for (const DiamondshopData& pack : GetConfigDic<DiamondshopData>()) {
    *reply.add_rechargecountlist() = RecordOf(*own.mutable_rechargecountlist(), pack.id);
  }
  for (const GoodsShop& shop : kShops) {
    Messages::Shop& told = *reply.add_shoplist();
    told.set_tplid(shop.id);
    told.set_lefttime(shop.isWeekly ? WeekLeft(caller.now) : DayLeft(caller.now));
    std::vector<const ShopitemsbasicData*> rows;
    for (const ShopitemsbasicData& row : GetConfigDic<ShopitemsbasicData>()) {
      if (row.groupId == static_cast<int>(shop.id)) rows.push_back(&row);
    }
    std::ranges::stable_sort(rows, {}, [](const auto* row) { return row->sort; });
    for (const auto* row : rows) {
      *told.add_shopitems() = RecordOf(*ShopOf(own, shop.id).mutable_shopitems(), static_cast<std::uint32_t>(row->id));
    }
  }
  const auto& lasting = caller.own.Of<LastingBags>().until;
  for (const GroupshopbagData& bag : GetConfigDic<GroupshopbagData>()) {
    auto& told = *reply.add_groupshopitemlist();
    told.set_tplid(bag.id);
    told.set_count(CountOfBag(caller, bag.id));
    const auto until = lasting.find(bag.id);
    const std::uint64_t days =
        until == lasting.end() ? static_cast<std::uint64_t>(bag.typeArg) : until->second - DayOf(caller.now);
    told.set_left_time(static_cast<int>(bag.refreshType == kEachDay    ? DayLeft(caller.now)
                                        : bag.refreshType == kEachWeek ? WeekLeft(caller.now)
                                                                       : static_cast<std::uint32_t>(days) * 86400));
  }
}

// ----- Energy, VIP, boxes -----

ErrorCodeEnum BuyEnergy(Player& player, const GetActionPointRequest&, GetActionPointResponse&) {
  const auto vip = GetConfigDic<VipData>().Find(static_cast<int>(player.viplevel()));
  const auto next = GetConfigDic<DailystaminaData>().Find(static_cast<int>(player.getactionpointcount()) + 1);
  if (!vip || !next || static_cast<int>(player.getactionpointcount()) >= vip->dailyStamina) {
    return ERR_BUY_RECOVER_ITEM_COUNT_MAX;
  }
  if (!Pay(player, next->cost)) return ERR_ITEM_INSUFFICIENT;
  GiveReward(player, next->reward);
  player.set_getactionpointcount(player.getactionpointcount() + 1);
  return SUCCESSED;
}

ErrorCodeEnum ClaimVipLevel(Player& player, const VipGetLevelRewardRequest& request, VipGetLevelRewardResponse&) {
  const auto row = GetConfigDic<VipData>().Find(request.level());
  if (!row || request.level() < 1) return ERR_PARAMS;
  if (request.level() > static_cast<int>(player.viplevel())) return ERR_VIP_LEVEL_LESS;
  auto& taken = *player.mutable_viplevelgainlist();
  if (std::ranges::find(taken, request.level()) != taken.end()) return ERR_VIP_LEVEL_REWARD_GAIN;
  taken.Add(request.level());
  GiveReward(player, row->levelReward);
  return SUCCESSED;
}

ErrorCodeEnum OpenBox(Player& player, const OpenChooseBoxRequest& request, OpenChooseBoxResponse& reply) {
  const auto* box = FindIn(player.itemlist(), &Messages::Item::id, request.boxid());
  const auto choice = GetConfigDic<ChooseboxData>().Find(request.rewardid());
  if (!box) return ERR_ITEM_INSUFFICIENT;
  const int item = box->tplid();
  const auto row = ConfigUtility::GetItemData(item);
  const bool isBox = ItemType(row->type) == ItemType::Expendable && row->subType == 2;
  if (!isBox || !choice || choice->groupId != Int(row->forgeDrawArg)) return ERR_PARAMS;
  if (!Pay(player, {item, 1})) return ERR_ITEM_INSUFFICIENT;
  GiveReward(player, choice->reward, *reply.mutable_reward());
  return SUCCESSED;
}
}  // namespace

static const Feature shop([](Behaviours& on) {
  on.Command<GetShopInfo>([](Caller& caller, const GetShopInfoRequest&, GetShopInfoResponse& reply) {
    TellShops(caller, reply);
    return SUCCESSED;
  });
  on.Command<BuyShopItem>(&BuyGoods);
  on.Command<BuyGroupShop>(&BuyBag);
  on.Paid<BuyGroupShop>([](Caller& caller, int bag, NotifyRechargeResponse& reply) {
    GrantBag(caller, *ConfigUtility::GetGroupshopbagData(bag), *reply.mutable_additem());
  });
  on.Command<GetActionPoint>(&BuyEnergy);
  on.Command<OpenChooseBox>(&OpenBox);

  on.Command<VipGetLevelReward>(&ClaimVipLevel);
  on.Command<VipGetDailyReward>([](Player& player, const VipGetDailyRewardRequest&, VipGetDailyRewardResponse&) {
    const auto row = ConfigUtility::GetVipData(static_cast<int>(player.viplevel()));
    if (row->dailyRewardUnlock < 1) return ERR_VIP_LEVEL_LESS;
    if (!player.vipdailyflag()) return ERR_VIP_DAILY_GAIN;
    player.set_vipdailyflag(false);
    GiveReward(player, row->dailyReward);
    return SUCCESSED;
  });
  on.Command<VipGetWeeklyReward>([](Player& player, const VipGetWeeklyRewardRequest&, VipGetWeeklyRewardResponse&) {
    const auto row = ConfigUtility::GetVipData(static_cast<int>(player.viplevel()));
    if (row->weeklyRewardUnlock < 1) return ERR_VIP_LEVEL_LESS;
    if (!player.vipweeklyflag()) return ERR_VIP_WEEKLY_GAIN;
    player.set_vipweeklyflag(false);
    GiveReward(player, row->weeklyReward);
    return SUCCESSED;
  });

  on.NewDay([](Caller& caller) {
    caller.player.clear_getactionpointcount();
    Renew(caller, false);
    BringDailyGifts(caller);
  });
  on.NewWeek([](Caller& caller) { Renew(caller, true); });
  on.Always([](Caller& caller) {  // something costs nothing
    const auto& bags = GetConfigDic<GroupshopbagData>();
    SetTip(caller.player, Marks::Shop, std::any_of(bags.begin(), bags.end(), [&](const GroupshopbagData& bag) {
             return bag.costType == kFree && CanGet(caller, bag);
           }));
  });
});

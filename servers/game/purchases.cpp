#include "servers/game/purchases.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "base/json.h"
#include "base/log.h"
#include "config/cells.h"
#include "config/tables/diamondshop.h"
#include "config/tables/recharge.h"
#include "config/tables/rechargegoods.h"
#include "config/tables/vip.h"
#include "net/commands/shop.h"
#include "net/messages/shop.pb.h"
#include "servers/game/activities.h"
#include "servers/game/behaviours.h"

namespace {
using ActivityList = google::protobuf::RepeatedPtrField<Messages::ActivityInfo>;

struct Order {
  std::uint64_t id = 0;
  std::string command;  // by which it was opened
  int row = 0, goods = 0;
};
JSON_FIELDS(Order, id, command, row, goods)

struct OpenOrders {
  std::vector<Order> list;  // the oldest first
};
JSON_FIELDS(OpenOrders, list)

struct LastOrder {
  std::uint64_t id = 0;  // of all players
};
JSON_FIELDS(LastOrder, id)

// What the client hands on to the distributor, and what the distributor's record of a purchase names.
struct OrderText {
  int shopID = 0;
  std::string productId, orderID;
};
JSON_FIELDS(OrderText, shopID, productId, orderID)

struct PurchaseRecord {
  std::string orderID;
};
JSON_FIELDS(PurchaseRecord, orderID)

using PurchaseCount = GetShopInfoResponse::rechargeCount;

// How often a player has bought a pack.
PurchaseCount& CountOfPack(Caller& caller, int pack) {
  auto& counts = *caller.own.Of<GetShopInfoResponse>().mutable_rechargecountlist();
  if (PurchaseCount* count = FindIn(counts, &PurchaseCount::tplid, pack)) return *count;
  PurchaseCount& count = *counts.Add();
  count.set_tplid(pack);
  return count;
}

void RaiseVip(Player& player) {
  const auto& levels = GetConfigDic<VipData>();
  for (;;) {
    const int level = static_cast<int>(player.viplevel());
    if (!levels.Find(level + 1) || !Pay(player, levels.Find(level)->exp)) return;
    player.set_viplevel(player.viplevel() + 1);
  }
}

void CountMoney(Player& player, int goods) {
  const auto row = ConfigUtility::GetRechargegoodsData(goods);
  const float money = ConfigUtility::GetRechargeData(row->rechargeId)->money;
  player.set_totalrecharge(player.totalrecharge() + money);
  player.set_openidrecharge(player.openidrecharge() + money);
  GiveReward(player, row->payVipExp);
  RaiseVip(player);
}

// The page that sold something may be gone when the payment comes, so it can't mark that itself.
void TellChangedPages(const ActivityList& before, const ActivityList& after, Messages::PlayerAttrUpdate& update) {
  for (const Messages::ActivityInfo& activity : after) {
    const auto old = std::ranges::find(before, activity.tplid(), &Messages::ActivityInfo::tplid);
    if (old != before.end() && old->info() != activity.info()) *update.add_addactivitylist() = activity;
  }
}
}  // namespace

std::string OpenOrder(Caller& caller, std::string_view command, int row, int goods) {
  const auto priced = ConfigUtility::GetRechargegoodsData(goods);
  const std::uint64_t id = ++caller.world.Of<LastOrder>().id;
  caller.own.Of<OpenOrders>().list.push_back({id, std::string(command), row, priced->id});
  return WriteJson(OrderText{row, std::string(priced->qzName), std::to_string(id)});
}

void GiveAndTell(Caller& caller, std::string_view items, google::protobuf::RepeatedPtrField<Messages::Item>& told) {
  GiveReward(caller.player, items);
  for (const auto& [item, count] : ItemList(items)) {
    Messages::Item& record = *told.Add();
    record.set_tplid(item);
    record.set_count(static_cast<std::uint32_t>(count));
  }
}

static const Feature purchases([](Behaviours& on) {
  on.Command<Recharge>([](Caller& caller, const RechargeRequest& request, RechargeResponse& reply) {
    const auto pack = GetConfigDic<DiamondshopData>().Find(request.tplid());
    if (!pack) return ERR_NO_RECHARGE_ID;
    reply.set_param(OpenOrder<Recharge>(caller, pack->id, pack->goodsId));
    return SUCCESSED;
  });
  on.Paid<Recharge>([](Caller& caller, int row, NotifyRechargeResponse& reply) {
    const auto pack = ConfigUtility::GetDiamondshopData(row);
    GiveAndTell(caller, pack->basicDiamond, *reply.mutable_additem());
    PurchaseCount& count = CountOfPack(caller, row);
    if (static_cast<int>(count.count()) < pack->extraTimes) {
      GiveAndTell(caller, pack->extraDiamond, *reply.mutable_extraitem());
    }
    count.set_count(count.count() + 1);
  });

  // Nobody takes money here: an order counts as paid when the client asks for it.
  on.Command<NotifyRecharge>([&on](Caller& caller, const NotifyRechargeRequest&, NotifyRechargeResponse& reply) {
    auto& open = caller.own.Of<OpenOrders>().list;
    if (open.empty()) return SUCCESSED;
    const Order order = open.front();
    open.erase(open.begin());
    Log::Info("Order {0} is credited without money: this server has no shop behind it.", order.id);
    const auto activities = caller.player.activitylist();
    on.GrantPaid(order.command, caller, order.row, reply);
    CountMoney(caller.player, order.goods);
    FollowPlayer(caller);
    TellChangedPages(activities, caller.player.activitylist(), *reply.mutable_attrupdate());
    reply.set_ispayback(true);
    return SUCCESSED;
  });

  on.Command<CancelOrder>([](Caller& caller, const CancelOrderRequest& request, CancelOrderResponse&) {
    std::erase_if(caller.own.Of<OpenOrders>().list, [&](const Order& order) { return order.id == request.orderid(); });
    return SUCCESSED;
  });

  on.Command<CheckRechargeComplete>(
      [](Caller& caller, const CheckRechargeCompleteRequest& request, CheckRechargeCompleteResponse&) {
        PurchaseRecord record;
        if (!ReadJson(request.param(), record)) return ERR_PARAMS;
        const auto& open = caller.own.Of<OpenOrders>().list;
        const auto isMeant = [&](const Order& order) { return std::to_string(order.id) == record.orderID; };
        return std::ranges::any_of(open, isMeant) ? SUCCESSED : ERR_SDK_NOT_PAY;
      });
});

#include <algorithm>
#include <map>

#include "config/cells.h"
#include "config/rules/gift_bags.h"
#include "config/tables/commonreward.h"
#include "config/tables/continuousrecharge.h"
#include "config/tables/continuousrewardgift.h"
#include "config/tables/fundevent.h"
#include "config/tables/giftbag.h"
#include "config/tables/shopitemsevent.h"
#include "config/tables/threedayrecharge.h"
#include "net/activity_purchases.h"
#include "net/activity_records.h"
#include "net/commands/shop.h"
#include "net/commands/task.h"
#include "net/messages/shop.pb.h"
#include "net/messages/task.pb.h"
#include "servers/game/activities.h"
#include "servers/game/behaviours.h"
#include "servers/game/purchases.h"

// Activities that sell something, and those that reward payments.

namespace {
// What each player has paid, by game day.
struct PaidDays {
  float total = 0;
  std::map<int, float> days;
};
JSON_FIELDS(PaidDays, total, days)

PaidDays& PaidBy(Caller& caller) {
  auto& paid = caller.own.Of<PaidDays>();
  const float total = caller.player.totalrecharge();
  if (total > paid.total) paid.days[static_cast<int>(DayOf(caller.now))] += total - paid.total;
  paid.total = total;
  return paid;
}

// For money an order is opened; all else is paid and given at once. `bought` marks it then.
template <class Command, class Reply, class Mark>
ErrorCodeEnum Sell(Caller& caller, const GiftbagData& bag, int row, Reply& reply, Mark bought) {
  reply.set_costtype(static_cast<std::uint32_t>(bag.type));
  if (bag.type == ActivityBag::kMoney) {
    reply.set_param(OpenOrder<Command>(caller, row, Int(bag.typeArg)));
    return SUCCESSED;
  }
  if (bag.type == ActivityBag::kItems && !Pay(caller.player, bag.typeArg)) return ERR_ITEM_INSUFFICIENT;
  GiveReward(caller.player, bag.reward, *reply.mutable_reward());
  bought();
  return SUCCESSED;
}

// ----- One gift

const ActivityPage<TimeGiftActivityJson> oneGift(1005, [](Caller&, const ActivityData& row,
                                                          TimeGiftActivityJson& page) {
  return !page.isBuy && ConfigUtility::GetGiftbagData(Int(row.param))->type == ActivityBag::kFree;
});

ErrorCodeEnum BuyOne(Caller& caller, const BuyGiftBagRequest& request, BuyGiftBagResponse& reply) {
  const int id = static_cast<int>(request.tplid());
  return ChangePage<TimeGiftActivityJson>(caller, id, [&](const ActivityData& row, auto& page) {
    if (page.isBuy) return ERR_ACTIVITY_REWARD_COMPLETE;
    return Sell<BuyGiftBag>(caller, *ConfigUtility::GetGiftbagData(Int(row.param)), id, reply,
                            [&] { page.isBuy = true; });
  });
}

// ----- A set of packs

const ActivityPage<ManyGiftActivityJson> packs(1013, [](Caller&, const ActivityData& row, ManyGiftActivityJson& page) {
  for (const int id : IntList(row.param)) {
    const auto bag = ConfigUtility::GetGiftbagData(id);
    if (bag->type == ActivityBag::kFree && (bag->limitNum < 1 || page[id] < bag->limitNum)) return true;
  }
  return false;
});

ErrorCodeEnum BuyPack(Caller& caller, const BuyManyGiftBagRequest& request, BuyManyGiftBagResponse& reply) {
  const int id = static_cast<int>(request.bagid());
  return ChangePage<ManyGiftActivityJson>(caller, int(request.tplid()), [&](const ActivityData& row, auto& page) {
    if (!IntList(row.param).Contains(id)) return ERR_PARAMS;
    const auto bag = ConfigUtility::GetGiftbagData(id);
    if (bag->limitNum > 0 && page[id] >= bag->limitNum) return ERR_ACTIVITY_REWARD_COMPLETE;
    return Sell<BuyManyGiftBag>(caller, *bag, id, reply, [&] { ++page[id]; });
  });
}

// It belongs to the activity that sells it.
void CountPack(Caller& caller, int bag) {
  for (const ActivityData& row : GetConfigDic<ActivityData>()) {
    ChangePage<ManyGiftActivityJson>(caller, row.id, [&](const ActivityData&, auto& page) {
      if (IntList(row.param).Contains(bag)) ++page[bag];
      return SUCCESSED;
    });
  }
}

// ----- A gift that goes on for days

const ActivityPage<ContinuousRewardGiftJson> dailyGift(1011, [](Caller& caller, const ActivityData& row,
                                                                ContinuousRewardGiftJson& page) {
  page.StartTimeUnix = BeginOfActivity(caller, row.id);
  const auto& days = GetConfigDic<ContinuousrewardgiftData>();
  return page.BuyCount > 0 && std::any_of(days.begin(), days.end(), [&](const ContinuousrewardgiftData& day) {
           return day.groupId == IntList(row.param)[1] && day.day <= DayOfActivity(caller, row.id) &&
                  !Has(page.GainedDays, day.day);
         });
});

ErrorCodeEnum BuyDailyGift(Caller& caller, const BuyContiGiftRequest& request, BuyContiGiftResponse& reply) {
  const int id = static_cast<int>(request.tplid());
  return ChangePage<ContinuousRewardGiftJson>(caller, id, [&](const ActivityData& row, auto& page) {
    if (page.BuyCount > 0) return ERR_ACTIVITY_REWARD_COMPLETE;
    return Sell<BuyContiGift>(caller, *ConfigUtility::GetGiftbagData(IntList(row.param)[0]), id, reply,
                              [&] { ++page.BuyCount; });
  });
}

ErrorCodeEnum ClaimGiftDay(Caller& caller, const ActivityContiGiftGetDayRewardRequest& request,
                           ActivityContiGiftGetDayRewardResponse& reply) {
  return ChangePage<ContinuousRewardGiftJson>(caller, request.tplid(), [&](const ActivityData& row, auto& page) {
    if (page.BuyCount < 1) return ERR_ACTIVITY_REWARD_CONDITION;
    if (Has(page.GainedDays, request.day())) return ERR_ACTIVITY_REWARD_HAS_GAIN;
    if (request.day() > DayOfActivity(caller, row.id)) return ERR_ACTIVITY_REWARD_TIME;
    for (const ContinuousrewardgiftData& day : GetConfigDic<ContinuousrewardgiftData>()) {
      if (day.groupId != IntList(row.param)[1] || day.day != request.day()) continue;
      page.GainedDays.push_back(day.day);
      GiveReward(caller.player, day.reward, *reply.mutable_reward());
      return SUCCESSED;
    }
    return ERR_PARAMS;
  });
}

// ----- A reward for each day with a payment

struct RechargeParameters {
  int freeReward, streakReward, streakLength, group;
  explicit RechargeParameters(const ActivityData& row) {
    const CellList<std::string_view> parts(row.param);
    freeReward = Int(parts[0]);
    streakReward = IntList(parts[1])[0];
    streakLength = IntList(parts[1])[1];
    group = Int(parts[2]);
  }
};

struct FreeRewardDay {
  std::map<int, int> days;  // by activity: the game day on which the free reward was taken
};
JSON_FIELDS(FreeRewardDay, days)

const ActivityPage<ContinuousJson> recharge(1010, [](Caller& caller, const ActivityData& row, ContinuousJson& page) {
  const RechargeParameters parameters(row);
  page.StartTime = BeginOfActivity(caller, row.id);
  const int first = static_cast<int>(DayOf(page.StartTime)), today = DayOfActivity(caller, row.id);
  page.ContiDay = 0;
  bool canClaim = false;
  for (const auto& [day, money] : PaidBy(caller).days) {
    if (day < first) continue;
    page.Days[day - first + 1].Money = money;
    ++page.ContiDay;
  }
  for (const ContinuousrechargeData& day : GetConfigDic<ContinuousrechargeData>()) {
    if (day.groupId != parameters.group || day.day != today) continue;
    const ContinuousJson::DayInfo info = page.Days[today];
    canClaim = info.Gained < 1 && info.Money >= day.rechargeNeed;
  }
  page.DailyFreeRewardGained = caller.own.Of<FreeRewardDay>().days[row.id] == static_cast<int>(DayOf(caller.now));
  return canClaim || !page.DailyFreeRewardGained ||
         (!page.ContiDayRewardGained && page.ContiDay >= parameters.streakLength);
});

ErrorCodeEnum ClaimRechargeDay(Caller& caller, const ActivityContiPayGetDayRewardRequest& request,
                               ActivityContiPayGetDayRewardResponse& reply) {
  return ChangePage<ContinuousJson>(caller, request.tplid(), [&](const ActivityData& row, auto& page) {
    if (request.day() != DayOfActivity(caller, row.id)) return ERR_ACTIVITY_REWARD_TIME;
    for (const ContinuousrechargeData& day : GetConfigDic<ContinuousrechargeData>()) {
      if (day.groupId != RechargeParameters(row).group || day.day != request.day()) continue;
      ContinuousJson::DayInfo& info = page.Days[day.day];
      if (info.Gained > 0) return ERR_ACTIVITY_REWARD_HAS_GAIN;
      if (info.Money < day.rechargeNeed) return ERR_ACTIVITY_REWARD_CONDITION;
      info.Gained = 1;
      GiveReward(caller.player, day.reward, *reply.mutable_reward());
      return SUCCESSED;
    }
    return ERR_PARAMS;
  });
}

// ----- The first payment

// Its days are counted from the first payment on.
const ActivityPage<FirstChargeActivityJson> firstCharge(1004, [](Caller& caller, const ActivityData& row,
                                                                 FirstChargeActivityJson& page) {
  const auto& paid = PaidBy(caller).days;
  page.day = paid.empty() ? 0 : static_cast<int>(DayOf(caller.now)) - paid.begin()->first + 1;
  const auto& days = GetConfigDic<ThreedayrechargeData>();
  return std::any_of(days.begin(), days.end(), [&](const ThreedayrechargeData& day) {
    return day.groupId == IntList(row.param)[1] && day.day <= page.day && !Has(page.rewardDays, day.day);
  });
});

ErrorCodeEnum ClaimChargeDay(Caller& caller, const GetThreeDayRechargeRewardRequest& request,
                             GetThreeDayRechargeRewardResponse& reply) {
  return ChangePage<FirstChargeActivityJson>(caller, request.tplid(), [&](const ActivityData& row, auto& page) {
    const int wanted = static_cast<int>(request.day());
    if (Has(page.rewardDays, wanted)) return ERR_ACTIVITY_REWARD_HAS_GAIN;
    if (wanted > page.day) return ERR_ACTIVE_RECHAGRE_DAYS;
    for (const ThreedayrechargeData& day : GetConfigDic<ThreedayrechargeData>()) {
      if (day.groupId != IntList(row.param)[1] || day.day != wanted) continue;
      page.rewardDays.push_back(wanted);
      GiveReward(caller.player, day.reward, *reply.mutable_reward(), day.equipLv);
      return SUCCESSED;
    }
    return ERR_PARAMS;
  });
}

// ----- A fund with milestones

bool IsReached(const Player& player, const FundeventData& row) {
  enum { kGuardianLevel = 1, kExpedition = 2 };
  if (row.type == kGuardianLevel) return static_cast<int>(player.guardianlevel()) >= Int(row.arg);
  return row.type == kExpedition && MainLinePosition(row.arg) <= BestRun(player);
}

const ActivityPage<FundEventActivityJson> fund(1012, [](Caller& caller, const ActivityData& row,
                                                        FundEventActivityJson& page) {
  const auto& rows = GetConfigDic<FundeventData>();
  return std::any_of(rows.begin(), rows.end(), [&](const FundeventData& each) {
    return each.groupId == Int(CellList<std::string_view>(row.param)[1]) && IsReached(caller.player, each) &&
           (!Has(page.reward.free, each.sort) || (page.is_buy && !Has(page.reward.pay, each.sort)));
  });
});

ErrorCodeEnum ClaimMilestone(Caller& caller, const ActivityFundGetRewardRequest& request,
                             ActivityFundGetRewardResponse&) {
  enum { kBoth = 0, kFreeAlone = 1, kPaidAlone = 2 };
  return ChangePage<FundEventActivityJson>(caller, int(request.tplid()), [&](const ActivityData& row, auto& page) {
    const int sort = static_cast<int>(request.sort());
    for (const FundeventData& each : GetConfigDic<FundeventData>()) {
      if (each.groupId != Int(CellList<std::string_view>(row.param)[1]) || each.sort != sort) continue;
      if (!IsReached(caller.player, each)) return ERR_ACTIVITY_REWARD_CONDITION;
      const bool wantsFree = request.type() != kPaidAlone, wantsPaid = request.type() != kFreeAlone;
      if (wantsPaid && !page.is_buy) return ERR_ACTIVITY_REWARD_CONDITION;
      if ((wantsFree && Has(page.reward.free, sort)) || (wantsPaid && Has(page.reward.pay, sort))) {
        return ERR_ACTIVITY_REWARD_HAS_GAIN;
      }
      if (wantsFree) page.reward.free.push_back(sort);
      if (wantsPaid) page.reward.pay.push_back(sort);
      if (wantsFree) GiveReward(caller.player, each.freeReward);
      if (wantsPaid) GiveReward(caller.player, each.paidReward);
      return SUCCESSED;
    }
    return ERR_PARAMS;
  });
}

// ----- A shop

const ActivityPage<ItemShopActivityJson> shop(1009, [](Caller&, const ActivityData&, ItemShopActivityJson&) {
  return false;
});

ErrorCodeEnum BuyGoods(Caller& caller, const BuyActivityShopItemsRequest& request,
                       BuyActivityShopItemsResponse& reply) {
  return ChangePage<ItemShopActivityJson>(caller, request.tplid(), [&](const ActivityData& activity, auto& page) {
    const auto row = GetConfigDic<ShopitemseventData>().Find(request.goodsid());
    constexpr std::uint32_t kMost = 9999;
    if (!row || row->groupId != activity.id || request.count() < 1 || request.count() > kMost) return ERR_PARAMS;
    if (static_cast<int>(caller.player.guardianlevel()) < row->guardianLv) return ERR_ACTIVITY_REWARD_CONDITION;
    auto& counts = page.allShopItemBuyCount;
    auto bought = std::ranges::find(counts, row->id, &ItemShopActivityJson::Bought::tplId);
    if (bought == counts.end()) bought = counts.insert(counts.end(), {row->id, 0});
    const int count = static_cast<int>(request.count());
    if (row->buyLimit > 0 && bought->count + count > row->buyLimit) return ERR_ACTIVITY_REWARD_COMPLETE;
    for (int i = 0; i < count; ++i) {
      if (!Pay(caller.player, row->cost)) return ERR_ITEM_INSUFFICIENT;  // nothing of it counts then
      GiveReward(caller.player, row->reward, *reply.mutable_reward());
    }
    bought->count += count;
    return SUCCESSED;
  });
}
}  // namespace

static const Feature gifts([](Behaviours& on) {
  on.Command<BuyGiftBag>(&BuyOne);
  on.Paid<BuyGiftBag>([](Caller& caller, int activity, NotifyRechargeResponse& reply) {
    ChangePage<TimeGiftActivityJson>(caller, activity, [](const ActivityData&, auto& page) {
      page.isBuy = true;
      return SUCCESSED;
    });
    const auto row = ConfigUtility::GetActivityData(activity);
    GiveAndTell(caller, ConfigUtility::GetGiftbagData(Int(row->param))->reward, *reply.mutable_additem());
  });
  on.Command<BuyManyGiftBag>(&BuyPack);
  on.Paid<BuyManyGiftBag>([](Caller& caller, int bag, NotifyRechargeResponse& reply) {
    CountPack(caller, bag);
    GiveAndTell(caller, ConfigUtility::GetGiftbagData(bag)->reward, *reply.mutable_additem());
  });
  on.Command<BuyContiGift>(&BuyDailyGift);
  on.Paid<BuyContiGift>([](Caller& caller, int activity, NotifyRechargeResponse& reply) {
    ChangePage<ContinuousRewardGiftJson>(caller, activity, [](const ActivityData&, auto& page) {
      ++page.BuyCount;
      return SUCCESSED;
    });
    const auto row = ConfigUtility::GetActivityData(activity);
    GiveAndTell(caller, ConfigUtility::GetGiftbagData(IntList(row->param)[0])->reward, *reply.mutable_additem());
  });
  on.Command<ActivityContiGiftGetDayReward>(&ClaimGiftDay);

  on.Command<ActivityContiPayGetDayReward>(&ClaimRechargeDay);
  on.Command<ActivityContiPayGetDailyReward>([](Caller& caller, const ActivityContiPayGetDailyRewardRequest& request,
                                                ActivityContiPayGetDailyRewardResponse& reply) {
    return ChangePage<ContinuousJson>(caller, request.tplid(), [&](const ActivityData& row, auto& page) {
      if (page.DailyFreeRewardGained) return ERR_ACTIVITY_REWARD_HAS_GAIN;
      page.DailyFreeRewardGained = true;
      caller.own.Of<FreeRewardDay>().days[row.id] = static_cast<int>(DayOf(caller.now));
      const auto reward = ConfigUtility::GetCommonrewardData(RechargeParameters(row).freeReward);
      GiveReward(caller.player, reward->reward, *reply.mutable_reward());
      return SUCCESSED;
    });
  });
  on.Command<ActivityContiPayGetContiReward>([](Caller& caller, const ActivityContiPayGetContiRewardRequest& request,
                                                ActivityContiPayGetContiRewardResponse& reply) {
    return ChangePage<ContinuousJson>(caller, request.tplid(), [&](const ActivityData& row, auto& page) {
      if (page.ContiDayRewardGained) return ERR_ACTIVITY_REWARD_HAS_GAIN;
      if (page.ContiDay < RechargeParameters(row).streakLength) return ERR_ACTIVITY_CONTI_DAY_LESS;
      page.ContiDayRewardGained = true;
      const auto reward = ConfigUtility::GetCommonrewardData(RechargeParameters(row).streakReward);
      GiveReward(caller.player, reward->reward, *reply.mutable_reward());
      return SUCCESSED;
    });
  });
  on.Command<GetThreeDayRechargeReward>(&ClaimChargeDay);

  on.Command<ActivityFundBuy>(
      [](Caller& caller, const ActivityFundBuyRequest& request, ActivityFundBuyResponse& reply) {
        const int id = static_cast<int>(request.tplid());
        return ChangePage<FundEventActivityJson>(caller, id, [&](const ActivityData& row, auto& page) {
          if (page.is_buy) return ERR_ACTIVITY_REWARD_COMPLETE;
          reply.set_param(OpenOrder<ActivityFundBuy>(caller, id, Int(CellList<std::string_view>(row.param)[0])));
          return SUCCESSED;
        });
      });
  on.Paid<ActivityFundBuy>([](Caller& caller, int activity, NotifyRechargeResponse&) {
    ChangePage<FundEventActivityJson>(caller, activity, [](const ActivityData&, auto& page) {
      page.is_buy = true;
      return SUCCESSED;
    });
  });
  on.Command<ActivityFundGetReward>(&ClaimMilestone);
  on.Command<BuyActivityShopItems>(&BuyGoods);
});

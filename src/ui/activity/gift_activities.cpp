#include <algorithm>
#include <vector>

#include "config/rules/gift_bags.h"
#include "config/tables/continuousrewardgift.h"
#include "config/tables/rechargegoods.h"
#include "config/text_reference.h"
#include "config/texts/activity.h"
#include "config/texts/recharge.h"
#include "core/common/screens/helppopview.h"
#include "net/activity_purchases.h"
#include "net/commands/shop.h"
#include "net/commands/task.h"
#include "net/messages/shop.pb.h"
#include "net/messages/task.pb.h"
#include "session/sdk_interface.h"
#include "ui/activity/activity_panel.h"
#include "ui/activity/activity_rows.h"
#include "ui/framework/lists.h"
#include "ui/login/pay.h"
#include "ui/rewards/rewards.h"

// Gifts for money, for items and for nothing.

namespace {
template <class Request>
Request Purchase(int activity) {
  Request request;
  request.set_tplid(static_cast<std::uint32_t>(activity));
  request.set_paysdk(static_cast<std::uint32_t>(SdkInterface::Instance().GetPayLogicId()));
  return request;
}
}  // namespace

// One gift, for a short time.
class TimeGiftActivity final : public BannerPanel {
 public:
  Picture gift{*this, "gift", "Event|giftBox"};
  ItemCells contents{*this, "contents", {170, 170}, 20};
  PanelOf<GiftPrice> price{*this, "price"};
  Text saleText{*this, "saleText"};  // the old price stands on the button, struck through
  Picture saleLine{*this, "saleLine", "Ui|white"};
  Text cancellation{*this, "cancellation", Lang::Recharge::UnsubscribeHint};
  Button cancellationNotice{*this, "cancellationNotice", Lang::Recharge::UnsubscribeTitle,
                            &TimeGiftActivity::ShowNotice};

 private:
  const GiftbagData& Bag() const { return *ConfigUtility::GetGiftbagData(Int(Row().param)); }

  void Renew() override {
    ShowBanner(Row().activityName, Row().activityInfo);
    constexpr int kChannelWithCancellations = 2;
    const bool canCancel = SdkInterface::Instance().channelId() == kChannelWithCancellations;
    cancellation.Show(canCancel);
    cancellationNotice.Show(canCancel);
    contents.ShowItems(Bag().rewardShow);
    const bool isBought = PageData<TimeGiftActivityJson>().isBuy;
    price->Show(Bag(), Utility::GetLangValueByLine(Row().activityName), isBought, [this] { Buy(); });
    const bool isOnSale = !isBought && Bag().type == ActivityBag::kMoney && Bag().isRebate == 1;
    saleText.Show(isOnSale);
    saleLine.Show(isOnSale);
    if (isOnSale) {
      const auto goods = ConfigUtility::GetRechargegoodsData(Int(Bag().typeArg));
      saleText.Set(Utility::GetLangValueByLine(goods->saleMoneyText));
    }
  }

  std::string TimeText() const override {
    return IntList(Row().existenceTime)[0] == 0 ? std::string() : BannerPanel::TimeText();
  }

  void ShowNotice() {
    OpenScreen(Screens::HelpPopView{.text = Lang::Recharge::UnsubscribeContent.Get(),
                                    .title = Lang::Recharge::UnsubscribeTitle.Get()});
  }

  void Buy() { Send<BuyGiftBag>(Purchase<BuyGiftBagRequest>(Id()), &TimeGiftActivity::OnReply); }
  void OnReply(const BuyGiftBagResponse& reply) {
    if (Bag().type != ActivityBag::kMoney) {
      MarkBought();
      return RevealRewards(reply.reward());
    }
    if (reply.costtype() != ActivityBag::kMoney || reply.param().empty()) return;
    Pay::Instance().StartPayWithParam(reply.param(), [self = Weak(this)](const Purchased& purchased) {
      if (self) self->MarkBought();
      ShowRewardList(ItemsOf(purchased));
    });
  }
  void MarkBought() { Keep(TimeGiftActivityJson{.isBuy = true}); }
};
REGISTER_COMPONENT(TimeGiftActivity);

// ---------------------------------------------------------------------------------------------------------------------

class ManyGiftNode final : public UiPart {
 public:
  Picture card{*this, "card", "Ui|card"};
  Text name{*this, "name"};
  ItemCells contents{*this, "contents", {124, 124}, 12};
  Text left{*this, "left"};
  PanelOf<GiftPrice> price{*this, "price"};

  void Show(const GiftbagData& bag, int bought, std::function<void()> onBuy) {
    const std::string_view title = Utility::GetLangValueByLine(bag.name);
    const int rest = bag.limitNum - bought;
    GetObject().name = "pack" + std::to_string(bag.id);
    name.Set(title);
    contents.ShowItems(bag.rewardShow);
    left.Set(bag.limitNum < 1 ? std::string() : Format(Lang::Activity::PurchasesLeft.Get(), std::max(rest, 0)));
    price->Show(bag, title, bag.limitNum > 0 && rest < 1, std::move(onBuy));
  }
};
REGISTER_COMPONENT(ManyGiftNode);

// A set of packs, each with a price and a limit of its own.
class ManyGiftActivity final : public BannerPanel {
 public:
  GridList<ManyGiftNode> packs{*this, "packs", {440, 500}, 20};

 private:
  void Renew() override {
    ShowBanner(Row().activityName, Row().activityInfo);
    bags_.clear();
    for (const int id : IntList(Row().param)) bags_.push_back(id);
    packs.growth = 1.3f;
    packs.Renew(static_cast<int>(bags_.size()), [this](ManyGiftNode& node, int i) {
      const int id = bags_[i];
      node.Show(*ConfigUtility::GetGiftbagData(id), PageData<ManyGiftActivityJson>()[id], [this, id] { Buy(id); });
    });
  }

  void Buy(int bag) {
    auto request = Purchase<BuyManyGiftBagRequest>(Id());
    request.set_bagid(static_cast<std::uint32_t>(bag));
    Send<BuyManyGiftBag>(std::move(request), &ManyGiftActivity::OnReply);
  }
  void OnReply(const BuyManyGiftBagResponse& reply, const BuyManyGiftBagRequest& request) {
    const int bag = static_cast<int>(request.bagid());
    if (ConfigUtility::GetGiftbagData(bag)->type != ActivityBag::kMoney) {
      CountBought(bag);
      return RevealRewards(reply.reward());
    }
    if (reply.costtype() != ActivityBag::kMoney || reply.param().empty()) return;
    const int count = PageData<ManyGiftActivityJson>()[bag] + 1;
    Pay::Instance().StartPayWithParam(reply.param(), [self = Weak(this), bag, count](const Purchased& purchased) {
      if (self) self->SetBought(bag, count);
      ShowRewardList(ItemsOf(purchased));
    });
  }
  void CountBought(int bag) { SetBought(bag, PageData<ManyGiftActivityJson>()[bag] + 1); }
  // A payment's answer may bring the count already.
  void SetBought(int bag, int count) {
    auto counts = PageData<ManyGiftActivityJson>();
    counts[bag] = count;
    Keep(counts);
  }

  std::vector<int> bags_;
};
REGISTER_COMPONENT(ManyGiftActivity);

// ---------------------------------------------------------------------------------------------------------------------

// A gift that is bought once and then brings something each day. Days that were missed wait.
class ContinuousRewardActivity final : public BannerPanel {
 public:
  Text label{*this, "label", Lang::Activity::GiftDailyHint};
  ItemCells contents{*this, "contents", {116, 116}, 14};
  PanelOf<GiftPrice> price{*this, "price"};
  RowList<DayRewardRow> days{*this, "days", DayRewardRow::kHeight};

  ContinuousRewardActivity() { contents.centred = false; }

 private:
  const GiftbagData& Bag() const { return *ConfigUtility::GetGiftbagData(IntList(Row().param)[0]); }

  void Renew() override {
    ShowBanner(Row().activityAdInfo, Row().activityInfo);
    contents.ShowItems(Bag().rewardShow);
    const bool isBought = PageData<ContinuousRewardGiftJson>().BuyCount > 0;
    price->Show(Bag(), Utility::GetLangValueByLine(Row().activityAdInfo), isBought, [this] { Buy(); });
    rows_.clear();
    for (const ContinuousrewardgiftData& row : GetConfigDic<ContinuousrewardgiftData>()) {
      if (row.groupId == IntList(Row().param)[1]) rows_.push_back(&row);
    }
    std::ranges::stable_sort(rows_, {}, &ContinuousrewardgiftData::day);
    days.Renew(static_cast<int>(rows_.size()), [this](DayRewardRow& cell, int i) {
      const ContinuousrewardgiftData& row = *rows_[i];
      cell.Show({.day = row.day,
                 .rewards = GetRewardItems(row.rewardShow),
                 .state = StateOf(row.day),
                 .onClaim = [this, day = row.day] { Claim(day); }});
    });
  }

  DayRewardRow::State StateOf(int day) const {
    const auto data = PageData<ContinuousRewardGiftJson>();
    using enum DayRewardRow::State;
    if (data.BuyCount < 1) return Locked;
    if (std::ranges::find(data.GainedDays, day) != data.GainedDays.end()) return Claimed;
    return TodayOf(data.StartTimeUnix) >= day ? Claimable : Locked;
  }

  void Buy() { Send<BuyContiGift>(Purchase<BuyContiGiftRequest>(Id()), &ContinuousRewardActivity::OnReply); }
  void OnReply(const BuyContiGiftResponse& reply) {
    if (reply.costtype() == ActivityBag::kItems || reply.param().empty()) {
      MarkBought();
      return ShowRewardList(RewardItems{GetRewardItems(Bag().rewardShow)});
    }
    if (reply.costtype() != ActivityBag::kMoney) return;
    Pay::Instance().StartPayWithParam(reply.param(), [self = Weak(this)](const Purchased& purchased) {
      if (self) self->MarkBought();
      const bool hasServant = !purchased.reward().servantitemlist().empty();
      hasServant ? RevealRewards(purchased.reward()) : ShowRewardList(ItemsOf(purchased));
    });
  }
  void MarkBought() {
    auto data = PageData<ContinuousRewardGiftJson>();
    data.BuyCount = 1;
    Keep(data);
  }

  void Claim(int day) {
    ActivityContiGiftGetDayRewardRequest request;
    request.set_tplid(Id());
    request.set_day(day);
    Send<ActivityContiGiftGetDayReward>(std::move(request), &ContinuousRewardActivity::OnClaimed);
  }
  void OnClaimed(const ActivityContiGiftGetDayRewardResponse& reply,
                 const ActivityContiGiftGetDayRewardRequest& request) {
    auto data = PageData<ContinuousRewardGiftJson>();
    data.GainedDays.push_back(static_cast<int>(request.day()));
    Keep(data);
    RevealRewards(reply.reward());
  }

  std::vector<const ContinuousrewardgiftData*> rows_;
};
REGISTER_COMPONENT(ContinuousRewardActivity);

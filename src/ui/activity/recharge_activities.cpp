/*
 * Draws three pages that reward paying players and claims their gifts from the server. On each,
 * Renew splits the config row's param into ids, gathers the table rows of that group in rows_, and
 * then lets a list fill its views by index from rows_, so the gathering has to come before the
 * list is renewed. Pressing a claim sends a request with the activity's Id(), and the handler
 * passed to Send gets the reply. The two recharge pages then change a copy of the page's data and
 * hand it to Keep, while the fund asks the hub for an update.
 */
#include <algorithm>
#include <vector>

#include "config/tables/commonreward.h"
#include "config/tables/continuousrecharge.h"
#include "config/tables/fundevent.h"
#include "config/tables/rechargegoods.h"
#include "config/tables/threedayrecharge.h"
#include "config/text_reference.h"
#include "config/texts/activity.h"
#include "config/texts/picture.h"
#include "config/texts/recharge.h"
#include "core/common/screens/helppopview.h"
#include "core/common/screens/servanttipview.h"
#include "core/common/screens/shopview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/activity_purchases.h"
#include "net/commands/shop.h"
#include "net/commands/task.h"
#include "net/messages/shop.pb.h"
#include "net/messages/task.pb.h"
#include "player/rules/equipment.h"
#include "player/rules/functions.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/activity/activity_panel.h"
#include "ui/activity/activity_rows.h"
#include "ui/framework/lists.h"
#include "ui/login/pay.h"
#include "ui/rewards/levelled_rewards.h"
#include "ui/rewards/rewards.h"

// What rewards those who pay.

namespace {
// A linear search that serves differently typed lists of numbers: the days of the first charge and
// both claim lists of the fund. An empty list gives false.
template <class List>
bool Has(const List& list, int value) {
  return std::ranges::find(list, value) != list.end();
}
}  // namespace

// A reward for each day on which the player tops up, on that day alone, a larger one for several such days, and a free
// one every day.
class ContinuousRechargeActivity final : public BannerPanel {
 public:
  Picture freeCard{*this, "freeCard", "Ui|card"};
  ItemCells freeRewards{*this, "freeRewards", {108, 108}, 12};
  Button free{*this, "free", Lang::Activity::DailyFreeGift, &ContinuousRechargeActivity::ClaimFree};
  Picture freeMark{*this, "freeMark", "Ui|dot"};
  Picture freeTaken{*this, "freeTaken"};
  Picture streakCard{*this, "streakCard", "Ui|card"};
  Text streakDays{*this, "streakDays"};
  Text streakInfo{*this, "streakInfo"};
  ItemCells streakRewards{*this, "streakRewards", {108, 108}, 12};
  Button streak{*this, "streak", Lang::Activity::Claim, &ContinuousRechargeActivity::ClaimStreak};
  RowList<DayRewardRow> days{*this, "days", DayRewardRow::kHeight};

 private:
  // What the activity's param cell holds: two reward ids, the number of days that the streak
  // needs, and the group that picks the rows of the day list.
  struct Parameters {
    int freeReward = 0, streakReward = 0, streakLength = 0, group = 0;
  };
  Parameters Cell() const {
    // The cell has three parts, and the middle one is itself a list: the streak's reward first,
    // its length second. The config row has to carry all four numbers, since they are read by
    // position.
    const CellList<std::string_view> parts(Row().param);
    const IntList streak(parts[1]);
    return {Int(parts[0]), streak[0], streak[1], Int(parts[2])};
  }

  void Renew() override {
    const Parameters cell = Cell();
    const auto data = PageData<ContinuousJson>();
    ShowBanner(Row().activityAdInfo, Row().activityInfo);

    freeRewards.ShowItems(ConfigUtility::GetCommonrewardData(cell.freeReward)->rewardShow);
    // The dot and the button show until the free gift is taken, then the sprite takes their place.
    // One flag drives all three, so they can't disagree.
    freeMark.Show(!data.DailyFreeRewardGained);
    freeTaken.Set(GetApp().assets.LoadSprite(Lang::Picture::DailyScore.Get()));
    freeTaken.Show(data.DailyFreeRewardGained);
    free.Show(!data.DailyFreeRewardGained);

    streakRewards.ShowItems(ConfigUtility::GetCommonrewardData(cell.streakReward)->rewardShow);
    streakDays.Set(Format(Lang::Activity::RechargeStreak.Get(), data.ContiDay));
    streakInfo.Set(Format(Lang::Activity::RechargeStreakGoal.Get(), cell.streakLength));
    // Unlike the free button this one stays in sight after the claim and only changes its text.
    // Whether it can be pressed comes from the same test that ClaimStreak makes.
    streak.SetText((data.ContiDayRewardGained ? Lang::Activity::Claimed : Lang::Activity::Claim).Get());
    streak->interactable = CanClaimStreak();

    // Renew can run many times on one page, so the old pointers go first; otherwise each run would
    // add the days once more.
    rows_.clear();
    for (const ContinuousrechargeData& row : GetConfigDic<ContinuousrechargeData>()) {
      if (row.groupId == cell.group) rows_.push_back(&row);
    }
    // The table's own order isn't relied on. Rows with the same day would keep the order that they
    // have in the table.
    std::ranges::stable_sort(rows_, {}, &ContinuousrechargeData::day);
    // The callback looks rows up by index in rows_, so a change to rows_ has to be followed by a
    // renewal of this list.
    days.Renew(static_cast<int>(rows_.size()), [this](DayRewardRow& view, int i) {
      const ContinuousrechargeData& row = *rows_[i];
      // A local copy that isn't const, because Days is indexed on it. Whatever happens to it here
      // doesn't reach the kept data.
      auto record = PageData<ContinuousJson>();
      const ContinuousJson::DayInfo& day = record.Days[row.day];
      // The note shows what the day needs beside what was paid on it. The claim captures the day's
      // number by value, so it doesn't depend on the row's index later.
      view.Show({.day = row.day,
                 .isToday = TodayOf(record.StartTime) == row.day,
                 .rewards = GetRewardItems(row.rewardShow),
                 .note = Format(Lang::Activity::RechargeOfDay.Get(), row.rechargeNeed, day.Money),
                 .state = StateOf(record, row, day),
                 .onClaim = [this, number = row.day] { ClaimDay(number); }});
    });
  }

  // The order of the tests matters. A claimed day stays Claimed after it has passed; any other day
  // that isn't today is Waiting, whether past or to come, and only today looks at the money. With
  // today 3 and a need of 10, day 3 is Recharge at 6 and Claimable at 10, while an unclaimed day 2
  // is Waiting even if 10 was paid on it.
  static DayRewardRow::State StateOf(const ContinuousJson& data, const ContinuousrechargeData& row,
                                     const ContinuousJson::DayInfo& day) {
    using enum DayRewardRow::State;
    if (day.Gained > 0) return Claimed;
    if (TodayOf(data.StartTime) != row.day) return Waiting;
    return day.Money >= row.rechargeNeed ? Claimable : Recharge;
  }

  // Reaching the length is enough and passing it does no harm: with a streakLength of 5, a
  // ContiDay of 5 or 7 can claim, 4 can't. Once the reward is gained the answer stays false.
  bool CanClaimStreak() const {
    const auto data = PageData<ContinuousJson>();
    return !data.ContiDayRewardGained && data.ContiDay >= Cell().streakLength;
  }

  // The flag is read again at the press, so a press that comes after the gift is marked as gained
  // sends nothing.
  void ClaimFree() {
    if (PageData<ContinuousJson>().DailyFreeRewardGained) return;
    ActivityContiPayGetDailyRewardRequest request;
    request.set_tplid(Id());
    Send<ActivityContiPayGetDailyReward>(std::move(request), &ContinuousRechargeActivity::OnFreeClaimed);
  }
  void OnFreeClaimed(const ActivityContiPayGetDailyRewardResponse& reply) {
    ShowRewardList(reply.reward());
    // The reply is used for the reward alone, so the flag is set here. data is a copy, and without
    // Keep the change would end with this method.
    auto data = PageData<ContinuousJson>();
    data.DailyFreeRewardGained = true;
    Keep(data);
  }

  void ClaimStreak() {
    // Repeats the button's own test on the data of this moment, which may be newer than what was
    // drawn.
    if (!CanClaimStreak()) return;
    ActivityContiPayGetContiRewardRequest request;
    request.set_tplid(Id());
    Send<ActivityContiPayGetContiReward>(std::move(request), &ContinuousRechargeActivity::OnStreakClaimed);
  }
  void OnStreakClaimed(const ActivityContiPayGetContiRewardResponse& reply) {
    ShowRewardList(reply.reward());
    auto data = PageData<ContinuousJson>();
    data.ContiDayRewardGained = true;
    Keep(data);
  }

  // The day goes into the request and isn't stored in the page; OnDayClaimed reads it back from
  // there, so several claims under way can't be mixed up.
  void ClaimDay(int day) {
    ActivityContiPayGetDayRewardRequest request;
    request.set_tplid(Id());
    request.set_day(day);
    Send<ActivityContiPayGetDayReward>(std::move(request), &ContinuousRechargeActivity::OnDayClaimed);
  }
  void OnDayClaimed(const ActivityContiPayGetDayRewardResponse& reply,
                    const ActivityContiPayGetDayRewardRequest& request) {
    auto data = PageData<ContinuousJson>();
    // StateOf takes any Gained above 0 as claimed, so 1 is enough to turn the row to Claimed.
    data.Days[static_cast<int>(request.day())].Gained = 1;
    Keep(data);
    RevealRewards(reply.reward());
  }

  // Borrowed from the config table, not owned. Refilled by Renew, in order of day.
  std::vector<const ContinuousrechargeData*> rows_;
};
REGISTER_COMPONENT(ContinuousRechargeActivity);

// ---------------------------------------------------------------------------------------------------------------------

// The first payment brings gifts on the days after it.
class FirstChargeActivity final : public BannerPanel {
 public:
  RowList<DayRewardRow> days{*this, "days", DayRewardRow::kHeight};
  Text hint{*this, "hint", Lang::Activity::FirstChargeHint};
  Button shop{*this, "shop", Lang::Activity::GoRecharge, &FirstChargeActivity::OpenShop};
  Button preview{*this, "preview", Lang::Activity::RewardPreview, &FirstChargeActivity::ShowPreview};
  Text cancellation{*this, "cancellation", Lang::Recharge::UnsubscribeHint};
  Button cancellationNotice{*this, "cancellationNotice", Lang::Recharge::UnsubscribeTitle,
                            &FirstChargeActivity::ShowNotice};

 private:
  void Renew() override {
    ShowBanner(Row().activityAdInfo, Row().activityInfo);
    // Both the line on unsubscribing and the button that explains it are shown on this one channel
    // and hidden on the others.
    constexpr int kChannelWithCancellations = 2;
    const bool canCancel = SdkInterface::Instance().channelId() == kChannelWithCancellations;
    cancellation.Show(canCancel);
    cancellationNotice.Show(canCancel);
    // ShowPreview reads two numbers from uiParam, so without them there must be no button to call
    // it.
    preview.Show(!Row().uiParam.empty());
    // The hint to pay stands as long as the count of days is below 1, which is also when no gift
    // can be claimed yet if the rows start at day 1.
    hint.Show(PageData<FirstChargeActivityJson>().day < 1);
    rows_.clear();
    for (const ThreedayrechargeData& row : GetConfigDic<ThreedayrechargeData>()) {
      // The group is the second number of param. The rows keep the table's order here, as nothing
      // sorts them.
      if (row.groupId == IntList(Row().param)[1]) rows_.push_back(&row);
    }
    days.Renew(static_cast<int>(rows_.size()), [this](DayRewardRow& view, int i) {
      const ThreedayrechargeData& row = *rows_[i];
      const auto data = PageData<FirstChargeActivityJson>();
      using enum DayRewardRow::State;
      // Claimed is tested first, then whether the day has come. Days that have passed stay
      // claimable, unlike those of the continuous recharge: with data.day 2 and rewardDays holding
      // 1, day 1 is Claimed, day 2 Claimable and day 3 Waiting. With rewardDays empty, days 1 and
      // 2 are both Claimable.
      view.Show({.day = row.day,
                 .rewards = LevelledRewards(row.rewardShow, row.equipLv),
                 .state = Has(data.rewardDays, row.day) ? Claimed
                          : data.day >= row.day         ? Claimable
                                                        : Waiting,
                 .onClaim = [this, day = row.day] { Claim(day); }});
    });
  }

  void OpenShop() { OpenScreen(Screens::ShopView()); }
  void ShowNotice() {
    OpenScreen(Screens::HelpPopView{.text = Lang::Recharge::UnsubscribeContent.Get(),
                                    .title = Lang::Recharge::UnsubscribeTitle.Get()});
  }

  // The greatest of the gifts: a servant, or a piece of equipment as good as what the hero wears.
  void ShowPreview() {
    // The first number of uiParam tells the kind, the second is the id of the thing shown. Any
    // other kind opens nothing.
    enum { kServant = 1, kEquipment = 2 };
    const IntList what(Row().uiParam);
    if (what[0] == kEquipment) {
      const AvatarData& hero = *User().playerInfo.selectAvatar();
      Item gear(what[1], 1, {.level = AverageGearLevel(hero)});
      ShowItemTip(gear);
    } else if (what[0] == kServant) {
      ServantData servant;
      servant.tplId = what[1];
      servant.level = 1;
      OpenScreen(Screens::ServantTipView{.servant = &servant});
    }
  }

  void Claim(int day) {
    GetThreeDayRechargeRewardRequest request;
    request.set_tplid(Id());
    request.set_day(static_cast<std::uint32_t>(day));
    Send<GetThreeDayRechargeReward>(std::move(request), &FirstChargeActivity::OnClaimed);
  }
  // The day comes from the request, since the reply is read for the reward alone. Adding it to
  // rewardDays is what makes Renew show the day as Claimed.
  void OnClaimed(const GetThreeDayRechargeRewardResponse& reply, const GetThreeDayRechargeRewardRequest& request) {
    auto data = PageData<FirstChargeActivityJson>();
    data.rewardDays.push_back(static_cast<int>(request.day()));
    Keep(data);
    RevealRewards(reply.reward());
  }

  // Pointers into the config table, not owned; Renew fills them anew.
  std::vector<const ThreedayrechargeData*> rows_;
};
REGISTER_COMPONENT(FirstChargeActivity);

// ---------------------------------------------------------------------------------------------------------------------

// What a milestone of the fund brings: something for everybody, and more for those who bought it.
class FundEventRewardItem final : public UiPart {
 public:
  static constexpr float kHeight = 136;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Text level{*this, "level"};
  ItemCells free{*this, "free", {108, 108}};
  Picture freeTaken{*this, "freeTaken", "Ui|tick"};
  ItemCells paid{*this, "paid", {108, 108}};
  Picture paidTaken{*this, "paidTaken", "Ui|tick"};
  Picture lock{*this, "lock", "Ui|lock"};
  // The button's handler is fixed when the row is built, so it passes the press on to whatever
  // onClaim holds at that moment. That lets one row view serve another milestone later.
  Button claim{*this, "claim", [](FundEventRewardItem& item) { item.onClaim(); }};
  Text locked{*this, "locked", Lang::Activity::FundLocked};
  Picture done{*this, "done"};

  // Fill sets this for each row that it shows. Calling it while empty would throw, so a row must
  // not be pressed before it is filled.
  std::function<void()> onClaim;
};
REGISTER_COMPONENT(FundEventRewardItem);

// Milestones with a free and a paid side, where buying the fund unlocks the paid one. One button
// per milestone serves both sides, and Fill works out which of them a press asks for.
class FundEventActivity final : public BannerPanel {
 public:
  Text freeLabel{*this, "freeLabel", Lang::Activity::Free};
  Text paidLabel{*this, "paidLabel"};
  RowList<FundEventRewardItem> milestones{*this, "milestones", FundEventRewardItem::kHeight};
  Button buy{*this, "buy", " ", &FundEventActivity::Buy};

 private:
  // The values go to the server as the request's type and are turned back into a Part in
  // OnClaimed, so the numbers must not be changed on this side alone.
  enum class Part { Both = 0, Free = 1, Paid = 2 };  // of a claim

  void Renew() override {
    ShowBanner(Row().activityAdInfo, Row().activityInfo);
    // The first part is the id of the goods to buy, which gives the price on the button; the
    // second is the group of the milestones.
    const CellList<std::string_view> parts(Row().param);
    const bool isBought = PageData<FundEventActivityJson>().is_buy;
    const auto price = ConfigUtility::GetRechargegoodsData(Int(parts[0]));
    buy.SetText(isBought ? Lang::Activity::Bought.Get() : Utility::GetLangValueByLine(price->moneyText));
    buy->interactable = !isBought;
    paidLabel.Set(Utility::GetLangValueByLine(Row().activityName));
    rows_.clear();
    for (const FundeventData& row : GetConfigDic<FundeventData>()) {
      if (row.groupId == Int(parts[1])) rows_.push_back(&row);
    }
    // sort does more than order the rows: it is also the milestone's key in claims and in the
    // lists of what was taken, so it should be unique within a group.
    std::ranges::stable_sort(rows_, {}, &FundeventData::sort);
    milestones.Renew(static_cast<int>(rows_.size()),
                     [this](FundEventRewardItem& item, int i) { Fill(item, *rows_[i]); });
  }

  // What arg means depends on the type: a level to reach, or a place on the main line that the
  // best run must have reached or passed. At guardian level 9 an arg of 10 isn't reached, at 10 it
  // is. A type other than these two is never reached.
  static bool IsReached(const FundeventData& row) {
    enum { kGuardianLevel = 1, kExpedition = 2 };
    const UserInfoManager& user = User();
    if (row.type == kGuardianLevel) return user.guardianData.guardianLevel >= Int(row.arg);
    return row.type == kExpedition && MainLinePosition(row.arg) <= user.bestRun;
  }

  void Fill(FundEventRewardItem& item, const FundeventData& row) {
    const auto data = PageData<FundEventActivityJson>();
    const bool isReached = IsReached(row);
    const bool isFreeTaken = Has(data.reward.free, row.sort), isPaidTaken = Has(data.reward.pay, row.sort);
    item.GetObject().name = "milestone" + std::to_string(row.sort);
    const MainLine stage = MainLinePosition(row.arg);
    item.level.Set(row.type == 2 ? Format(Lang::Activity::FundRogueChapter.Get(), stage.grade, stage.stage)
                                 : Format(Lang::Activity::FundGuardianLevel.Get(), row.arg));
    item.free.ShowItems(row.freeReward);
    item.paid.ShowItems(row.paidReward);
    item.freeTaken.Show(isFreeTaken);
    item.paidTaken.Show(isPaidTaken);
    item.lock.Show(!data.is_buy);
    // A milestone whose free side was taken counts as open even if IsReached says no. Done needs
    // both sides, so a player who hasn't bought the fund keeps the button after the free claim,
    // with the text ClaimMore.
    const bool isDone = isFreeTaken && isPaidTaken, isOpen = isReached || isFreeTaken;
    item.claim.Show(isOpen && !isDone);
    item.claim.SetText((isFreeTaken ? Lang::Activity::ClaimMore : Lang::Activity::ClaimReward).Get());
    item.locked.Show(!isOpen);
    item.done.Set(GetApp().assets.LoadSprite(Lang::Picture::DailyScore.Get()));
    item.done.Show(isDone);
    // The paid side needs the purchase, the milestone and no earlier claim. The lock above follows
    // the purchase alone.
    const bool canHavePaid = data.is_buy && isReached && !isPaidTaken;
    // The flags are those of this drawing, so the row has to be filled again before a purchase or
    // a claim changes what a press does. row is the config table's own row, not an element of
    // rows_, so clearing rows_ leaves it valid.
    item.onClaim = [this, &row, isFreeTaken, canHavePaid] {
      // The free side is gone and the paid one can't be had yet: a tip is shown and nothing is
      // sent.
      if (isFreeTaken && !canHavePaid) return ScreenManager::Instance().ShowTip(Lang::Activity::FundNotReadyTip.Get());
      // Reached without a purchase gives Free (1). Buying the fund afterwards gives Paid (2) for
      // the same milestone. Bought with neither side taken gives Both (0), so one press brings
      // everything.
      Claim(row.sort, !canHavePaid ? Part::Free : isFreeTaken ? Part::Paid : Part::Both);
    };
  }

  void Claim(int milestone, Part part) {
    ActivityFundGetRewardRequest request;
    request.set_tplid(static_cast<std::uint32_t>(Id()));
    request.set_sort(static_cast<std::uint32_t>(milestone));
    request.set_type(static_cast<std::uint32_t>(part));
    Send<ActivityFundGetReward>(std::move(request), &FundEventActivity::OnClaimed);
  }
  // The reply's content isn't used. What was won is put together from the config row and from the
  // part that the request asked for.
  void OnClaimed(const ActivityFundGetRewardResponse&, const ActivityFundGetRewardRequest& request) {
    const Part part{static_cast<int>(request.type())};
    // rows_ may have been filled anew since the request went out, so the milestone is looked up
    // again by its key. If it isn't there, no tips appear, but the hub is still updated.
    const auto row = std::ranges::find(rows_, static_cast<int>(request.sort()), &FundeventData::sort);
    if (row != rows_.end()) {
      RewardItems won;
      // Testing for the other part lets Both pass the two lines: the free items go in first, the
      // paid ones after them.
      if (part != Part::Paid) std::ranges::move(GetRewardItems((*row)->freeReward), std::back_inserter(won.items));
      if (part != Part::Free) std::ranges::move(GetRewardItems((*row)->paidReward), std::back_inserter(won.items));
      ShowRewardTips(won, 1.2f);
    }
    // Nothing is changed in the page's own data here, so the ticks for this claim wait for the
    // hub's update.
    UpdateHub();
  }

  // Buying takes two steps: the server makes an order for the chosen payment SDK, then OnOrder
  // starts the payment with the param from its reply.
  void Buy() {
    ActivityFundBuyRequest request;
    request.set_tplid(static_cast<std::uint32_t>(Id()));
    request.set_paysdk(static_cast<std::uint32_t>(SdkInterface::Instance().GetPayLogicId()));
    Send<ActivityFundBuy>(std::move(request), &FundEventActivity::OnOrder);
  }
  void OnOrder(const ActivityFundBuyResponse& reply) {
    // The id is copied into the callback instead of this, so the callback doesn't touch the page,
    // which may be closed by the time the payment ends.
    Pay::Instance().StartPayWithParam(reply.param(), [activity = Id()](const Purchased&) { UpdateHubOf(activity); });
  }

  // Not owned. OnClaimed searches it too, so it has to stay filled between drawings.
  std::vector<const FundeventData*> rows_;
};
REGISTER_COMPONENT(FundEventActivity);

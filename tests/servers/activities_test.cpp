#include <gtest/gtest.h>

#include "asking_player.h"
#include "net/activity_purchases.h"
#include "net/activity_records.h"
#include "net/commands/shop.h"
#include "net/commands/social.h"
#include "net/commands/task.h"
#include "net/commands/trial.h"
#include "net/messages/shop.pb.h"
#include "net/messages/social.pb.h"
#include "net/messages/task.pb.h"
#include "net/messages/trial.pb.h"

namespace {
constexpr std::uint64_t kDay = 86400;
enum {
  kLogin = 1,
  kWeek = 2,
  kDraw = 4,
  kFirst = 6,
  kRecharge = 7,
  kFund = 8,
  kFlash = 9,
  kPacks = 10,
  kShop = 11,
  kGift = 12
};

class ActivitiesTest : public AskingPlayer {
 protected:
  ActivitiesTest() { Ask<GetActivityInfo>(); }

  const Messages::ActivityInfo* Find(int id) {
    Ask<GetActivityInfo>();
    return FindIn(player_.activitylist(), &Messages::ActivityInfo::tplid, id);
  }
  template <class Record>
  Record Page(int id) {
    Record record{};
    const Messages::ActivityInfo* info = Find(id);
    EXPECT_TRUE(info && ReadJson(info->info(), record));
    return record;
  }
  template <class C>
  typename C::Request About(int activity) {
    typename C::Request request;
    request.set_tplid(activity);
    return request;
  }
  // Nobody takes money here, so the order comes with the next question.
  NotifyRechargeResponse Receive() {
    NotifyRechargeResponse reply;
    EXPECT_EQ(Ask<NotifyRecharge>({}, reply), SUCCESSED);
    return reply;
  }

  ErrorCodeEnum ClaimLogin(std::uint32_t day) {
    auto request = About<SevenDaysLoginGetReward>(kLogin);
    request.set_day(day);
    return Ask<SevenDaysLoginGetReward>(request);
  }
};

TEST_F(ActivitiesTest, AHuntPaysForItsPlacesOnceAndThenBeginsAnew) {
  constexpr int kHunt = 20, kOfAll = 2;
  Give(player_, kEnergy, 1000);
  const auto win = [this] {
    const ErrorCodeEnum begun = Ask<ActivityWorldHuntBossFight>(About<ActivityWorldHuntBossFight>(kHunt));
    auto end = About<ActivityWorldHuntBossFightComplete>(kHunt);
    end.set_iswin(true);
    return begun == SUCCESSED ? Ask<ActivityWorldHuntBossFightComplete>(end) : begun;
  };
  auto reward = About<ActivityWorldHuntGetCountReward>(kHunt);
  reward.set_rewardsort(kOfAll);
  for (int i = 0; i < 10; ++i) ASSERT_EQ(win(), SUCCESSED);
  EXPECT_EQ(Ask<ActivityWorldHuntGetCountReward>(reward), SUCCESSED);
  const auto paidPlaces = [this] {
    MailGetRequest all;
    all.set_isall(true);
    MailGetResponse mails;
    Ask<MailGet>(all, mails);
    return std::ranges::count(mails.maillist(), 8, &Messages::Mail::tplid);
  };
  EXPECT_EQ(paidPlaces(), 0);
  now_ += 13 * kDay;
  EXPECT_EQ(win(), ERR_ACTIVITY_NOT_OPEN);
  EXPECT_EQ(paidPlaces(), 1);
  EXPECT_EQ(paidPlaces(), 1);
  now_ += 3 * kDay;
  EXPECT_EQ(win(), SUCCESSED);
  EXPECT_EQ(Ask<ActivityWorldHuntGetCountReward>(reward), ERR_PARAMS) << "of the last hunt";
  EXPECT_EQ(paidPlaces(), 1);
}

TEST_F(ActivitiesTest, EachDayOfTheSevenIsTakenOnceAndNotBeforeItsTime) {
  const std::uint32_t coins = CountOf(player_, kCoin);
  EXPECT_TRUE(Find(kLogin)->istip());
  EXPECT_EQ(ClaimLogin(1), SUCCESSED);
  EXPECT_EQ(CountOf(player_, kCoin), coins + 2000);
  EXPECT_EQ(ClaimLogin(1), ERR_ACTIVITY_REWARD_COMPLETE);
  EXPECT_EQ(ClaimLogin(2), ERR_ACTIVITY_REWARD_TIME);
  EXPECT_EQ(ClaimLogin(0), ERR_ACTIVITY_REWARD_TIME);
  EXPECT_FALSE(Find(kLogin)->istip());
  now_ += kDay;
  EXPECT_EQ(ClaimLogin(2), SUCCESSED);
  now_ += 5 * kDay;
  EXPECT_EQ(Page<SevenDayActivityJson>(kLogin).curLoginDay, 3) << "only days on which the player came count";
  for (int day = 0; day < 7; ++day, now_ += kDay) Find(kLogin);
  EXPECT_EQ(Page<SevenDayActivityJson>(kLogin).curLoginDay, 7);
}

TEST_F(ActivitiesTest, WhatIsOverIsAwayForADayAndBeginsAnew) {
  Give(player_, kDiamond, 1000);
  EXPECT_EQ(Ask<BuyContiGift>(About<BuyContiGift>(kGift)), SUCCESSED);
  EXPECT_EQ(Page<ContinuousRewardGiftJson>(kGift).BuyCount, 1);
  now_ = Find(kGift)->endtime() - 1;
  EXPECT_TRUE(Find(kGift));
  ++now_;
  EXPECT_FALSE(Find(kGift));
  EXPECT_EQ(Ask<BuyContiGift>(About<BuyContiGift>(kGift)), ERR_ACTIVITY_NOT_OPEN);
  now_ += kDay;
  EXPECT_EQ(Page<ContinuousRewardGiftJson>(kGift).BuyCount, 0);
}

TEST_F(ActivitiesTest, AClaimReachesOnlyPagesOfItsKind) {
  auto request = About<SevenDaysLoginGetReward>(kFund);
  request.set_day(1);
  EXPECT_EQ(Ask<SevenDaysLoginGetReward>(request), ERR_ACTIVITY_NOT_OPEN);
  EXPECT_EQ(Ask<LuckDraw>(About<LuckDraw>(4711)), ERR_ACTIVITY_NOT_OPEN);
}

TEST_F(ActivitiesTest, GiftsForMoneyComeWithThePayment) {
  BuyGiftBagResponse reply;
  ASSERT_EQ(Ask<BuyGiftBag>(About<BuyGiftBag>(kFlash), reply), SUCCESSED);
  EXPECT_FALSE(reply.param().empty());
  EXPECT_FALSE(Page<TimeGiftActivityJson>(kFlash).isBuy);
  const auto told = Receive().attrupdate().addactivitylist();  // its page may be closed by then
  for (const int id : {kFlash, kFirst}) {
    EXPECT_TRUE(std::ranges::any_of(told, [id](const auto& activity) { return activity.tplid() == id; })) << id;
  }
  EXPECT_TRUE(Page<TimeGiftActivityJson>(kFlash).isBuy);
  EXPECT_EQ(Ask<BuyGiftBag>(About<BuyGiftBag>(kFlash)), ERR_ACTIVITY_REWARD_COMPLETE);

  // The payment opens the rewards for those who pay.
  EXPECT_EQ(Page<FirstChargeActivityJson>(kFirst).day, 1);
  auto first = About<GetThreeDayRechargeReward>(kFirst);
  first.set_day(1);
  GetThreeDayRechargeRewardResponse gift;
  ASSERT_EQ(Ask<GetThreeDayRechargeReward>(first, gift), SUCCESSED);
  ASSERT_EQ(gift.reward().equipitemlist_size(), 1);
  EXPECT_EQ(gift.reward().equipitemlist(0).level(), 5u) << "as its page shows";
  const auto& held = *FindIn(player_.equipitemlist(), &Messages::EquipItem::id, gift.reward().equipitemlist(0).id());
  EXPECT_EQ(held.level(), 5u);
  auto day = About<ActivityContiPayGetDayReward>(kRecharge);
  day.set_day(1);
  EXPECT_EQ(Ask<ActivityContiPayGetDayReward>(day), SUCCESSED);
  EXPECT_EQ(Ask<ActivityContiPayGetDayReward>(day), ERR_ACTIVITY_REWARD_HAS_GAIN);
}

TEST_F(ActivitiesTest, PacksEndAtTheirLimit) {
  Give(player_, kDiamond, 1000);
  auto request = About<BuyManyGiftBag>(kPacks);
  request.set_bagid(3);
  for (int i = 0; i < 3; ++i) EXPECT_EQ(Ask<BuyManyGiftBag>(request), SUCCESSED);
  EXPECT_EQ(Ask<BuyManyGiftBag>(request), ERR_ACTIVITY_REWARD_COMPLETE);
  request.set_bagid(1);  // of another activity
  EXPECT_EQ(Ask<BuyManyGiftBag>(request), ERR_PARAMS);
  request.set_bagid(4);
  EXPECT_EQ(Ask<BuyManyGiftBag>(request), SUCCESSED);
  Receive();
  EXPECT_EQ(Page<ManyGiftActivityJson>(kPacks), (ManyGiftActivityJson{{2, 0}, {3, 3}, {4, 1}}));
}

TEST_F(ActivitiesTest, TheFundPaysItsSecondSideOnlyToOwners) {
  auto request = About<ActivityFundGetReward>(kFund);
  request.set_sort(1);
  EXPECT_EQ(Ask<ActivityFundGetReward>(request), ERR_ACTIVITY_REWARD_CONDITION);  // both sides
  request.set_type(1);
  EXPECT_EQ(Ask<ActivityFundGetReward>(request), SUCCESSED);
  EXPECT_EQ(Ask<ActivityFundBuy>(About<ActivityFundBuy>(kFund)), SUCCESSED);
  Receive();
  request.set_type(2);
  EXPECT_EQ(Ask<ActivityFundGetReward>(request), SUCCESSED);
  EXPECT_EQ(Ask<ActivityFundGetReward>(request), ERR_ACTIVITY_REWARD_HAS_GAIN);
}

TEST_F(ActivitiesTest, TheShopTakesItsCurrencyAndKeepsItsLimits) {
  constexpr int kShard = 306040105;
  Give(player_, kShard, 7);
  const std::uint32_t shards = CountOf(player_, kShard);
  auto request = About<BuyActivityShopItems>(kShop);
  request.set_goodsid(1);
  for (const auto& [count, result] : {std::pair{0, ERR_PARAMS},
                                      {4, ERR_ACTIVITY_REWARD_COMPLETE},
                                      {3, SUCCESSED},
                                      {1, ERR_ACTIVITY_REWARD_COMPLETE}}) {
    request.set_count(static_cast<std::uint32_t>(count));
    EXPECT_EQ(Ask<BuyActivityShopItems>(request), result) << count;
  }
  EXPECT_EQ(CountOf(player_, kShard), shards - 6);
}

TEST_F(ActivitiesTest, AFreeDrawWaitsForADay) {
  FreeLuckDrawResponse reply;
  ASSERT_EQ(Ask<FreeLuckDraw>(About<FreeLuckDraw>(kDraw), reply), SUCCESSED);
  EXPECT_GT(reply.rewardid(), 0);
  EXPECT_EQ(Ask<FreeLuckDraw>(About<FreeLuckDraw>(kDraw)), ERR_ACTIVITY_LUCK_DRAW_FREE_CD);
  now_ += kDay;
  EXPECT_EQ(Ask<FreeLuckDraw>(About<FreeLuckDraw>(kDraw)), SUCCESSED);
}

TEST_F(ActivitiesTest, VictoriesCountForTasks) {
  const auto progress = [this](std::size_t task) {
    return Page<SevenDayTaskActivityJson>(kWeek).taskList.at(task).finishProgress;
  };
  for (const bool isWin : {false, true}) {
    BeaconFightRequest fight;
    fight.set_fightid(player_.beaconlist(0).id());
    EXPECT_EQ(Ask<BeaconFight>(fight), SUCCESSED);
    BeaconFightCompleteRequest end;
    end.set_iswin(isWin);
    EXPECT_EQ(Ask<BeaconFightComplete>(end), SUCCESSED);
    EXPECT_EQ(progress(0), isWin ? 1 : 0);  // a victory
    EXPECT_EQ(progress(1) > 0, isWin);      // monsters
  }
  const int monsters = progress(1);
  player_.mutable_roguerecord()->set_grade(9);  // which opens the tower
  FightSpaceTowerRequest floor;
  floor.set_stageid(1);
  EXPECT_EQ(Ask<FightSpaceTower>(floor), SUCCESSED);
  FightSpaceTowerCompleteRequest end;
  end.set_iswin(true);
  EXPECT_EQ(Ask<FightSpaceTowerComplete>(end), SUCCESSED);
  EXPECT_GT(progress(1), monsters);
}

TEST_F(ActivitiesTest, TasksOfALaterDayWaitForIt) {
  auto request = About<ActivityManyDayTaskGetReward>(kWeek);
  request.set_taskid(103);
  EXPECT_EQ(Ask<ActivityManyDayTaskGetReward>(request), ERR_ACTIVITY_REWARD_TIME);
  request.set_taskid(101);
  EXPECT_EQ(Ask<ActivityManyDayTaskGetReward>(request), ERR_ACTIVITY_TASK_NOT_COMPLETE);
  auto box = About<ActivityManyDayTaskGetBox>(kWeek);
  box.set_boxid(1);
  EXPECT_EQ(Ask<ActivityManyDayTaskGetBox>(box), ERR_ACTIVE_DAY_TASK_REWARD_TASK_NOT_ENOUGH);
}
}  // namespace

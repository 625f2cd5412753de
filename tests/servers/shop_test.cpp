#include <gtest/gtest.h>

#include "asking_player.h"
#include "config/marks/shop.h"
#include "net/commands/item.h"
#include "net/commands/rogue.h"
#include "net/commands/session.h"
#include "net/commands/shop.h"
#include "net/commands/social.h"
#include "net/commands/task.h"
#include "net/messages/item.pb.h"
#include "net/messages/rogue.pb.h"
#include "net/messages/shop.pb.h"
#include "net/messages/social.pb.h"
#include "net/messages/task.pb.h"
#include "servers/game/gift_codes.h"

namespace {
constexpr int kTicket = 306010101;

class ShopTest : public AskingPlayer {
 protected:
  ErrorCodeEnum Buy(std::uint32_t shop, std::uint32_t goods, std::uint32_t count) {
    BuyShopItemRequest request;
    request.set_shopid(shop);
    request.set_shopitemid(goods);
    request.set_count(count);
    return Ask<BuyShopItem>(request);
  }
  ErrorCodeEnum BuyBag(std::uint32_t bag) {
    BuyGroupShopRequest request;
    request.set_tplid(bag);
    return Ask<BuyGroupShop>(request);
  }
};

TEST_F(ShopTest, GoodsHaveTheirPriceTheirLimitAndTheirLevel) {
  const std::uint32_t diamonds = CountOf(player_, kDiamond);
  EXPECT_EQ(Buy(1001, 1, 2), SUCCESSED);
  EXPECT_EQ(CountOf(player_, kDiamond), diamonds - 16);
  EXPECT_EQ(CountOf(player_, kTicket), 2u);
  EXPECT_EQ(Buy(1001, 1, 2), ERR_BUY_RECOVER_ITEM_COUNT_MAX);
  EXPECT_EQ(Buy(1001, 3, 1), ERR_GUARDIAN_LEVEL_NOT_ENOUGH);
  EXPECT_EQ(Buy(2001, 1, 1), ERR_PARAMS) << "the goods of another shop";
  EXPECT_EQ(Buy(1001, 2, 0), ERR_PARAMS);
  EXPECT_EQ(Buy(1001, 2, UINT32_MAX), ERR_ITEM_INSUFFICIENT) << "a price that wraps would be cheap";
  now_ += 86400;
  EXPECT_EQ(Buy(1001, 1, 2), SUCCESSED);
}

TEST_F(ShopTest, TheFreeBagIsThereOnceADay) {
  EXPECT_EQ(BuyBag(1), SUCCESSED);
  EXPECT_EQ(player_.tips()[std::size_t(Marks::Shop)], '\0');
  EXPECT_EQ(BuyBag(1), ERR_GIFT_BAG_IS_BUY);
  now_ += 86400;
  EXPECT_EQ(BuyBag(1), SUCCESSED);
}

TEST_F(ShopTest, ABagForMoneyComesWhenItIsPaidAndThenEveryDay) {
  const std::uint32_t diamonds = CountOf(player_, kDiamond);
  EXPECT_EQ(BuyBag(2), SUCCESSED);
  EXPECT_EQ(CountOf(player_, kDiamond), diamonds);
  EXPECT_EQ(Ask<NotifyRecharge>(), SUCCESSED);
  EXPECT_EQ(CountOf(player_, kDiamond), diamonds + 300);
  const auto comeAfter = [this](std::uint64_t days) {  // and take what the mails bring
    now_ += days * 86400;
    MailGetRequest all;
    all.set_isall(true);
    MailReadRequest read;
    MailGetResponse box;
    Ask<MailGet>(all, box);
    for (const Messages::Mail& mail : box.maillist()) {
      if (mail.tplid() == 6 && !mail.isread()) read.add_mailidlist(mail.dataid());
    }
    Ask<MailRead>(read);
    return read.mailidlist_size();
  };
  int gifts = 0;
  for (int day = 0; day < 20; ++day) gifts += comeAfter(1);
  EXPECT_EQ(gifts, 20);
  EXPECT_EQ(comeAfter(7), 7) << "what was paid for comes also for the days without a visit";
  EXPECT_EQ(BuyBag(2), ERR_GIFT_BAG_IS_BUY);
  EXPECT_EQ(comeAfter(7), 3);
  EXPECT_EQ(CountOf(player_, kDiamond), diamonds + 300 + 30 * 60);
  EXPECT_EQ(BuyBag(2), SUCCESSED) << "it is over";
}

TEST_F(ShopTest, AChestGivesOneOfItsThingsAndIsGone) {
  constexpr int kChest = 306030001;
  OpenChooseBoxRequest request;
  request.set_boxid(FindIn(player_.itemlist(), &Messages::Item::tplid, kChest)->id());
  request.set_rewardid(99);
  EXPECT_EQ(Ask<OpenChooseBox>(request), ERR_PARAMS);
  request.set_rewardid(3);
  EXPECT_EQ(Ask<OpenChooseBox>(request), SUCCESSED);
  EXPECT_EQ(CountOf(player_, kTicket), 3u);
  EXPECT_EQ(Ask<OpenChooseBox>(request), ERR_ITEM_INSUFFICIENT);
}

TEST_F(ShopTest, ADrinkGivesEnergy) {
  constexpr int kDrink = 305010001;
  GiveReward(player_, "305010001,1");
  const std::uint32_t energy = CountOf(player_, kEnergy);
  OpenChooseBoxRequest request;
  request.set_boxid(FindIn(player_.itemlist(), &Messages::Item::tplid, kDrink)->id());
  request.set_rewardid(4);
  EXPECT_EQ(Ask<OpenChooseBox>(request), SUCCESSED);
  EXPECT_EQ(CountOf(player_, kEnergy), energy + 60);
  EXPECT_EQ(CountOf(player_, kDrink), 0u);
}

TEST_F(ShopTest, ABagThatWasPaidForWithMoneyIsAPurchase) {
  const auto purchases = [this] {
    GetTaskInfoResponse tasks;
    Ask<GetTaskInfo>({}, tasks);
    return FindIn(tasks.tasklist(), &Messages::Task::tplid, 4)->progress();
  };
  EXPECT_EQ(BuyBag(2), SUCCESSED);
  EXPECT_EQ(purchases(), 0u);
  Ask<NotifyRecharge>();
  EXPECT_EQ(purchases(), 1u);
}

TEST_F(ShopTest, MailsBringLooksToWear) {
  constexpr int kCrown = 313020001, kGoldenFrame = 3, kLeafFrame = 4;
  Ask<HeartBeat>();
  MailReadRequest read;
  auto& mail = *own_.Of<MailGetResponse>().add_maillist();
  mail.set_dataid(4711);
  mail.set_expiretime(now_ + 1000);
  for (const int item : {kCrown, 314020003, 314020004}) {
    Messages::Item& attached = *mail.add_itemlist();
    attached.set_tplid(item);
    attached.set_count(1);
  }
  read.add_mailidlist(4711);
  ASSERT_EQ(Ask<MailRead>(read), SUCCESSED);
  EXPECT_TRUE(FindIn(player_.dresslist(), &Messages::headPic::tplid, kCrown));
  const auto frame = [this](int id) { return FindIn(player_.headframelist(), &Messages::headPic::tplid, id); };
  ASSERT_TRUE(frame(kGoldenFrame) && frame(kLeafFrame));
  EXPECT_EQ(frame(kGoldenFrame)->endtime(), 0u);
  EXPECT_EQ(frame(kLeafFrame)->endtime(), now_ + 7 * 86400) << "lent for a week";
  EXPECT_EQ(CountOf(player_, kCrown), 0u) << "looks are nothing to count";
}

TEST_F(ShopTest, WhatTheDayProposesIsPaidOnce) {
  SurviveRogueFightRequest start;
  start.set_fightid(1);
  const auto live = [&](std::uint32_t seconds) {  // and strike down about one a second
    EXPECT_EQ(Ask<SurviveRogueFight>(start), SUCCESSED);
    SurviveRogueFightCompleteRequest end;
    end.set_keeptime(seconds);
    EXPECT_EQ(Ask<SurviveRogueFightComplete>(end), SUCCESSED);
    GetTaskInfoResponse tasks;
    Ask<GetTaskInfo>({}, tasks);
    return tasks.schedulelist(0).progress();
  };
  const std::uint32_t coins = CountOf(player_, kCoin);
  EXPECT_EQ(live(20), 20u);
  EXPECT_EQ(CountOf(player_, kCoin), coins);
  EXPECT_EQ(live(20), 40u);
  EXPECT_EQ(CountOf(player_, kCoin), coins + 500);
  live(20);
  EXPECT_EQ(CountOf(player_, kCoin), coins + 500);
  now_ += 86400;
  live(40);
  EXPECT_EQ(CountOf(player_, kCoin), coins + 1000);
}

TEST_F(ShopTest, EnergyIsSoldAsOftenAsTheVipLevelAllows) {
  EXPECT_EQ(Ask<GetActionPoint>(), SUCCESSED);
  EXPECT_EQ(Ask<GetActionPoint>(), SUCCESSED);
  EXPECT_EQ(Ask<GetActionPoint>(), ERR_BUY_RECOVER_ITEM_COUNT_MAX);
  now_ += 86400;
  EXPECT_EQ(Ask<GetActionPoint>(), SUCCESSED);
}

TEST_F(ShopTest, ACodeWorksOnceForEachPlayerAndItsGiftsComeWithTheNextHeartbeat) {
  EXPECT_NE(RedeemCode(world_, 1, "welcome").find(std::to_string(ERR_CDKEY_NOT_EXIST)), std::string::npos);
  RedeemCode(world_, 1, "WELCOME");
  EXPECT_NE(RedeemCode(world_, 1, "WELCOME").find(std::to_string(ERR_CDKEY_IS_USED)), std::string::npos);
  EXPECT_EQ(CountOf(player_, kTicket), 0u);
  for (int i = 0; i < 2; ++i) Ask<HeartBeat>();
  EXPECT_EQ(CountOf(player_, kTicket), 2u);
}

TEST_F(ShopTest, TasksOfAStageOpenItsBoxTogether) {
  GetTaskInfoResponse tasks;
  Ask<GetTaskInfo>({}, tasks);
  ASSERT_EQ(tasks.stagetasklist_size(), 3);
  EXPECT_EQ(Ask<GetStageReward>(), ERR_STAGE_TASK_NOT_COMPLETE);
  FreeLotteryRequest draw;
  draw.set_tplid(8);
  EXPECT_EQ(Ask<FreeLottery>(draw), SUCCESSED);
  EXPECT_EQ(Buy(1001, 1, 1), SUCCESSED);
  EXPECT_EQ(Ask<GetAllStageTaskReward>(), SUCCESSED);
  EXPECT_EQ(Ask<GetAllStageTaskReward>(), ERR_STAGE_TASK_HAS_NO_REWARD);
  GetStageRewardResponse box;
  EXPECT_EQ(Ask<GetStageReward>({}, box), SUCCESSED);
  EXPECT_EQ(box.stage(), 2u);
  EXPECT_EQ(Ask<GetDailyTaskReward>(), SUCCESSED) << "a draw and a purchase are worth 50";
  EXPECT_EQ(Ask<GetDailyTaskReward>(), ERR_TASK_NOT_COMPLETE);
}

TEST_F(ShopTest, MissedDaysCostAndTodayIsFree) {
  const auto sign = [&](int day) {
    SignInRequest request;
    request.set_day(day);
    return Ask<SignIn>(request);
  };
  Ask<SignInGetInfo>();
  player_.clear_itemlist();
  EXPECT_EQ(sign(-1), ERR_SIGN_ALL) << "who came today for the first time missed nothing";
  EXPECT_EQ(sign(1), ERR_CAN_NOT_SIGN);
  player_.set_startservertime(now_ - 40 * 86400);
  EXPECT_EQ(sign(32), ERR_CAN_NOT_SIGN);
  EXPECT_EQ(sign(1), ERR_ITEM_INSUFFICIENT);
  Give(player_, kDiamond, 100000);
  EXPECT_EQ(sign(-1), SUCCESSED);
  EXPECT_EQ(sign(-1), ERR_SIGN_ALL);
  EXPECT_EQ(sign(1), ERR_SIGN_REPEAT);
  now_ += 365 * 86400;
  EXPECT_EQ(sign(1), SUCCESSED) << "the same month of another year";
}
}  // namespace

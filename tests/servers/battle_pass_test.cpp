#include <gtest/gtest.h>

#include "asking_player.h"
#include "net/commands/shop.h"
#include "net/commands/social.h"
#include "net/messages/shop.pb.h"
#include "net/messages/social.pb.h"
#include "servers/game/counters.h"
#include "servers/game/mails.h"

namespace {
class BattlePassTest : public AskingPlayer {
 protected:
  BattlePassGetInfoResponse Pass() {
    BattlePassGetInfoResponse pass;
    EXPECT_EQ(Ask<BattlePassGetInfo>({}, pass), SUCCESSED);
    return pass;
  }
  ErrorCodeEnum BuyLevel(std::uint32_t level) {
    BattlePassBuyLevelRequest request;
    request.set_newlevel(level);
    return Ask<BattlePassBuyLevel>(request);
  }
  void BuyPass() {
    ASSERT_EQ(Ask<BattlePassBuy>({}), SUCCESSED);
    ASSERT_EQ(Ask<NotifyRecharge>({}), SUCCESSED);
  }
};

TEST_F(BattlePassTest, LevelsArePaidAndBringTheirRewardsOnce) {
  ASSERT_TRUE(Pass().isopen());
  const std::uint32_t diamonds = CountOf(player_, kDiamond);
  EXPECT_EQ(BuyLevel(1), ERR_PARAMS);
  EXPECT_EQ(BuyLevel(31), ERR_PARAMS);
  EXPECT_EQ(BuyLevel(3), SUCCESSED);
  EXPECT_EQ(CountOf(player_, kDiamond), diamonds - 100);
  EXPECT_EQ(Pass().levelfreelist_size(), 3);
  EXPECT_EQ(Pass().levelpaylist_size(), 0);
  EXPECT_EQ(Ask<BattlePassGetLevelReward>({}), SUCCESSED);
  EXPECT_NE(Ask<BattlePassGetLevelReward>({}), SUCCESSED);
}

TEST_F(BattlePassTest, ThePurchaseAddsRewardsOfLevelsThatWereReached) {
  EXPECT_NE(Ask<BattlePassGetPayReward>({}), SUCCESSED);
  ASSERT_EQ(BuyLevel(2), SUCCESSED);
  BuyPass();
  EXPECT_EQ(Pass().levelpaylist_size(), 2);
  EXPECT_EQ(Ask<BattlePassGetPayReward>({}), SUCCESSED);
  EXPECT_NE(Ask<BattlePassGetPayReward>({}), SUCCESSED);
  EXPECT_EQ(Ask<BattlePassGetDailyReward>({}), SUCCESSED);
  EXPECT_NE(Ask<BattlePassGetDailyReward>({}), SUCCESSED);
  EXPECT_NE(Ask<BattlePassBuy>({}), SUCCESSED);  // once is enough
}

TEST_F(BattlePassTest, WhatWaitsIsHandedOutBeforeTheNextSeason) {
  BuyPass();
  ASSERT_EQ(BuyLevel(3), SUCCESSED);
  const auto worth = [this] {
    std::uint64_t sum = 0;
    for (const Messages::Item& item : player_.itemlist()) sum += item.tplid() == kEnergy ? 0 : item.count();
    return sum;
  };
  const std::uint64_t before = worth();
  now_ = Pass().seasonendtime();
  EXPECT_EQ(Pass().level(), 1u);
  EXPECT_GT(worth(), before);
  EXPECT_EQ(Pass().levelpaylist_size(), 0);
  MailGetResponse mails;
  ASSERT_EQ(Ask<MailGet>({}, mails), SUCCESSED);
  EXPECT_EQ(mails.maillist(mails.maillist_size() - 1).tplid(), kPassMail) << "he is told";
}

TEST_F(BattlePassTest, TasksThatAreDoneCountBeforeTheNextSeason) {
  constexpr int kIronOre = 301010001;  // of the second level
  const std::uint64_t end = Pass().seasonendtime();
  Caller caller{.id = id_, .now = now_, .player = player_, .own = own_, .world = world_, .players = players_};
  Count(caller, TaskCondition::Victories, 50);
  const std::uint32_t before = CountOf(player_, kIronOre);
  now_ = end;
  EXPECT_EQ(Pass().level(), 1u);
  EXPECT_EQ(CountOf(player_, kIronOre), before + 10);
}

TEST_F(BattlePassTest, BoxesBeyondTheLastLevelAreOpenedBeforeTheNextSeason) {
  constexpr int kSilverOre = 301010002;  // three in each
  const BattlePassGetInfoResponse pass = Pass();
  auto& kept = own_.Of<BattlePassGetInfoResponse>();
  kept.set_level(30);
  kept.set_exp(1100);
  kept.clear_levelfreelist();
  const std::uint32_t before = CountOf(player_, kSilverOre);
  now_ = pass.seasonendtime();
  EXPECT_EQ(Pass().exp(), 0u);
  EXPECT_EQ(CountOf(player_, kSilverOre), before + 6);
}
}  // namespace

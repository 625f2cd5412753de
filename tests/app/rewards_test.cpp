#include <gtest/gtest.h>

#include "base/messages/battleviewmsg.h"
#include "core/common/screens/battlewarriorendview.h"
#include "hall_world.h"
#include "ui/rewards/rewards.h"

namespace {
// Two pieces that are forged one right after the other, for example.
TEST(RewardsTest, WhatComesWhileOthersAreShownJoinsThem) {
  constexpr int kCoin = 200000002, kOre = 301010001;
  HallWorld world;
  ShowRewardList(RewardItems{{Item(kCoin, 300)}});
  world.Play("wait text \"300\"");
  ShowRewardList(RewardItems{{Item(kOre, 77), Item(kCoin, 433)}});
  world.Play("wait text \"733\"\nexpect text \"77\"\nkey back\nwait no object CommonRewardPopView");
  ShowRewardList(RewardItems{{Item(kOre, 88)}});
  world.Play("wait text \"88\"\nexpect no text \"733\"");

  constexpr int kRifle = 101010000;
  const std::vector<Item> all = Together({Item(kRifle, 1), Item(kCoin, 300), Item(kRifle, 1), Item(kCoin, 433)});
  ASSERT_EQ(all.size(), 3u);  // two rifles are two things
  EXPECT_EQ(all[1].num(), 733u);
}

// In a team one opens the result for all.
TEST(RewardsTest, AResultFillsWhenTheOwnServerHasAnswered) {
  constexpr int kCoin = 200000002;
  HallWorld world;
  BattleResult& result = BattleManager::Instance().result;
  result.hasWin = true;
  OpenScreen(Screens::BattleWarriorEndView::kType, true);
  world.Play("wait text \"Leave\"\nexpect no text \"313\"");
  result.winItems = {Item(kCoin, 313)};
  Tell(BattleViewMsg::ShowEndBtn{.hasWon = true, .why = std::string()});
  world.Play("wait text \"313\"");
}
}  // namespace

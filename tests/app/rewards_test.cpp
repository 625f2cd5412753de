#include <gtest/gtest.h>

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
}  // namespace

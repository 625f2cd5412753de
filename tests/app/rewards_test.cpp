#include <gtest/gtest.h>

#include "core/common/screens/trialendpopview.h"
#include "hall_world.h"
#include "net/commands/trial.h"
#include "player/models/trial_info.h"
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

// The server may only have had a bad moment; but a trial whose reward is never paid can be ended, too.
TEST(RewardsTest, WhatATrialEarnedIsClaimedOnceMoreAfterARefusal) {
  HallWorld world;
  for (const auto& [refusals, expected] : {std::pair{1, "refused paid ended "}, {2, "refused refused ended "}}) {
    std::string told;
    int left = refusals;
    world.games.SetStandIn([&](std::string_view command, google::protobuf::Message&, const auto& perform) {
      if (command == MainTrialSettle::kInfo.name) return told += "ended ", SUCCESSED;
      if (command != MainTrialGetScoreRankReward::kInfo.name) return perform();
      return left-- > 0 ? (told += "refused ", ERR_UNKNOW) : (told += "paid ", SUCCESSED);
    });
    world.Open(Screens::TrialEndPopView::kType);
    OwnTrials().GetTrialStruct(TrialType::Main)->trialMapInfos.front().score = 60;
    for (int tap = 0; tap < 2; ++tap) world.Play("tap settle\nwait text \"out of reach\"\ntap Sure\nwait still");
    EXPECT_EQ(told, expected);
  }
}
}  // namespace

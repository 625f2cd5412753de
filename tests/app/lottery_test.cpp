#include <gtest/gtest.h>

#include "core/common/screens/lotteryrewardview.h"
#include "hall_world.h"
#include "player/changes.h"
#include "player/models/lottery_pools.h"
#include "player/user_info_manager.h"

namespace {
TEST(LotteryTest, WhatWasOfferedForOnePoolIsntSpentOnAnother) {
  HallWorld world;
  UserInfoManager& user = User();
  const auto before = user.diamond();
  world.Play(R"(
      tap LobbyNewView/summon
      wait text "Starlit Call"
      wait 60
      tap groups/Tab2
      wait text "Night Raven"
      wait 20
      tap ten
      wait text "Not Enough Summon Points"
      wait 20)");
  std::erase_if(OwnLotteryPools().pools, [](const LotteryPartInfo& pool) { return pool.tplData->gachaGroup == 2; });
  PlayerState::Changed();  // it has closed
  world.Play(R"(
      wait no text "Night Raven"
      tap Sure
      wait no text "Not Enough Summon Points"
      wait 20)");
  world.Settle();
  EXPECT_EQ(user.diamond(), before);
  EXPECT_EQ(user.playerInfo.lotteryNum, 0u);
}

TEST(LotteryTest, BuysAsManyPointsAsThePlayerWasAskedAbout) {
  HallWorld world;
  UserInfoManager& user = User();
  world.Play(R"(
      tap LobbyNewView/summon
      wait text "Starlit Call"
      wait 60
      tap MoneyBar/200000004/more
      wait 60
      tap CurrencyExchangeView/Info/Panel/exchange
      wait text "Spend diamonds ×500"
      wait 20)");
  user.items.GetItemByTplId(kDiamondId)->UpdateItem(200);
  PlayerState::Changed();
  world.Play("wait text \"Diamonds ×200\"\ntap Sure");
  world.Settle();
  EXPECT_EQ(user.diamond(), 500u);

  world.Play("wait no object CurrencyExchangeView\nwait 60");
  const auto setPoints = [&](std::uint64_t points) {
    user.items.GetItemByTplId(kLotteryPointId)->UpdateItem(points);
    PlayerState::Changed();
  };
  setPoints(0);
  world.Play("wait 20\ntap ten\nwait text \"Spend diamonds ×90\"\nwait 20");
  setPoints(500);
  world.Play("tap Sure\nwait 20");
  world.Settle();
  EXPECT_EQ(user.diamond(), 410u);
}

TEST(LotteryTest, AnUnknownThingInADrawOfTenHidesNoneOfItsServants) {
  HallWorld world;
  LotteryRewardInfo won{.type = LotteryType::Ten, .posType = {false, true}};
  won.servantDatas.emplace_back().servant.tplId = 1;
  OpenScreen(Screens::LotteryRewardView::kType, &std::as_const(won));
  world.Play("wait object LotteryRewardView/Info/Panel/cards");
}
}  // namespace

#include <gtest/gtest.h>

#include <string>

#include "asking_player.h"
#include "config/marks/smelter.h"
#include "net/commands/building.h"
#include "net/messages/building.pb.h"

namespace {
class BuildingsTest : public AskingPlayer {
 protected:
  using AskingPlayer::Ask;
  template <class C>
  ErrorCodeEnum Ask(std::uint32_t id) {
    typename C::Request request;
    request.set_tplid(id);
    typename C::Response reply;
    return Ask<C>(request, reply);
  }
  IdleSmelterDoPlanResponse Collect() {
    IdleSmelterDoPlanRequest request;
    request.set_idleseltertplid(1);
    IdleSmelterDoPlanResponse reply;
    EXPECT_EQ(Ask<IdleSmelterDoPlan>(request, reply), SUCCESSED);
    return reply;
  }
  void HasCleared(std::uint32_t grade, std::uint32_t stage) {
    player_.mutable_roguerecord()->set_grade(grade);
    player_.mutable_roguerecord()->set_stage(stage);
  }
};

TEST_F(BuildingsTest, ABuildingRisesForItsPriceOnceRunsAndOtherBuildingsAllow) {
  constexpr std::uint32_t kGuardianHall = 1001, kForge = 1002;
  Give(player_, kCoin, 10000);
  Give(player_, 301010001, 100);
  EXPECT_EQ(Ask<BuildLevelUp>(1), ERR_BUILD_IS_NOT_EXIST);
  EXPECT_EQ(Ask<BuildLevelUp>(kGuardianHall), ERR_BUILD_LEVEL_UP_CONDITION);
  HasCleared(1, 1);
  EXPECT_EQ(Ask<BuildLevelUp>(kForge), ERR_BUILD_LEVEL_UP_CONDITION) << "the guardian hall comes first";
  const std::uint32_t coins = CountOf(player_, kCoin);
  EXPECT_EQ(Ask<BuildLevelUp>(kGuardianHall), SUCCESSED);
  EXPECT_EQ(CountOf(player_, kCoin), coins - 3000);
  EXPECT_EQ(Ask<BuildLevelUp>(kForge), SUCCESSED);
  HasCleared(9, 9);
  EXPECT_EQ(Ask<BuildLevelUp>(kGuardianHall), SUCCESSED);
  Pay(player_, "200000002," + std::to_string(CountOf(player_, kCoin)));
  EXPECT_EQ(Ask<BuildLevelUp>(kGuardianHall), ERR_ITEM_INSUFFICIENT);
}

TEST_F(BuildingsTest, WhoWasSavedWithFewerRedMarksGoesOn) {
  player_.set_tips("\1");
  EXPECT_EQ(Collect().itemlist_size(), 1);
  EXPECT_EQ(player_.tips()[0], '\1');
}

TEST_F(BuildingsTest, ASlotYieldsItsGoodsAndThenNeedsItsTime) {
  const std::uint32_t coins = CountOf(player_, kCoin);
  const IdleSmelterDoPlanResponse first = Collect();
  ASSERT_EQ(first.itemlist_size(), 1);
  EXPECT_EQ(CountOf(player_, kCoin), coins + first.itemlist(0).count());
  const std::uint32_t night = first.idlesmelterlist(0).posdata(0).cd();
  EXPECT_EQ(night, 8u * 3600);
  now_ += night - 1;
  EXPECT_TRUE(Collect().itemlist().empty());
  EXPECT_EQ(player_.tips()[static_cast<int>(Marks::Smelter)], '\0');
  EXPECT_EQ(Ask<IdleSmelterOpenPos>(1), SUCCESSED);
  EXPECT_EQ(Collect().itemlist(0).count(), first.itemlist(0).count()) << "the new slot is ready at once";
  now_ += night;
  EXPECT_EQ(Collect().itemlist(0).count(), 2 * first.itemlist(0).count());
  EXPECT_EQ(Ask<IdleSmelterOpenPos>(1), SUCCESSED);
  EXPECT_EQ(Ask<IdleSmelterOpenPos>(1), ERR_IDLE_SMELTER_ALL_OPEN);
  EXPECT_EQ(Ask<IdleSmelterOpenPos>(2), ERR_IDLE_SMELTER_NOT_EXIST) << "the hall is too low";
}

TEST_F(BuildingsTest, AControlIsActivatedOnceAndRisesToItsLastLevel) {
  constexpr std::uint32_t kCoins = 1006, kRest = 1009;
  Give(player_, kCoin, 100000);
  EXPECT_EQ(Ask<RogueControlLevelUp>(kCoins), ERR_ROGUE_CONTROL_IS_NOT_EXIST);
  EXPECT_EQ(Ask<RogueControlActive>(kRest), ERR_BUILD_LEVEL_NOT_ENOUGH);
  EXPECT_EQ(Ask<RogueControlActive>(kCoins), SUCCESSED);
  EXPECT_EQ(Ask<RogueControlActive>(kCoins), ERR_ROGUE_CONTROL_IS_ACTIVITE);
  EXPECT_EQ(Ask<RogueControlLevelUp>(kCoins), SUCCESSED);
  EXPECT_EQ(Ask<RogueControlLevelUp>(kCoins), SUCCESSED);
  EXPECT_EQ(Ask<RogueControlLevelUp>(kCoins), ERR_ROGUE_CONTROL_IS_MAX_LEVEL);
}
}  // namespace

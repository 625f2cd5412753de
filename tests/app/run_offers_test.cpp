// What waits in the later rooms of a run. They are entered in the middle, as by somebody who left the run there.

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "base/json.h"
#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/mode/run/run_battle_logic.h"
#include "core/common/app_setting.h"
#include "hall_world.h"
#include "net/commands/rogue.h"
#include "net/messages/rogue.pb.h"
#include "net/protocol/requester.h"
#include "net/result_codes.h"

namespace {
const char* const kPictures = std::getenv("SCREEN_PICTURES");

// Somebody who goes from room to room without a fight, and takes the first blessing wherever there is one.
struct Runner : Requester, Owner {
  void Begin() {
    RogueStartRequest start;
    start.set_grade(1);
    Send<RogueStart>(std::move(start), &Runner::OnRoom<RogueStartResponse>);
  }
  void GoTo(int room) {
    RogueNextStageRequest next;
    next.set_hp(500);
    next.set_mp(1000);
    next.set_roomid(std::uint32_t(room));
    Send<RogueNextStage>(std::move(next), &Runner::OnRoom<RogueNextStageResponse>);
  }
  template <class Reply>
  void OnRoom(const Reply& reply) {
    if constexpr (requires { reply.stageinfolist(); }) stages = reply.stageinfolist();
    JsonValue event;
    ReadJson(reply.curevent(), event);
    const auto& blessings = event["data"]["buff_choose"].Items();
    if (blessings.empty()) return;
    RogueDoEventRequest take;
    take.set_action(R"({"choose":)" + std::to_string(blessings[0]["buff_id"].Int()) + "}");
    take.set_hp(500);
    Send<RogueDoEvent>(std::move(take));
  }
  // Where that waits, or behind a sign.
  int RoomWith(RogueEventType event) const {
    for (const auto& stage : stages) {
      if (stage.subeventid() == std::uint32_t(event)) return int(stage.roomlist(0).roomid());
      for (const auto& room : stage.roomlist()) {
        if (room.eventid() == std::uint32_t(event)) return int(room.roomid());
      }
    }
    return 0;
  }

  google::protobuf::RepeatedPtrField<Messages::RogueStageInfo> stages;
};

// Within a frame, or nobody would hear of it.
Routine Fall(const Battle& battle, Hero& hero) {
  co_await Until([&battle, now = battle.frameCount()] { return battle.frameCount() > now; });
  hero.RunDeadLogic();
}

class RunOffersTest : public testing::Test, protected HallWorld {
 protected:
  RunOffersTest() : HallWorld(kPictures ? Screen::Offscreen : Screen::None) {}

  void Enter(RogueEventType event) {
    Runner runner;
    runner.Begin();
    Settle();
    const int room = runner.RoomWith(event);  // 42 is the second one of stage 4
    for (int stage = 2; stage <= room / 10; ++stage) {
      runner.GoTo(stage == room / 10 ? room : stage * 10 + 1);
      Settle();
    }
    ProtocolManager::Instance().ProcessResultCode(ERR_ACCOUNT_NOT_LOGIN);
    Play(
        "wait object LoginView\nwait 70\ntap password\ntype \"secret\"\nkey enter\nwait object start\nplay enter.txt\n"
        "wait text \"unfinished expedition\"\ntap Sure\nwait object BattleRoot\nwait 150");
  }

  // As a distributor may do. Without one they count as seen.
  static void OfferAdverts() { AppSetting::Instance().InitFromStr("1:1:1:0:0:1"); }

  static Battle& Fight() { return const_cast<Battle&>(*BattleManager::Instance().battle()); }
  const BattleRogueInfoData& Run() const { return *BattleManager::Instance().battle()->data.run.info; }

  void End() { Fight().bus.Send(RoomFlowMsg{.id = MessageId::kRoomEnd, .text = "1"}); }

  // The room is won, the hero stands before the thing, and the player presses the button that appears.
  void Act(RogueActionType type) {
    End();
    Play("wait 20");
    Use(type);
  }
  void Use(RogueActionType type) {
    Battle& battle = Fight();
    const auto& points = battle.battleLogic->actionPoints().All();
    const auto point = std::ranges::find(points, type, &ActionPoint::type);
    ASSERT_NE(point, points.end());
    battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0])->SetupPosition(point->position, true);
    Play("wait 20\nkey e\nwait 60");
  }
  void Photograph(const std::string& name) {
    if (kPictures) Play("screenshot " + name, kPictures);
  }
};

TEST_F(RunOffersTest, AShopSellsForCouponsAndItsStandBuysBlessings) {
  Enter(RogueEventType::RET_Shop);
  Act(RogueActionType::RAT_SHOP_EVENT);
  Photograph("run_shop.png");
  const std::uint32_t coupons = Run().coupon;
  ASSERT_GE(coupons, 60u);
  Play(
      "tap buy\nwait object RogueBuffSelectPopView\nwait 90\ntap card2\nwait 120\nexpect no object "
      "RogueBuffSelectPopView");
  Photograph("run_shop_bought.png");
  EXPECT_EQ(Run().coupon, coupons - 60);
  Play("expect object soldOut\nexpect no object adBtn\ntap RogueBuffShopPopView/Info/Panel/close\nwait 30");

  const auto blessings = Run().battleBuffDatas;
  ASSERT_GE(blessings.size(), 2u);
  Act(RogueActionType::RAT_SELL_SHOP);
  Photograph("run_stand.png");
  for (std::size_t sold = 1; sold < std::min<std::size_t>(blessings.size(), 3); ++sold) {
    Play("tap buy\nwait 20\ntap Sure\nwait 60");
    ASSERT_EQ(Run().battleBuffDatas.size(), blessings.size() - sold);
    EXPECT_EQ(Run().battleBuffDatas[0].buffId, blessings[sold].buffId) << "the first of the list is sold";
  }
  Photograph("run_stand_sold.png");
}

TEST_F(RunOffersTest, OneOfTheSuppliesIsTaken) {
  Enter(RogueEventType::RET_ResNpc);
  OfferAdverts();
  Act(RogueActionType::RAT_SHOP_EVENT);
  Photograph("run_supply.png");
  Play("tap adBtn\nwait 30\nwait object RogueSelectSupplyPopView\nwait 60\nexpect no object adBtn");
  Photograph("run_supply_renewed.png");
  Play("tap card2\nwait 120\nexpect no object RogueSelectSupplyPopView");
}

TEST_F(RunOffersTest, AWheelTurnsToItsPrizeAndOnceToAnother) {
  Enter(RogueEventType::RET_EffectChange);
  OfferAdverts();
  Act(RogueActionType::RAT_SHOP_EVENT);
  Photograph("run_wheel.png");
  Play("tap start\nwait object confirm\nwait 30");
  Photograph("run_prize.png");
  Play("tap restart\nwait 60\nexpect no object restart");
  Photograph("run_new_prize.png");
  Play("tap confirm\nwait 60\nexpect no object RogueTurnableView");
}

TEST_F(RunOffersTest, AStageHasATraderAnOrdealAndASecondRoom) {
  Enter(RogueEventType::RET_ItemReward);
  End();
  Play("wait 60");
  Photograph("run_signs.png");
  Use(RogueActionType::RAT_SMALL_SHOP);
  Photograph("run_trader.png");
  Play("tap buy\nwait 60");
  Photograph("run_trader_bought.png");
  Play("key back\nwait 60");
  Photograph("run_back.png");
  Use(RogueActionType::RAT_ORDEAL_BUFF);
  Play("wait 90");
  Photograph("run_ordeal.png");
  Play("key e\ntap card1\nwait 150\nexpect no object RogueBuffSelectPopView");
  Photograph("run_ordeal_taken.png");
  Use(RogueActionType::RAT_ENTER_SUBROOM_ACTION);
  Photograph("run_sub_ask.png");
  Play("tap Sure\nwait 60");
  Photograph("run_sub_cover.png");
  Play("wait no object RogueLoadingView\nwait 60");
  Photograph("run_sub_room.png");
  End();
  Play("wait 150");
  Photograph("run_sub_end.png");
}

TEST_F(RunOffersTest, AFallenHeroGetsUpAndTheRunIsGivenUpLater) {
  Enter(RogueEventType::RET_Coupon);
  const auto hero = [] {
    return static_cast<Hero*>(Fight().entities->GetEntityByID(Fight().entities->HeroEntityIds()[0]));
  };
  Fight().routines.Start(*hero(), Fall(Fight(), *hero()));
  Play("wait text \"Revive?\"\nwait 60");
  Photograph("run_fallen.png");
  Play("tap revive\nwait 120\nexpect no text \"Revive?\"");
  Photograph("run_revived.png");
  EXPECT_FALSE(hero()->IsDead());
  EXPECT_EQ(Run().reviveTimes, 1);
  Play("key back\nwait 40");
  Photograph("run_pause.png");
  Play("tap home\nwait object BattleRoguePveEndView\nwait 150");
  Photograph("run_given_up.png");
}

TEST_F(RunOffersTest, ARunEndsBehindItsBoss) {
  Enter(RogueEventType::RET_DropReward);
  End();
  Play(
      "wait text \"End Battle\"\nwait 60\ntap end/end\nwait object BattleRoguePveEndView\nwait 150\nexpect text "
      "\"100%\"");
  Photograph("run_won.png");
  Play("tap leave\nwait text \"Guardian Level Up\"");
}

// The last room gives what it holds a moment after the victory, and the server nothing behind the run's end.
TEST_F(RunOffersTest, WhoMinimisesTheWindowAtTheVictoryLosesNothing) {
  Enter(RogueEventType::RET_DropReward);
  End();
  Play("wait 10");
  for (const bool isAway : {true, false}) app.host->OnPause(isAway);
  Play("wait 300\nexpect no text \"Try Again\"\ntap end/end\nwait object BattleRoguePveEndView");
}
}  // namespace

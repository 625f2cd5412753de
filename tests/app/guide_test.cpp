// Whatever is wrong with a guide: who follows it gets out of it again.

#include <gtest/gtest.h>

#include "base/messages/guidemsg.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/hero.h"
#include "core/common/screens/lotteryview.h"
#include "hall_world.h"
#include "net/result_codes.h"
#include "player/models/guide_data.h"
#include "session/battle_manager.h"
#include "session/guide_battle.h"
#include "ui/framework/view_manager.h"

namespace {
struct Trap {
  const char* name;
  std::string steps;  // of a guide that begins with step 1 and would end with step 9
  const char* condition = "";
};

class GuideTest : public testing::TestWithParam<Trap>, protected HallWorld {
 protected:
  GuideDataManager& Guides() { return OwnGuides(); }

  void Lead(const Trap& trap) {
    const std::string document = R"({"nodeList": [{"value": 1, "startId": 1, "finishId": 9, "nodeCondition": ")" +
                                 std::string(trap.condition) + R"("}], "stepList": [)" + trap.steps + "]}";
    Guides().document = document;
    Guides().guideOpen = true;
    Guides().InitGuideData(std::string(64, '\0'), 1);
    Tell(GuideMsg::StartLobbyGuideCheck());
    Settle();
  }

  Weak<Object> Part(std::string_view name) {
    for (const Weak<Object>& object : app.scenes.All()) {
      if (object->Active() && object->Path().ends_with("GuideManager/" + std::string(name))) return object;
    }
    return {};
  }

  // Touches the middle of the screen now and then, and the way out once it is there.
  bool GetsOut() {
    for (int i = 0; i < 40; ++i) {
      for (int frame = 0; frame < 15; ++frame) Frame();
      if (!Guides().IsInGuide() && !Part("mask")) return true;
      Play(Part("skip") ? "tap GuideManager/skip" : "tap 640 400");
    }
    return false;
  }
};

TEST_P(GuideTest, LetsThePlayerOut) {
  Lead(GetParam());
  EXPECT_TRUE(GetsOut());
  Settle();
  EXPECT_TRUE(app.interface.At({30, 30}) == nullptr || !Part("mask"));
}

INSTANTIATE_TEST_SUITE_P(
    Traps, GuideTest,
    testing::Values(Trap{"AButtonThatIsntThere",
                         R"({"id": 1, "nextId": 9, "useArrow": true, "arrowData": {"objPath": "No/such"}})"},
                    Trap{"SomethingThatCantBePressed",
                         R"({"id": 1, "nextId": 9, "useArrow": true, "arrowData": {"objPath": "LobbyNewView"}})"},
                    Trap{"AScreenThatIsClosed",
                         R"({"id": 1, "nextId": 2, "completeType": 4, "beforeStepStart": "4@59"},
                {"id": 2, "nextId": 9, "useArrow": true, "beforeStepStart": "2@",
                 "arrowData": {"objPath": "ShopView/back"}})"},
                    Trap{"AnEventThatNeverComes",
                         R"({"id": 1, "nextId": 9, "completeType": 2}, {"id": 9, "completeType": 4})"},
                    Trap{"WordsThatNobodyWrote",
                         R"({"id": 1, "nextId": 9, "completeType": 1, "useDialog": true, "npcMsgId": 4711})"},
                    Trap{"StepsInACircle",
                         R"({"id": 1, "nextId": 2, "completeType": 4}, {"id": 2, "nextId": 1, "completeType": 4})"},
                    Trap{"AStepThatLeadsNowhere", R"({"id": 1, "nextId": 4711, "completeType": 4})"},
                    Trap{"UnknownActions",
                         R"({"id": 1, "nextId": 9, "completeType": 6, "beforeStepStart": "77@1|1@|1@99|4@12345",
                 "needSendMessage": true, "handFunction": 5, "handParams": "12345"})"},
                    Trap{"AKindThatDoesntExist", R"({"id": 1, "nextId": 9, "completeType": 77})"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(GuideTest, TheBackKeyOffersTheWayOut) {
  Lead({"", R"({"id": 1, "nextId": 9, "useArrow": true, "arrowData": {"objPath": "LobbyNewView/mail"}})"});
  EXPECT_TRUE(Guides().IsInGuide());
  EXPECT_FALSE(Part("skip"));
  Play("key back");
  EXPECT_TRUE(Part("skip"));
  Play("key back");
  EXPECT_FALSE(Guides().IsInGuide());
}

TEST_F(GuideTest, AHintThatAppearsUnderAFingerLeavesItItsButton) {
  const Rect button =
      Interface::ScreenRectangle(*app.scenes.FindComponent<ViewManager>()->GetObject().FindDeep("mail"));
  const Vec2f middle = button.Min() + button.Size() * 0.5f;
  app.input.TouchDown(Input::kMouse, middle);
  Settle();
  Lead({"", R"({"id": 1, "nextId": 9, "completeType": 5, "useArrow": true,
                "arrowData": {"objPath": "LobbyNewView/mail"}})"});
  app.input.TouchUp(Input::kMouse, middle);
  Play("wait object MailView");
}

TEST_F(GuideTest, WhatAStepOnlySpeaksOfIsntPressed) {
  Lead({"", R"({"id": 1, "nextId": 9, "completeType": 6, "useArrow": true,
                "arrowData": {"objPath": "LobbyNewView/mail"}})"});
  Play("tap GuideManager/arrow\nwait still\nexpect no object MailView");
  EXPECT_FALSE(Part("arrow"));
  // Unless the game goes on meanwhile.
  Lead({"", R"({"id": 1, "nextId": 9, "completeType": 7, "useArrow": true,
                "arrowData": {"objPath": "LobbyNewView/mail"}})"});
  Play("tap GuideManager/arrow\nwait object MailView");
  EXPECT_TRUE(Guides().IsInGuide());
}

TEST_F(GuideTest, AHintOnAPageComesWithThePage) {
  Lead({"", R"({"id": 1, "nextId": 9, "completeType": 5, "useArrow": true,
                "arrowData": {"objPath": "Panel/free"}})"});
  OpenScreen(Screens::LotteryView::kType);
  const ViewManager& views = *app.scenes.FindComponent<ViewManager>();
  const View& page = *views.GetView(Screens::LotteryView::kType);
  ASSERT_FALSE(page.HasCome());
  for (int i = 0; i < 600 && !page.HasCome(); ++i) {
    EXPECT_FALSE(Part("arrow"));
    Frame();
  }
  Settle();
  EXPECT_TRUE(Part("arrow"));
}

// The server knows fewer guides than the document: it refuses to note this one.
TEST_F(GuideTest, ARefusalToNoteAGuideDoesntRepeatIt) {
  const std::string document = R"({"nodeList": [{"value": 9000, "startId": 1, "finishId": 1}],
                                   "stepList": [{"id": 1, "completeType": 6}]})";
  Guides().document = document;
  Guides().guideOpen = true;
  Guides().InitGuideData(std::string(64, '\0'), 1);
  for (int i = 0; i < 2; ++i) {
    Tell(GuideMsg::StartLobbyGuideCheck());
    Settle();
    EXPECT_TRUE(GetsOut());
  }
  EXPECT_TRUE(Guides().IsGuideComplete(9000));
  EXPECT_FALSE(Part("mask"));
}

// Nobody loses the first battle, whatever lesson he falls in.
TEST_F(GuideTest, WhoeverFallsInTheFirstBattleIsHelpedUp) {
  Guides().guideOpen = true;
  Guides().InitGuideData(std::string(64, '\0'), 0);
  StartGuideBattle();
  Play("wait text \"On your feet\"\nwait 100\ntap 640 300\nwait text \"Drag the stick\"");
  auto& hero = const_cast<Hero&>(*BattleManager::Instance().GetPlayer());
  hero.healthMgr->UpdateHp(-hero.healthMgr->curMaxHp(), false);
  Play("wait text \"too much for one\"\nwait 100\ntap 640 300\nwait object BattleCGView");
}
}  // namespace

/*
 * Drives the view manager with messages and checks what the screens are told and which of them is
 * in front. The fixture puts a TestView in place of four real screens, and these write their
 * shows, updates, returns and refreshes to one shared log. After empties that log, sends a message
 * and hands back what it caused, so an expected list is the whole effect of that one message. The
 * back key and the scene change are driven through the UiWorld instead.
 */
#include <gtest/gtest.h>

#include "base/messages/globalmsg.h"
#include "base/messages/viewmsg.h"
#include "core/common/screens/equipinfopopview.h"
#include "core/common/screens/growthattackscoretipview.h"
#include "core/common/screens/heroview.h"
#include "core/common/screens/mailview.h"
#include "engine/ui/canvas.h"
#include "ui_world.h"

namespace {
std::vector<std::string> calls;
int refusals = 0;  // how often a screen doesn't close when it is asked to

// Answers with the real screen's ScreenInfo, which also gives the log its names.
template <class Screen>
struct TestView final : View {
  Text title{*this, "title"};
  Button close{*this, "close", &TestView::HideView};
  On changed{*this, GlobalMsg::DailyRefresh::kId, &TestView::OnDay};

  const ScreenInfo& Info() const override { return GetScreenInfo(Screen::kType); }
  void Note(std::string_view what) { calls.push_back(std::string(this->Info().name) + " " + std::string(what)); }
  // The arguments begin after the null that follows the screen's type: `show, kHero, nullptr, 7`
  // is noted as "HeroView shows 7", and a Show with the type alone as "HeroView shows".
  void BeginShow(const Args& args) override {
    View::BeginShow(args);
    Note(args.empty() ? "shows" : "shows " + std::to_string(args[0].As<int>()));
  }
  void UpdateView(const Args&) override { Note("updates"); }
  void OnUncovered() override { Note("returns"); }
  void OnDay() { Note("hears"); }
  // Each refusal is used up by one call that leaves the screen open. The cast gives both branches
  // the type void. The fixture doesn't reset the counter, so a test has to use up what it sets.
  void HideView() override { refusals > 0 ? void(--refusals) : View::HideView(); }
};

constexpr MsgId show = ViewMsg::Show::kId, hide = ViewMsg::Hide::kId, hideSelf = ViewMsg::HideSelf::kId,
                hideAllViews = ViewMsg::HideAllViews::kId, showChild = ViewMsg::ShowChild::kId;

// Screens of the lobby.
class ViewManagerTest : public testing::Test {
 protected:
  // The log outlives a test, so what an earlier one left is dropped here, before the first
  // message.
  ViewManagerTest() {
    Replace<Screens::HeroView>();
    Replace<Screens::MailView>();
    Replace<Screens::EquipInfoPopView>();
    Replace<Screens::GrowthAttackScoreTipView>();
    calls.clear();
  }

  template <class Screen>
  void Replace() {
    world.Replace<TestView<Screen>>(Screen::kType);
  }

  template <class... Values>
  std::vector<std::string> After(MsgId message, const Values&... values) {
    calls.clear();
    world.Send(message, values...);
    return calls;
  }

  UiWorld world;
  static constexpr auto kHero = Screens::HeroView::kType, kMail = Screens::MailView::kType,
                        kPop = Screens::EquipInfoPopView::kType;
  using Calls = std::vector<std::string>;
};
}  // namespace

TEST_F(ViewManagerTest, ScriptsCanReplaceWhatScreensHearAndAnswer) {
  for (const char* name : {"PlayerNews.OnAttackScore", "LoginView.OnStart", "LoginView.Renew", "LoginView.start",
                           "LoginView.startLogin", "LoginView.LoginAccount", "PlayerRow.card"}) {
    EXPECT_TRUE(HasOperation(name)) << name;
  }
  // Near misses of the names above: `StartLogin` differs from `startLogin` only in a capital, so
  // the lookup has to mind case.
  for (const char* name : {"PlayerNews.OnAtackScore", "LoginView.strat", "LoginView.StartLogin",
                           "LoginView.LoginAcount", "LoginVeiw.start"}) {
    EXPECT_FALSE(HasOperation(name)) << name;
  }
}

TEST_F(ViewManagerTest, ScreensCoverEachOtherByLayerAndReturnWhenTheOthersClose) {
  EXPECT_EQ(After(show, kHero, nullptr, 7), Calls{"HeroView shows 7"});
  After(show, kPop);
  After(show, kMail);
  EXPECT_EQ(world.views.currentView(), kPop) << "pop-ups lie above pages, whatever came last";
  // Without a type it closes the front screen, here the pop-up. The hero's page hears nothing, as
  // the mail still covers it.
  EXPECT_EQ(After(hideSelf), Calls{"MailView returns"});
  EXPECT_EQ(world.views.currentView(), kMail);
  EXPECT_EQ(After(show, kHero), Calls{"HeroView updates"}) << "it was open all the time";
  EXPECT_EQ(world.views.currentView(), kHero);
  // The second Hide finds the page closed already and must leave the mail in front.
  After(hide, kHero);
  After(hide, kHero);
  EXPECT_EQ(world.views.currentView(), kMail);
  EXPECT_EQ(After(show, kHero), Calls{"HeroView shows"});
  After(hideAllViews);
  EXPECT_EQ(world.views.currentView(), kNoScreen);
}

TEST_F(ViewManagerTest, ARiseThatIsToldKeepsNoScreenFromReturning) {
  After(show, kHero);
  After(show, kPop);
  After(show, Screens::GrowthAttackScoreTipView::kType);
  // The tip is still open here, yet the hero's page returns, so a tip doesn't count as a cover.
  // Closing it afterwards has nothing left to bring back.
  EXPECT_EQ(After(hide, kPop), Calls{"HeroView returns"});
  EXPECT_EQ(After(hide, Screens::GrowthAttackScoreTipView::kType), Calls{});
  EXPECT_EQ(world.views.currentView(), kHero);
}

TEST_F(ViewManagerTest, TheRibbonOfACoveredPopUpIsHiddenInFightsToo) {
  After(show, kMail);
  Object& ribbon = *world.views.GetView(kMail)->GetObject().FindDeep("TitlePlate");
  for (const bool isLobby : {true, false}) {
    world.views.isLobby = isLobby;
    After(show, kPop);
    EXPECT_EQ(ribbon.GetOrAdd<CanvasGroup>().alpha, 0) << isLobby;
    After(hide, kPop);
    EXPECT_EQ(ribbon.GetOrAdd<CanvasGroup>().alpha, 1) << isLobby;
  }
}

TEST_F(ViewManagerTest, AChildLeadsBackToItsParentOnce) {
  After(show, kHero);
  EXPECT_EQ(After(showChild, kHero, kMail), Calls{"MailView shows"});
  // The parent is closed, not merely covered, so it comes back with "shows" instead of "returns".
  EXPECT_EQ(world.views.GetView(kHero), nullptr);
  EXPECT_EQ(After(hide, kMail), Calls{"HeroView shows"});
  EXPECT_EQ(world.views.currentView(), kHero);
  // The Hide of the child used up the way back, so closing the parent opens nothing.
  After(hide, kHero);
  EXPECT_EQ(world.views.currentView(), kNoScreen);

  After(show, kHero);
  After(showChild, kHero, kMail);
  After(hideAllViews);
  EXPECT_EQ(world.views.currentView(), kNoScreen) << "closing all doesn't open the parent again";
}

TEST_F(ViewManagerTest, TheBackKeyClosesWhatIsInFront) {
  After(show, kHero);
  After(show, kPop);
  // The pop-up refuses the first press, which must not pass on to the page below.
  refusals = 1;
  world.backKey.Press();
  EXPECT_EQ(world.views.currentView(), kPop);
  world.backKey.Press();
  EXPECT_EQ(world.views.currentView(), kHero) << "a screen that stayed keeps the key";
  world.backKey.Press();
  EXPECT_EQ(world.views.currentView(), kNoScreen);

  After(show, kHero);
  After(show, kMail);
  After(show, kHero);
  world.backKey.Press();
  EXPECT_EQ(world.views.currentView(), kMail) << "the hero's page came in front again";

  // The mail is still open from before. The hero's page opens between it and the pop-up, so the
  // key takes the pop-up first.
  After(show, kPop);
  After(show, kHero);
  world.backKey.Press();
  EXPECT_EQ(world.views.currentView(), kHero) << "it opened behind the pop-up";
}

TEST_F(ViewManagerTest, ScreensListenFromTheirFirstShowUntilTheSceneChanges) {
  const auto day = [this] { return After(GlobalMsg::DailyRefresh::kId); };
  EXPECT_EQ(day(), Calls{});
  After(ViewMsg::Show::kId, kHero);
  After(ViewMsg::Hide::kId, kHero);
  EXPECT_EQ(day(), Calls{"HeroView hears"}) << "also while it is closed";
  world.loader.CleanCache();
  world.app.Steps(1);
  EXPECT_EQ(day(), Calls{});
}

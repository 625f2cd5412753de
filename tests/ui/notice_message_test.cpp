#include "ui/framework/notice_message.h"

#include <gmock/gmock.h>

#include "config/packed_config.h"
#include "core_world.h"
#include "ui/framework/back_button.h"

namespace {
// The layer in the packed sample data, and what a player can see and press there.
class NoticeMessageTest : public testing::Test, protected CoreWorld {
 protected:
  NoticeMessageTest() : CoreWorld(GAME_DATA) {
    ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA));
    app.scenes.New("Notices").Add<NoticeMessage>();
  }

  template <class Kind>
  std::vector<Kind*> Shown() {
    return app.scenes.Find("Notices")->GetInChildren<Kind>();
  }
  template <class Kind>
  std::string Texts() {
    std::string texts;
    for (Kind* notice : Shown<Kind>()) texts += notice->tips->text + ";";
    return texts;
  }

  std::string pressed;
  NoticeAction Note(const char* text) {
    return [this, text] { pressed += text; };
  }
};

TEST_F(NoticeMessageTest, OneMessageHasOneBoxWithTheLatestActions) {
  screens.ShowDialog("Sell?", Note("old"));
  screens.ShowDialog("Buy?", Note("buy"), Note("keep"));
  screens.ShowDialog("Sell?", Note("new"));
  EXPECT_EQ(Texts<WindowBoxs>(), "Buy?;Sell?;");
  Shown<WindowBoxs>()[1]->sure->Press();
  Shown<WindowBoxs>()[0]->cancel->Press();
  EXPECT_EQ(pressed, "newkeep");
  EXPECT_EQ(Texts<WindowBoxs>(), "");

  screens.ShowDialog("Again?", [&] { screens.ShowDialog("Again?", Note("!")); });
  Shown<WindowBoxs>()[0]->sure->Press();
  EXPECT_EQ(Texts<WindowBoxs>(), "Again?;") << "asked once more by its own answer";
}

TEST_F(NoticeMessageTest, TouchesBesideABoxCloseItOnlyWhereThatIsAllowed) {
  const auto touchBeside = [&] {
    Object& mask = Shown<NoticeBox>()[0]->mask.GetObject();
    app.interface.Send(mask, {.kind = PointerEvent::Click});
  };
  screens.ShowConfirm("Hello", Note("a"), false);
  touchBeside();
  EXPECT_EQ(Texts<NoticeBox>(), "");
  screens.ShowConfirm("No way around", Note("b"), true);
  touchBeside();
  EXPECT_EQ(Texts<NoticeBox>(), "No way around;");
  // It is closed when its action shows the next one.
  screens.ShowConfirm(
      "No way around", [&] { screens.ShowConfirm("No way around", Note("c"), true); }, true);
  Shown<NoticeBox>()[0]->sure->Press();
  EXPECT_EQ(Texts<NoticeBox>(), "No way around;");
  EXPECT_EQ(pressed, "");
}

TEST_F(NoticeMessageTest, TheBackKeyCancelsABoxAndPressesTheOnlyWayOutOfAForcedOne) {
  UiBackButtonMgr backKey(app);
  screens.ShowConfirm("No way around", Note("a"), true);
  screens.ShowConfirm("Hello", Note("b"), false);
  screens.ShowDialog("Sell?", Note("sell"), Note("keep"));
  for (int i = 0; i < 3; ++i) backKey.Press();
  EXPECT_EQ(Texts<NoticeBox>(), "");
  EXPECT_EQ(pressed, "keepa");
}

TEST_F(NoticeMessageTest, TheBackKeyAnswersABoxThatLiesAboveTheTutorial) {
  UiBackButtonMgr backKey(app);
  screens.ShowDialog("Quit?", Note("quit"), Note("stay"));
  Object& guide = app.scenes.New("Guide");
  guide.Add<UiBackButtonNode>().isGuideNode = true;
  backKey.Press();
  EXPECT_EQ(pressed, "stay");
}

TEST_F(NoticeMessageTest, ATipGivesWayToTheNextUnlessItIsToRemain) {
  screens.ShowTip("first", false, false);
  app.Steps(30);
  screens.ShowTip("second", false, false);
  screens.ShowTip("stays", true, false);
  app.Steps(30);
  EXPECT_EQ(Texts<WindowTips>(), "second;stays;");
  app.Steps(60 * 3);
  EXPECT_EQ(Texts<WindowTips>(), "");
}

TEST_F(NoticeMessageTest, TheLockTakesTouchesAtOnceAndShowsItsCircleLater) {
  const auto circle = [&] { return app.scenes.Find("Notices/LockScreen/Circle") ? "shown" : "hidden"; };
  screens.Lock();
  EXPECT_TRUE(app.scenes.Find("Notices/LockScreen"));
  app.Steps(20);
  EXPECT_STREQ(circle(), "hidden");
  app.Steps(20);
  EXPECT_STREQ(circle(), "shown");
  screens.Lock(false);
  app.Steps(60);
  EXPECT_STREQ(circle(), "hidden");
  screens.UnLockAll();
  EXPECT_FALSE(app.scenes.Find("Notices/LockScreen"));
}

}  // namespace

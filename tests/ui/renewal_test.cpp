#include "ui/framework/renewal.h"

#include <gmock/gmock.h>

#include "base/log.h"
#include "base/messages/lobbyviewmsg.h"
#include "base/replacements.h"
#include "core/common/screens/mailview.h"
#include "core/common/time_manager.h"
#include "net/commands/social.h"
#include "net/messages/social.pb.h"
#include "player/changes.h"
#include "ui_world.h"

namespace {
using testing::ElementsAre;
using testing::HasSubstr;

std::vector<std::string> calls;

struct Part final : Renewed {
  void Renew() override {
    calls.push_back(GetObject().name);
    if (onRenew) onRenew();
  }
  std::function<void()> onRenew;
};

struct Line final : UiPart {
  Text text{*this, "text"};
  Button take{*this, "take", "Take", [](Line& line) { calls.push_back(line.text->text); }};
};
REGISTER_COMPONENT(Line);

struct AskingView final : View {
  RowList<Line> lines{*this, "lines"};
  std::vector<std::string> names;

  AskingView() { showMode = ViewShowMode::WaitNetwork; }
  const ScreenInfo& Info() const override { return GetScreenInfo(Screens::MailView::kType); }
  void BeginShow(const Args& args) override {
    if (args.empty()) OpenWith<MailGet>({}, &AskingView::OnMails);
  }
  void OnMails() { names = {"a", "b", "c"}; }
  void Renew() override {
    calls.push_back("screen");
    lines.Renew(int(names.size()), [this](Line& line, int i) { line.text.Set(names[std::size_t(i)]); });
  }
};

class RenewalTest : public testing::Test {
 protected:
  RenewalTest() {
    world.app.Steps(2);
    calls.clear();
  }
  std::vector<std::string> After(int frames) {
    calls.clear();
    world.app.Steps(frames);
    return calls;
  }
  Part& Add(Object& object) { return object.Add<Part>(); }

  std::vector<std::string> errors;
  Log::Listener listener{[this](Log::Level level, std::string_view line) {
    if (level == Log::Level::Error) errors.emplace_back(line);
  }};
  UiWorld world;
};

TEST_F(RenewalTest, OuterPartsComeFirstAndTenChangesAreOne) {
  Object& outer = world.app.scenes.New("outer");
  Object& inner = outer.NewChild("inner");
  Add(inner);
  Part& part = Add(outer);
  EXPECT_THAT(After(3), ElementsAre("outer", "inner"));
  for (int i = 0; i < 10; ++i) PlayerState::Changed();
  EXPECT_THAT(After(3), ElementsAre("outer", "inner"));
  part.RenewSoon();
  EXPECT_THAT(After(3), ElementsAre("outer"));
  Tell(LobbyViewMsg::CheckRedPoint());
  EXPECT_THAT(After(3), ElementsAre("outer", "inner")) << "a script that still sends this is heard";
}

TEST_F(RenewalTest, WhatIsShownAgainIsBroughtUpToDateInTheSameFrame) {
  Object& outer = world.app.scenes.New("outer");
  Object& inner = outer.NewChild("inner");
  Part& part = Add(outer);
  Add(inner);
  After(1);
  inner.SetActive(false);
  After(1);
  inner.SetActive(true);
  EXPECT_THAT(After(2), ElementsAre("inner")) << "though nothing has changed";
  inner.SetActive(false);
  part.onRenew = [&] { inner.SetActive(true); };
  PlayerState::Changed();
  EXPECT_THAT(After(1), ElementsAre("outer", "inner"));
  part.onRenew = [&] { inner.Destroy(); };
  PlayerState::Changed();
  EXPECT_THAT(After(2), ElementsAre("outer"));
}

TEST_F(RenewalTest, PartsThatChangeWhatTheyShowAreNamedAndWakeNobody) {
  for (const char* name : {"one", "other"}) {
    Add(world.app.scenes.New(name)).onRenew = [] { PlayerState::Changed(); };
  }
  EXPECT_EQ(After(5).size(), 2u);
  EXPECT_THAT(errors, ElementsAre(HasSubstr("Part.Renew changes"), HasSubstr("Part.Renew changes")));
}

TEST_F(RenewalTest, PartsThatWakeEachOtherAreNamed) {
  Part& one = Add(world.app.scenes.New("one"));
  Part& other = Add(world.app.scenes.New("other"));
  one.onRenew = [&] { other.RenewSoon(); };
  other.onRenew = [&] { one.RenewSoon(); };
  After(1);
  EXPECT_THAT(errors, testing::Not(testing::IsEmpty()));
}

TEST_F(RenewalTest, AnErrorEndsOneRenewAndAScriptCanReplaceIt) {
  Add(world.app.scenes.New("one")).onRenew = [] { throw std::runtime_error("no row"); };
  Add(world.app.scenes.New("other"));
  EXPECT_THAT(After(3), ElementsAre("one", "other"));
  EXPECT_THAT(errors, ElementsAre(HasSubstr("Part.Renew failed: no row")));
  Replacements::Set("Part.Renew", [](const Args&, const std::function<void()>&) { calls.push_back("script"); });
  PlayerState::Changed();
  EXPECT_THAT(After(3), ElementsAre("script", "script"));
  Replacements::Clear();
}

TEST_F(RenewalTest, TheEndOfACountDownIsAChange) {
  double seconds = 0;
  TimeManager& time = TimeManager::Instance();
  time.stopwatch = [&] { return seconds; };
  time.ResetSystemTime(6000, 0, 0);
  Add(world.app.scenes.New("offer"));
  After(1);
  time.GetLeftTimeSpan({6010});
  seconds = 10;
  EXPECT_THAT(After(2), ElementsAre());
  seconds = 11;
  EXPECT_THAT(After(2), ElementsAre("offer"));
  seconds = 59;
  EXPECT_THAT(After(2), ElementsAre());
  seconds = 60;
  EXPECT_THAT(After(2), ElementsAre("offer")) << "and so is each minute";
  time.stopwatch = {};
}

TEST(ChosenOrNeighbourTest, WhatIsGoneLeavesTheChoiceToItsNeighbour) {
  const std::vector before{5, 2, 9, 4};
  using List = std::vector<int>;
  EXPECT_EQ(ChosenOrNeighbour(9, before, List{4, 9, 2}), 9) << "it has only moved";
  EXPECT_EQ(ChosenOrNeighbour(2, before, List{5, 9, 4}), 9);
  EXPECT_EQ(ChosenOrNeighbour(2, before, List{5, 4}), 4) << "the next one that is left";
  EXPECT_EQ(ChosenOrNeighbour(4, before, List{5, 2}), 2) << "it was the last";
  EXPECT_EQ(ChosenOrNeighbour(0, before, List{3, 5}), 3) << "nothing was chosen";
  EXPECT_EQ(ChosenOrNeighbour(5, before, List{}), 0);
}

class RenewedScreenTest : public RenewalTest {
 protected:
  RenewedScreenTest() {
    world.Replace<AskingView>(Screens::MailView::kType);
    screen = static_cast<AskingView*>(world.loader.Load(Screens::MailView::kType));
  }

  Weak<AskingView> screen;
};

TEST_F(RenewedScreenTest, AScreenThatWaitsIsFilledWhenItsAnswerIsThere) {
  OpenScreen(Screens::MailView());
  PlayerState::Changed();
  EXPECT_THAT(After(3), ElementsAre());
  MailGetResponse reply;
  reply.set_result(1);
  HttpResponse response;
  response.status = 200;
  response.body = reply.SerializeAsString();
  world.protocol.Update(0);
  world.protocol.OnHttpRequestResult(response);
  EXPECT_THAT(After(1), ElementsAre("screen"));
  EXPECT_EQ(screen->lines->VisibleRows().size(), 3u);
  EXPECT_FALSE(screen->GetObject().Find("Mask")->ActiveSelf());
}

TEST_F(RenewedScreenTest, AListKeepsItsPlaceAndCellsAndWaitsForAFinger) {
  for (int i = 0; i < 100; ++i) screen->names.push_back(std::to_string(i));
  OpenScreen(Screens::MailView::kType, 1);
  EXPECT_THAT(calls, ElementsAre("screen")) << "at once";
  ASSERT_GT(screen->lines->VisibleRows().size(), 3u);
  world.app.Steps(30);  // it has appeared

  screen->lines->SetScrollPosition(96 * 10);
  const std::vector<Object*> rows = screen->lines->VisibleRows();
  const int row = std::stoi(rows[1]->Get<Line>()->text->text);
  Object& button = rows[1]->Get<Line>()->take.GetObject();
  const Vec2f place = Interface::ScreenRectangle(button).Center();
  world.app.input.TouchDown(1, place);
  world.app.Steps(1);
  screen->names.erase(screen->names.begin());
  PlayerState::Changed();
  EXPECT_THAT(After(3), ElementsAre("screen"));
  EXPECT_EQ(rows[1]->Get<Line>()->text->text, std::to_string(row));
  world.app.input.TouchUp(1, place);
  EXPECT_THAT(After(1), ElementsAre(std::to_string(row)));
  EXPECT_EQ(rows[1]->Get<Line>()->text->text, std::to_string(row + 1)) << "in the frame of the tap, after it";
  EXPECT_EQ(screen->lines->VisibleRows(), rows);
  EXPECT_EQ(screen->lines->ScrollPosition(), 96 * 10);

  screen->names.resize(2);
  PlayerState::Changed();
  world.app.Steps(60);
  EXPECT_EQ(screen->lines->VisibleRows().size(), 2u);
  EXPECT_THAT(errors, ElementsAre());
}
}  // namespace

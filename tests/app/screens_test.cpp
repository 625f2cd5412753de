// Every screen of the client, in the hall of a player who has logged in to the local server. A screen joins by being
// registered; one that needs arguments gets them from SampleFor.
//
//   SCREEN_PICTURES=/tmp/screens build/release/tests/app_test     also draws each of them, in all languages

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <set>
#include <span>

#include "base/guard.h"
#include "base/log.h"
#include "battle/battle.h"
#include "battle/data/records/behaviour.h"
#include "battle/data/unit_data.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/hero.h"
#include "battle/graph/actions.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/map.h"
#include "battle/view/scene_point.h"
#include "config/tables/taskcondition.h"
#include "core/common/language_manager.h"
#include "core/common/time_manager.h"
#include "core/common/view_type.h"
#include "engine/ui/interface.h"
#include "engine/ui/kit.h"
#include "hall_world.h"
#include "net/result_codes.h"
#include "player/changes.h"
#include "player/models/mails.h"
#include "servers/game/counters.h"
#include "ui/battle/room_panel.h"
#include "ui/framework/notice_message.h"
#include "ui/framework/text_effects.h"

namespace {
const char* const kPictures = std::getenv("SCREEN_PICTURES");

class ScreensTest : public testing::Test, protected HallWorld {
 protected:
  explicit ScreensTest(std::string_view player = "Ann")
      : HallWorld(kPictures ? Screen::Offscreen : Screen::None, player) {}

  void Photograph(const ScreenInfo& screen) {
    LanguageManager& languages = LanguageManager::Instance();
    for (const auto& [language, name] : {std::pair{LanguageTypeEnum::CN, "cn"},
                                         {LanguageTypeEnum::TW, "tw"},
                                         {LanguageTypeEnum::KR, "kr"},
                                         {LanguageTypeEnum::EN, "en"}}) {
      languages.SetCurrentLanguage(language);
      ForgetScreens();
      Open(screen.type);
      Play("wait 20\nscreenshot " + std::string(screen.name) + "-" + name + ".png", kPictures);
      CloseAll();
    }
    ForgetScreens();
  }

  std::vector<ButtonWidget*> Buttons(ViewType type) {
    View* view = app.scenes.FindComponent<ViewManager>()->GetView(type);
    return view ? view->GetObject().GetInChildren<ButtonWidget>() : std::vector<ButtonWidget*>();
  }

  bool ClosesByATouch(ViewType type) {
    View* view = app.scenes.FindComponent<ViewManager>()->GetView(type);
    const Weak<Object> info = view ? view->Find("Info") : Weak<Object>();
    return info && info->Get<ClickListener>();
  }

  // What can be touched there, buttons that are switched off included. Of rows that are alike the first ones count.
  std::map<std::string, Weak<PointerListener>> Touchables(ViewType type) {
    constexpr int kRows = 5;
    std::map<std::string, Weak<PointerListener>> found;
    View* view = app.scenes.FindComponent<ViewManager>()->GetView(type);
    if (!view) return found;
    std::map<std::string, int> rows;
    for (PointerListener* each : view->GetObject().GetInChildren<PointerListener>()) {
      const std::string path = each->GetObject().Path();
      if (!each->Running() || !each->Takes(PointerEvent::Click) || ++rows[path] > kRows) continue;
      found.emplace(Format("{0} {1}", path, rows[path]), each);
    }
    return found;
  }

  void Touch(PointerListener& part) {
    auto* button = dynamic_cast<ButtonWidget*>(&part);
    Guard(part.GetObject().Path(), [&] { button ? button->Press() : part.OnPointer({}); });
    Settle();
  }

  // Opens the screen, touches its parts in that order and says yes where it is asked. Names what could be touched then.
  using Way = std::vector<std::string>;
  Way Follow(ViewType type, const Way& way) {
    Open(type);
    for (const std::string& name : way) {
      const auto parts = Touchables(type);
      if (const auto part = parts.find(name); part != parts.end()) Touch(*part->second);  // or it was taken meanwhile
    }
    Way next;
    for (const auto& [name, part] : Touchables(type)) next.push_back(name);
    if (PlayScript(app, "").Find("Sure")) Play("tap Sure");
    Settle();
    ReturnToHall();
    const std::string last = way.empty() ? "" : way.back();
    // Whoever was put before a house enters it a moment later.
    if (last.find("LobbyMapPopView") != last.npos || last.find("GoBtn") != last.npos) Play("wait 60");
    // What was won slides by, one after another.
    if (last.find("/submit ") != last.npos || last.find("/claim ") != last.npos) Play("wait 150");
    return next;
  }

  void StartFight() {
    BattleData battle;
    battle.battleType = BattleType::BT_PVE;
    battle.battleId = 1001;
    BattleManager::Instance().StartBattle({.data = battle});
  }

  // On a phone nobody can read what is smaller. Cells scale their content; other objects only grow into their place.
  void ExpectReadableTexts(ViewType type) {
    View* view = app.scenes.FindComponent<ViewManager>()->GetView(type);
    for (const TextWidget* text : view ? view->GetObject().GetInChildren<TextWidget>() : std::vector<TextWidget*>()) {
      float size = text->style.size;
      for (const Object* object = &text->GetObject(); object != &view->GetObject(); object = object->Parent().get()) {
        if (object->name == "Content") size *= object->scale.y;
      }
      if (!text->text.empty()) {
        EXPECT_GE(size, Kit::kSmallText - 0.01f) << text->GetObject().Path();
      }
    }
  }

  // However small they have become to do so.
  void ExpectTextsFit(ViewType type) {
    constexpr float kTolerance = 8;  // above and below its letters a line is empty
    View* view = app.scenes.FindComponent<ViewManager>()->GetView(type);
    for (const TextWidget* text : view ? view->GetObject().GetInChildren<TextWidget>() : std::vector<TextWidget*>()) {
      const std::string path = text->GetObject().Path();
      const bool isBlank = text->text.find_first_not_of(' ') == std::string::npos;
      if (isBlank || path.find("/sandbox/") != std::string::npos) continue;  // that is a tool
      const Vec2f place = text->GetObject().Size(), size = text->Layout().size;
      EXPECT_TRUE(size.x <= place.x + 1 && size.y <= place.y + kTolerance)
          << path << ": \"" << text->text << "\" takes " << size.x << " x " << size.y << " of " << place.x << " x "
          << place.y;
    }
  }

  // A finger finds only what is drawn, be it clear.
  void ExpectWithinReach(ViewType type) {
    View* view = app.scenes.FindComponent<ViewManager>()->GetView(type);
    if (!view) return;
    for (const ClickListener* listener : view->GetObject().GetInChildren<ClickListener>()) {
      const std::vector<Graphic*> drawn = listener->GetObject().GetInChildren<Graphic>();
      const bool isWithinReach = std::ranges::any_of(drawn, [](const Graphic* each) { return each->touchable; });
      EXPECT_TRUE(isWithinReach || !listener->onClick) << listener->GetObject().Path();
    }
  }

  void ExpectNoErrors(std::string_view where) {
    for (const std::string& error : std::exchange(errors, {})) ADD_FAILURE() << where << ": " << error;
  }

  std::vector<std::string> errors;
  Log::Listener listener{[this](Log::Level level, std::string_view line) {
    if (level == Log::Level::Error) errors.emplace_back(line);
  }};
};

// In shares, which can be tested side by side. Screens that lead to each other stand together in the list.
constexpr std::size_t kShares = 16;
class ShareOfScreensTest : public ScreensTest, public testing::WithParamInterface<std::size_t> {
 protected:
  ShareOfScreensTest() : ScreensTest("Veteran") {
    CloseAll();
    ForgetScreens();
    games.Change(User().playerInfo.id, ReachGoals);
  }

 private:
  // Or the buttons that claim something would never be pressed to their end.
  static void ReachGoals(Caller& caller) {
    constexpr std::uint32_t kEnough = 100000;
    constexpr int kKinds = 5;
    for (const TaskconditionData& row : GetConfigDic<TaskconditionData>()) {
      for (int kind = 1; kind <= kKinds; ++kind) Count(caller, TaskCondition(row.id), kEnough, kind);
    }
  }
};
INSTANTIATE_TEST_SUITE_P(All, ShareOfScreensTest, testing::Range(std::size_t{0}, kShares));

TEST_P(ShareOfScreensTest, OpenAndCloseAndEveryButtonWorks) {
  const std::size_t all = std::size(kScreens), first = all * GetParam() / kShares;
  for (const ScreenInfo& screen : std::span(kScreens).subspan(first, all * (GetParam() + 1) / kShares - first)) {
    if (screen.view.empty() || !ComponentClass::Named(screen.view)) continue;
    SCOPED_TRACE(std::string(screen.name));
    LeadGuild();
    const std::size_t listeners = MessageManager::Instance().Count();
    Open(screen.type);
    const bool goesByItself = screen.type == ViewType::GrowthAbilityTipView ||
                              screen.type == ViewType::GrowthAttackScoreTipView ||
                              screen.type == ViewType::LotteryAnimView || screen.type == ViewType::RogueLoadingView ||
                              screen.type == ViewType::GuardianExpPopView || screen.type == ViewType::WebShowPopView ||
                              screen.type == ViewType::ThemeRaceBuffPveView;  // a box without supplies
    EXPECT_TRUE(goesByItself || ClosesByATouch(screen.type) || !Buttons(screen.type).empty()) << "there is no way out";
    ExpectReadableTexts(screen.type);
    ExpectTextsFit(screen.type);
    ExpectWithinReach(screen.type);
    Open(screen.type);  // once more while it is open, as a guide may
    CloseAll();
    ForgetScreens();
    EXPECT_EQ(MessageManager::Instance().Count(), listeners);
    ExpectNoErrors("opened and closed");
    std::vector<Way> ways = {{}};  // behind tabs and rows there is more to touch
    std::set<std::string> known;
    for (std::size_t i = 0; i < ways.size(); ++i) {
      const Way way = ways[i];
      for (const std::string& name : Follow(screen.type, way)) {
        if (!known.insert(name).second) continue;
        ways.push_back(way);
        ways.back().push_back(name);
      }
      CloseAll();
      ExpectNoErrors(way.empty() ? "opened" : way.back());
    }
    ForgetScreens();
    EXPECT_FALSE(app.scenes.Find("Notices/LockScreen")) << "the screen is still locked";
    if (kPictures) Photograph(screen);
  }
}

// As a script, a guide or a graph may open it.
TEST_F(ScreensTest, AScreenThatIsOpenedWithoutItsArgumentsHarmsNothingElse) {
  for (const ScreenInfo& screen : kScreens) {
    if (screen.view.empty() || !ComponentClass::Named(screen.view)) continue;
    SCOPED_TRACE(std::string(screen.name));
    OpenScreen(screen.type);
    Settle();
    for (const Weak<ButtonWidget> button : Buttons(screen.type)) {
      try {
        if (button) button->Press();
      } catch (const std::exception&) {  // the finger's own handler logs it
      }
    }
    Settle();
    ReturnToHall();
    CloseAll();
  }
  Play("wait 60");
  CloseAll();
  Play("tap LobbyNewView/mail\nwait object MailView");
}

// What is too long in English was seen above. Korean is the longest of the others.
TEST_F(ScreensTest, KoreanTextsFit) {
  ForgetScreens();
  LanguageManager::Instance().SetCurrentLanguage(LanguageTypeEnum::KR);
  for (const ScreenInfo& screen : kScreens) {
    if (screen.view.empty() || !ComponentClass::Named(screen.view)) continue;
    Open(screen.type);
    ExpectTextsFit(screen.type);
    CloseAll();
  }
}

TEST_F(ScreensTest, ATipLeavesTheHeadingOfAPopUpFree) {
  for (const ViewType type : {ViewType::TeamView, ViewType::ChatView, ViewType::SettingPopView}) {
    Open(type);
    ScreenManager::Instance().ShowTip("Somebody joined the team");
    for (int i = 0; i < 4; ++i) {
      Play("wait 20");
      const Object& heading = *app.scenes.FindComponent<ViewManager>()->GetView(type)->Find("Info/Panel/title");
      const auto tip = app.scenes.FindComponent<WindowTips>();
      ASSERT_TRUE(tip);
      const Rect covered =
          Interface::ScreenRectangle(heading).Intersection(Interface::ScreenRectangle(tip->GetObject()));
      EXPECT_EQ(covered.width * covered.height, 0) << heading.Path();
    }
    CloseAll();
  }
}

TEST_F(ScreensTest, WordsInTextsExplainThemselves) {
  Open(ViewType::SkillBookTipView);
  const auto text = app.scenes.FindComponent<TextLinkClickListener>()->Get<TextWidget>();
  ASSERT_FALSE(text->Layout().links.empty());
  const Rect word = text->Layout().links[0].areas[0];
  const Vec2f place = Interface::LocalToScreen(text->GetObject(), word.Center());
  const int fromTop = int(app.renderer.ScreenSize().y - place.y);
  Play(Format("tap {0} {1}\nwait text \"knocked back\"", int(place.x), fromTop));
}

TEST_F(ScreensTest, AMailThatEndsWhileItIsListedIsNoLongerUnread) {
  Open(ViewType::MailView);
  Play("wait text \"Unread: 5\"");
  OwnMails().front()->pastTime = TimeManager::Instance().GetDateTime();
  PlayerState::Changed();
  Play("wait text \"Unread: 4\"");
}

TEST_F(ScreensTest, ASessionThatEndsWhileAFightLoadsLeadsBackToTheLogin) {
  StartFight();
  Play("wait 2");
  ProtocolManager::Instance().ProcessResultCode(ERR_ACCOUNT_NOT_LOGIN);
  Play("play account.txt Ann\nplay enter.txt");
  EXPECT_FALSE(BattleManager::Instance().battle());
}

TEST_F(ScreensTest, TheTipOfABuffGoesWithIt) {
  StartFight();
  Play("wait object BattleRoot\nwait 130");
  auto& hero = const_cast<Hero&>(*BattleManager::Instance().GetPlayer());
  const auto& rage = *hero.battle.unitData->GetUnitDataInstance<BehaviourData>("Common/UnitData/Behaviour/Rage");
  const int buff = hero.buffMgr->SetupBuffWithData(&hero, rage, nullptr);
  Play("wait object Buff\ntap Buff\nwait object HudTip\nwait 20\nexpect object HudTip");
  hero.buffMgr->RemoveBuffByUids({&buff, 1});
  Play("wait 20\nexpect no object HudTip");
  ReturnToHall();
}

// A trial begins in a room without monsters.
TEST_F(ScreensTest, TheArrowLeadsOutOfAnEmptyRoomAndOverTheBridge) {
  StartFight();
  Play("wait object BattleRoot\nwait 130");
  auto& hero = const_cast<Hero&>(*BattleManager::Instance().GetPlayer());
  const Room& room = *BattleManager::Instance().battle()->map->GetCurRoom();
  const auto door = std::ranges::find(room.allOutCrossDic(), true, &RoomCross::enable);
  ASSERT_NE(door, room.allOutCrossDic().end());
  const Vec2 inside = room.Placed(door->asset->inside), outside = room.Placed(door->asset->point);
  const Vec2 way = (outside - inside).Normalized();
  for (const Vec2 place : {inside - way * 4, outside + way * kHalf}) {
    hero.SetupPosition(place);
    Play("wait 3");
    const Object& arrow = app.scenes.FindComponent<RoomPanel>()->wayOn.GetObject();
    ASSERT_TRUE(arrow.Active());
    const Vec2f shown = arrow.area.position, wanted = ToScene(way);
    EXPECT_GT(shown.x * wanted.x + shown.y * wanted.y, 0) << shown.x << ", " << shown.y;
  }
  ReturnToHall();
}

TEST_F(ScreensTest, ARoomCanOpenAScreenInAFight) {
  const std::span<const GraphActionType> actions[] = {RoomCommandActions()};
  const StateGraph graph(R"({"start":"Open","states":{"Open":{"do":[["DispatchEventState",
      {"msgEventType":0,"sendMsgStr":"ViewMsg.show","viewId":)" +
                             std::to_string(int(ViewType::SettingPopView)) + "}]]}}}",
                         actions);
  StartFight();
  Play("wait object BattleRoot\nwait 130");
  auto& battle = const_cast<Battle&>(*BattleManager::Instance().battle());
  BattleGraphHost host(battle);
  host.room = battle.map->GetCurRoom();
  host.room->graph = std::make_unique<BattleGraph>(graph, host, GraphObject());
  host.room->graph->machine.Start();
  Play("wait object SettingPopView");
  ReturnToHall();
  ExpectNoErrors("in the fight");
}
}  // namespace

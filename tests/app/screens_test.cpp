// Every screen of the client, in the lobby of a player who has logged in to the local server. A screen joins by being
// registered; one that needs arguments gets them from kSamples.
//
//   SCREEN_PICTURES=/tmp/screens build/release/tests/app_test     also draws each of them, in all languages

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <map>

#include "app/client.h"
#include "base/log.h"
#include "config/tables/heroicsoulspell.h"
#include "core/common/language_manager.h"
#include "engine/app.h"
#include "engine/play_script.h"
#include "engine/ui/controls.h"
#include "engine/ui/interface.h"
#include "net/messages/records.pb.h"
#include "player/user_info_manager.h"
#include "servers/game/game_server.h"
#include "servers/resource/resource_server.h"
#include "session/battle_manager.h"
#include "temporary_folder.h"
#include "ui/framework/text_effects.h"
#include "ui/login/login_region_view.h"
#include "ui/rogue/run_offer.h"

namespace {
Item* SomeItem() {
  static Item item(kLotteryPointId, 5);
  return &item;
}
Item* SomeSkillBook() {
  constexpr std::uint64_t kId = 4711;
  ItemManager& bag = UserInfoManager::Instance().items;
  Messages::SkillBook record;
  record.set_id(kId);
  record.set_tplid(107012001);
  record.set_level(1);
  bag.AddSkillBookItem(record);
  return bag.GetItemByDataId(kId);
}
Item* SomeWeapon() {
  static Item item(101014001, 1, {.level = 5, .skillIds = {1011, 3301}, .star = 2});
  item.weaponSkillBookIds = {0, SomeSkillBook()->dataId};
  return &item;
}

MailInfo* SomeMail() {
  Messages::Mail record;
  record.set_tplid(1);
  record.set_title("Welcome, guardian");
  record.set_content("The hall is open to you.");
  record.set_expiretime(4000000000);
  record.add_itemlist()->set_tplid(kLotteryPointId);
  static MailInfo mail(record);
  return &mail;
}
RewardItems* SomeRewards() {
  static RewardItems rewards{{*SomeItem(), *SomeWeapon()}};
  return &rewards;
}

const RegionChoice kNoChange{[](const LoginInfo&) {}};

// What screens are opened with.
using Sample = std::vector<Boxed>;
const std::map<ViewType, std::function<Sample()>> kSamples = {
    {ViewType::PropsTipView,
     [] {
       return Sample{SomeItem(), true};
     }},
    {ViewType::HelpPopView, [] { return Sample{"Each of you needs a key.", "Keys"}; }},
    {ViewType::GuideNewFeaturesView, [] { return Sample{"1"}; }},
    {ViewType::ExplainGuideView, [] { return Sample{"1"}; }},
    {ViewType::MailInfoPopView, [] { return Sample{SomeMail()}; }},
    {ViewType::CommonRewardPopView, [] { return Sample{SomeRewards()}; }},
    {ViewType::RogueBuffSelectPopView,
     [] {
       static const RunOffer offer{.kind = BuffSelectType::BST_RogueBuff, .cards = {{1, 1, 2}, {3, 1, 5}, {4, 2, 3}}};
       return Sample{&offer};
     }},
    {ViewType::EquipTipView,
     [] {
       return Sample{SomeWeapon(), UserInfoManager::Instance().playerInfo.selectAvatar()};
     }},
    {ViewType::SkillBookTipView, [] { return Sample{SomeSkillBook()}; }},
    {ViewType::ServantTipView,
     [] {
       static ServantData servant;
       servant.tplId = 1;
       servant.level = servant.grade = 3;
       servant.starLevel = 2;
       return Sample{&servant};
     }},
    {ViewType::ServantSkillTipsView, [] { return Sample{ConfigUtility::GetHeroicsoulspellData(1).get()}; }},
    {ViewType::LoginRegionServerView,
     [] {
       return Sample{1, 1, &kNoChange};
     }},
};

// Without anything to draw, frames would be over before a server can answer.
struct Pace final : Component {
  void OnFrame() override { usleep(1000); }
};

const char* const kPictures = std::getenv("SCREEN_PICTURES");

class ScreensTest : public testing::Test {
 protected:
  static constexpr const char* kIntoTheLobby = R"(
    wait text "New game data"
    tap Sure
    wait log "track: complete_loading"
    wait 70
    tap account
    type "Ann"
    tap password
    type "secret"
    key enter
    wait text "Everything here"
    tap sure
    wait object start
    tap LoginView/start
    wait object LobbyNewView
    wait 150)";

  void SetUp() override {
    Object& pace = app.scenes.New("Pace");
    pace.KeepAcrossScenes();
    pace.Add<Pace>();
    client.StartApp();
    PlayScript script(app, kIntoTheLobby);
    ASSERT_TRUE(script.Run()) << script.Failure();
  }

  static ClientSettings Settings(const std::string& resources) {
    ClientSettings settings;
    settings.resourceServers = {resources};
    return settings;
  }

  void Open(ViewType type) {
    Sample args = {type, nullptr};
    if (const auto sample = kSamples.find(type); sample != kSamples.end()) {
      const Sample given = sample->second();
      args.insert(args.end(), given.begin(), given.end());
    }
    MessageManager::Instance().DispatchMsgByType(MsgType::ViewMsg::show, Args(args));
    Settle();
  }

  void CloseAll() {
    MessageManager::Instance().Dispatch(MsgType::ViewMsg::hideAllViews);
    MessageManager::Instance().Dispatch(MsgType::NoticeMsg::CleanPool);
    Settle();
  }

  // From the fight that a button began.
  void ReturnToLobby() {
    if (app.scenes.Current() == kLobbyScene) return;
    BattleManager::Instance().Leave();
    PlayScript(app, "wait object LobbyNewView\nwait 60").Run();
  }

  // Until no request is under way.
  void Settle() {
    for (int i = 0; i < 3 || (ProtocolManager::Instance().state() == ProtocolManager::State::Runing && i < 2000); ++i) {
      app.Step(1.0f / 60);
    }
  }

  void Photograph(const ScreenInfo& screen) {
    LanguageManager& languages = LanguageManager::Instance();
    for (const auto& [language, name] : {std::pair{LanguageTypeEnum::CN, "cn"},
                                         {LanguageTypeEnum::TW, "tw"},
                                         {LanguageTypeEnum::KR, "kr"},
                                         {LanguageTypeEnum::EN, "en"}}) {
      languages.SetCurrentLanguage(language);
      ViewLoadManager::Instance().CleanCache();
      Open(screen.type);
      PlayScript(app, "wait 20\nscreenshot " + std::string(screen.name) + "-" + name + ".png", kPictures).Run();
      CloseAll();
    }
    ViewLoadManager::Instance().CleanCache();
    Settle();
  }

  std::vector<ButtonWidget*> Buttons(ViewType type) {
    ViewBase* view = app.scenes.FindComponent<ViewManager>()->GetView(type);
    return view ? view->GetObject().GetInChildren<ButtonWidget>() : std::vector<ButtonWidget*>();
  }

  TemporaryFolder folder;
  App app{{.screen = kPictures ? Screen::Offscreen : Screen::None, .assets = GAME_DATA}};
  GameServer games{folder / "players"};
  ResourceServer resources{GAME_DATA "/../server", games.Url()};
  Client client{app, MakeDesktopPlatform(), folder.path, GAME_DATA, Settings(resources.Url())};

  // A button may lead to a screen that isn't there yet.
  std::vector<std::string> errors;
  Log::Listener listener{[this](Log::Level level, std::string_view line) {
    if (level == Log::Level::Error && !line.starts_with("Load Erro!")) errors.emplace_back(line);
  }};
};

TEST_F(ScreensTest, OpenAndCloseAndEveryButtonWorks) {
  for (const ScreenInfo& screen : kScreens) {
    if (screen.view.empty() || !ComponentClass::Named(screen.view)) continue;
    SCOPED_TRACE(std::string(screen.name));
    const std::size_t listeners = MessageManager::Instance().Count();
    Open(screen.type);
    const std::size_t buttons = Buttons(screen.type).size();
    EXPECT_GT(buttons, 0u) << "there is no way out";
    for (std::size_t i = 0; i < buttons; ++i) {
      const std::vector<ButtonWidget*> shown = Buttons(screen.type);
      if (i < shown.size()) shown[i]->Press();
      Settle();
      ReturnToLobby();
      CloseAll();
      Open(screen.type);
    }
    CloseAll();
    ViewLoadManager::Instance().CleanCache();
    Settle();
    EXPECT_EQ(MessageManager::Instance().Count(), listeners);
    EXPECT_FALSE(app.scenes.Find("Notices/LockScreen")) << "the screen is still locked";
    EXPECT_THAT(errors, testing::IsEmpty());
    errors.clear();
    if (kPictures) Photograph(screen);
  }
}

TEST_F(ScreensTest, WordsInTextsExplainThemselves) {
  Open(ViewType::SkillBookTipView);
  const auto text = app.scenes.FindComponent<TextLinkClickListener>()->Get<TextWidget>();
  ASSERT_FALSE(text->Layout().links.empty());
  const Rect word = text->Layout().links[0].areas[0];
  const Vec2f place = Interface::LocalToScreen(text->GetObject(), word.Center());
  const int fromTop = int(app.renderer.ScreenSize().y - place.y);
  PlayScript script(app, Format("tap {0} {1}\nwait text \"knocked back\"", int(place.x), fromTop));
  EXPECT_TRUE(script.Run()) << script.Failure();
}
}  // namespace

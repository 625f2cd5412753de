#include "app/shared_widgets.h"

#include "app/page_samples.h"
#include "app/reward_samples.h"
#include "battle/setup.h"
#include "config/config_manager.h"
#include "config/packed_config.h"
#include "config/texts/friend.h"
#include "config/texts/smithy.h"
#include "core/audio_mgr.h"
#include "core/client_settings.h"
#include "core/common/app_setting.h"
#include "core/common/language_manager.h"
#include "core/resource_manager.h"
#include "core/scene_load_manager.h"
#include "core/screen_manager.h"
#include "core/u_platform.h"
#include "core/u_resources.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "net/messages/session.pb.h"
#include "player/user_info_manager.h"
#include "servers/game/player.h"
#include "session/sdk_interface.h"
#include "ui/framework/back_button.h"
#include "ui/framework/notice_message.h"
#include "ui/framework/tab_group.h"
#include "ui/framework/view_manager.h"
#include "ui/parts/free_by_advert.h"
#include "ui/parts/help_view.h"
#include "ui/parts/hero_model.h"
#include "ui/parts/player_row.h"
#include "ui/parts/podium.h"
#include "ui/parts/red_point.h"

struct SharedPage::Parts {
  explicit Parts(App& app)
      : folders("", gameData),
        resources(app, folders),
        screens(app.routines),
        pool(app),
        audio(app),
        scenes(app),
        player("", app.preferences),
        loader(app),
        backKey(app),
        sdk(settings) {
    resources.Init();
    AppSetting::Instance().InitFromStr("0:0:0:0:0:1");  // there are adverts
    LanguageManager::Instance().SetCurrentLanguage(LanguageTypeEnum::EN);
  }

  UPlatform folders;
  UResources resources;
  ScreenManager screens;
  ResourceManager pool;
  AudioMgr audio;
  SceneLoadManager scenes;
  UserInfoManager player;
  ViewLoadManager loader;
  UiBackButtonMgr backKey;
  ClientSettings settings;
  SdkInterface sdk;
};

namespace {
const char* const kNames[] = {"Ann", "Bo <b>the bold</b>", "Cara", "Dov", "Emil", "Fay", "Gus"};

UserInfo Somebody(int i) {
  return {.id = static_cast<std::uint64_t>(i + 100),
          .name = kNames[i],
          .headPic = i % 4,
          .framePic = (i + 1) % 4,
          .offlineTime = i % 2 ? 1'700'000'000u : 0u,
          .guardianLevel = static_cast<std::uint32_t>(1 + i * 4),
          .isGM = i == 2};
}
}  // namespace

// Other players, in each way that one meets them, and the small things that stand on many screens.
class PlayersPanel final : public View {
 public:
  RowList<PlayerRow> players{*this, "players", PlayerRow::kHeight};
  RowList<RankRow> ranking{*this, "ranking", RankRow::kHeight};
  PanelOf<Podium> podium{*this, "podium"};
  HelpButton help{*this, "help", Lang::Smithy::HubHelp, Lang::Smithy::HubHelpTitle};
  RedPoint mark{*this, "help/mark", [this] { return !isRead_; }};

  FreeByAdvert offer{*this, "offer", "Free gift", &PlayersPanel::OnSeen};

  void OnSeen() { ScreenManager::Instance().ShowTip("The advert was seen to its end"); }
  void OnCreate() override {
    View::OnCreate();
    constexpr int kCount = std::size(kNames);
    players.Show(kCount, [](PlayerRow& row, int i) {
      const auto greet = [](const UserInfo& user) { ScreenManager::Instance().ShowTip(Plain(user.name)); };
      row.Show({.user = Somebody(i),
                .first = {Lang::Friend::Accept, [] {}},
                .second = {Lang::Friend::Refuse, i % 3 ? std::function<void()>([] {}) : nullptr},
                .onClick = greet});
    });
    ranking.Show(kCount, [](RankRow& row, int i) {
      UserInfo user = Somebody(i);
      if (i == 4) user = User().OwnUserInfo();
      row.Show(static_cast<std::uint32_t>(i + 1), user, std::to_string(9000 - 700 * i));
    });
    const AvatarData& hero = *User().playerInfo.selectAvatar();
    AvatarData coated = hero, crowned = hero;
    coated.avatarSkins = {313010002, 313040002};
    crowned.avatarSkins = {313020001, 313030001};
    for (EquipInfoData& weapon : crowned.equipDatas) weapon.skinId = 313060001;
    podium->Show({Podium::Place{kNames[0], "9000", crowned}, Podium::Place{kNames[1], "8300", coated},
                  Podium::Place{kNames[2], "7600", hero}});
    std::vector<BattleServantData> series;
    for (int id = 1; id <= 4; ++id) {
      series.push_back({.tplId = id, .type = ServantType::Shield, .equipPos = static_cast<int>(EquipPos::Weapon1)});
    }
    podium->GetObject().FindDeep("Hero")->Get<HeroModel>()->ShowSeries(series);
  }

 private:
  bool isRead_ = false;
};
REGISTER_COMPONENT(PlayersPanel);

// The kinds of shared parts, a tab for each.
class SharedPanels final : public UiPart {
 public:
  Tabs pages{*this, "pages", &SharedPanels::OnPage};
  PanelOf<PlayersPanel> players{*this, "players"};
  PanelOf<RewardsPanel> rewards{*this, "rewards"};
  PanelOf<StagePanel> stage{*this, "stage"};
  PanelOf<SamplePage> page{*this, "page"};

  void OnCreate() override {
    UiPart::OnCreate();
    pages->InitTabGroup({"Players", "Rewards", "Stage", "Page"}, 0);
  }

 private:
  void OnPage(int shown) {
    players.Show(shown == 0);
    rewards.Show(shown == 1);
    stage.Show(shown == 2);
    page.Show(shown == 3);
  }
};
REGISTER_COMPONENT(SharedPanels);

void SharedPage::OnCreate() {
  ConfigManager::Instance().SetSource(PackedConfig(gameData));
  parts_ = std::make_shared<Parts>(GetApp());
  parts_->player.EnterPlace(GrownPlayer(0));
  GetApp().scenes.New("Notices").Add<NoticeMessage>();
  GetApp().scenes.New("Views").Add<ViewManager>();
  Object& panels = GetObject().NewChild("Panels");
  panels.area = Area::Fill();
  panels.Add<SharedPanels>();
}

void SharedPage::OnDestroy() { parts_.reset(); }

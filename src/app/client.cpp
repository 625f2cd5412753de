#include "app/client.h"

#include <algorithm>
#include <cmath>
#include <thread>

#include "base/files.h"
#include "base/guard.h"
#include "base/log.h"
#include "base/messages/chatmsg.h"
#include "base/messages/globalmsg.h"
#include "base/messages/loadingmsg.h"
#include "base/messages/noticemsg.h"
#include "base/messages/sdkcallbackmsg.h"
#include "battle/entity/entity_manager.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/config_manager.h"
#include "config/packed_config.h"
#include "config/tables/push.h"
#include "config/text_reference.h"
#include "config/texts/lobby.h"
#include "config/texts/networkconfig.h"
#include "config/texts/notice.h"
#include "config/texts/setting.h"
#include "core/common/language_manager.h"
#include "core/common/time_manager.h"
#include "engine/app.h"
#include "net/commands/session.h"
#include "net/messages/session.pb.h"
#include "player/chat_manager.h"
#include "player/models/guide_data.h"
#include "player/notify_times.h"
#include "session/room_steps.h"
#include "session/test_stage.h"
#include "ui/framework/notice_message.h"

namespace {
constexpr auto kEnterBackGroundTimeOut = std::chrono::seconds(300);
constexpr int kSandboxRoom = 2;
constexpr std::size_t kGuideBytes = 64;  // a bit for each guide of a player who has finished none
constexpr const char* kGuideDocument = "Chinese/GuideConfig/guideConfig";
constexpr const char* kLoadingScreen = "Chinese/UI/View/Loading/LoadingUIRoot";
}  // namespace

// What the engine calls every frame.
class ClientFrames final : public Component {
 public:
  Client* client = nullptr;

  void OnFrame() override { client->Update(); }
  // The first of all late hooks.
  void OnLateFrame() override {
    client->renewal_.Round();
    client->pool_.Update();
  }
};

Client::Client(Managers, App& app, std::unique_ptr<Platform> platform, const std::string& writablePath,
               const std::string& gameData, ClientSettings settings)
    : app_(app),
      platform_(std::move(platform)),
      settings_(std::move(settings)),
      folders_(writablePath, gameData),
      resources_(app, folders_),
      screens_(app.routines),
      pool_(app),
      textChecks_(app, http_, settings_),
      protocol_(http_, *this),
      player_(writablePath + "/records", app.preferences),
      renderTextures_(app.renderer),
      audio_(app),
      scenes_(app),
      lua_(app, *this),
      push_(*platform_, app.preferences),
      sdk_(settings_),
      pay_(app),
      views_(app),
      renewal_(app),
      backKey_(app),
      battles_(app, writablePath),
      initApp_(app, http_, *platform_, folders_, settings_, *this) {}

Client::Client(App& app, std::unique_ptr<Platform> platform, const std::string& writablePath,
               const std::string& gameData, ClientSettings settings)
    : Client(Managers(), app, std::move(platform), writablePath, gameData, std::move(settings)) {
  // Tables are read by any thread, so they don't go through the assets of the scenes.
  ConfigManager::Instance().SetSource(BundledConfig([this] { return folders_.GetDownloadingURL(kConfigBundle); }),
                                      PackedConfig(folders_.GetAssetBundleBaseUrl()));
  InitGameSetting();
  push_.CancelAllNotifications();
  initApp_.UpdateGameEnvironment();
  TrackMgr::StartApp();
  resources_.Init();
  LanguageManager::Instance().Init(app.preferences, platform_->Language());
  protocol_.allowPlainHttp = settings_.allowPlainHttp;
  OwnGuides().guideOpen = settings_.tutorial;
  team_.roomServers = settings_.roomServers;

  scenes_.SetClear(SceneCache::AudioClips, Bind<&AudioMgr::ClearAudioClip>(&audio_));
  scenes_.SetClear(SceneCache::RenderTextures, Bind<&RenderTexManager::ReleaseRT>(&renderTextures_, *this));
  scenes_.SetClear(SceneCache::PooledObjects, Bind<&ResourceManager::DestroyAll>(&pool_));
  scenes_.SetClear(SceneCache::Bundles, Bind<&UResources::ClearUnUsedAsset>(&resources_));
  scenes_.SetClear(SceneCache::AudioMixer, Bind<&AudioMgr::ResumeDefaultMixerState>(&audio_));
  scenes_.SetClear(SceneCache::Screens, Bind<&ViewLoadManager::CleanCache>(&views_));

  MessageManager& bus = MessageManager::Instance();
  quit_ = {bus, Bind<&Client::OnQuitGame>(this)};
  logout_ = {bus, SdkCallbackMsg::SdkLogoutCallback::kId, Bind<&Client::OnSdkLogoutCallBack>(this)};
  screenChanged_ = {bus, SdkCallbackMsg::ScreenConfigChanged::kId, Bind<&Client::OnScreenConfigChanged>(this)};
  sceneShown_ = {bus, LoadingMsg::EndLoading::kId, Bind<&Client::OnSceneShown>(this)};
  chatAdded_ = {bus, ChatMsg::AddChat::kId, Bind<&Client::OnChatAdded>(this)};
  newDay_ = {bus, GlobalMsg::NewDayBegun::kId, Bind<&Client::OnNewDayBegun>(this)};
  app.host = this;

  updates_ = {Bind<&Client::UpdateRequests>(this),
              Bind<&TimeManager::Update>(&TimeManager::Instance(), *this),
              Bind<&UserInfoManager::Update>(&player_, *this),
              Bind<&LuaManager::Update>(&lua_, *this),
              Bind<&Pay::Update>(&pay_),
              Bind<&PayFix::Update>(&payFix_),
              Bind<&RoomClient::Update>(&rooms_, *this),
              Bind<&BattleManager::Update>(&battles_),
              Bind<&AudioMgr::Update>(&audio_),
              Bind<&Client::CheckIdle>(this)};
  Object& root = app.scenes.New("Client");
  root.KeepAcrossScenes();
  root.Add<ClientFrames>().client = this;
  app.scenes.New("Notices").Add<NoticeMessage>();
  app.scenes.Instantiate(kLoadingScreen);
  TrackMgr::StartApp();  // a cold start counts twice
}

Client::~Client() {
  app_.scenes.Clear();  // what lives there leans on the managers
  app_.host = nullptr;
  ConfigManager::Instance().SetSource({});
}

// What the player never set gets its default; what they chose stays.
void Client::InitGameSetting() {
  Preferences& preferences = app_.preferences;
  const int refreshRate = int(std::floor(platform_->RefreshRate()));
  Log::Info("Display FrameRate : {0}", refreshRate);
  platform_->KeepSystemSleep();
  app_.frameRate = 60;
  app_.runInBackground = true;

  const std::pair<const char*, int> defaults[] = {{"JoystickMove", 1},
                                                  {"VsyncSwitch", 63 <= refreshRate && refreshRate <= 90},
                                                  {"MusicSwitch", 1},
                                                  {"SoundSwitch", 1},
                                                  {"FireControlSwitch", 0},
                                                  {"kGameNotify", 1},
                                                  {"kPushNotify", 0},
                                                  {"kNightNotify", 0},
                                                  {"ChargeActivityHadPopup", 0},
                                                  {"ResolutionIntValue", platform_->Resolution()}};
  for (const auto& [key, value] : defaults) {
    if (!preferences.Has(key)) preferences.SetInt(key, value);
  }
  if (!preferences.Has("LastTimeToMainActivity")) {
    preferences.SetText("LastTimeToMainActivity", "\"0001-01-01T00:00:00\"");
  }
  preferences.SetInt("HideUiSwitch", 0);
  app_.renderer.SetVerticalSync(preferences.GetInt("VsyncSwitch") != 0);
  resolution_.emplace(app_.renderer, preferences);
}

void Client::StartApp() {
  asksWhetherIdle_ = false;
  if (platform_->FetchExpansionFile() != "0") {
    return screens_.ShowRetry(Lang::Networkconfig::RequestErrorMsg.Get(), Bind<&Client::StartApp>(this));
  }
  initApp_.Play();
}

void Client::StartTestBattle(const std::string& stage, int weapon) {
  ReadGuides();
  OwnGuides().InitGuideData(std::string(kGuideBytes, '\0'), 0);
  BattleData battle;
  if (stage == "0") {
    battle.battleId = kSandboxRoom;
    battle.specifyMonsterData = "1,1";
  } else {
    battle = TestStage(stage);
  }
  battle.inSimulator = true;
  battle.curPlayers = {TestHero(weapon)};
  battles_.savesRecords = battles_.log.isOn = true;
  battles_.onLeave = [this] { ExitGame(); };
  constexpr int kTestGear = 101041001;
  battles_.StartBattle({.data = std::move(battle)}, kNoScreen, {{kCoinId, 300}, {kCoinId, 300}, {kTestGear, 1}});
}

void Client::ReplayBattle(const std::string& recordFile) {
  const std::optional<std::string> record = ReadFile(recordFile);
  if (!record) throw std::runtime_error("There is no battle record " + recordFile);
  battles_.log.isOn = true;
  battles_.onLeave = [this] { ExitGame(); };
  battles_.PlayBattleRecord(ReadBattleRecord(*record));
}

void Client::ExitGame() {
  if (HasLoginGame()) sdk_.SetUserInfo(SdkInterface::UploadUserInfoType::ExitGame);
  app_.Quit();
}

bool Client::HasLoginGame() const { return protocol_.isStartHeartBeat; }

bool Client::IsInTeamFight() const {
  const Battle* battle = battles_.battle();
  return battle && battle->setup.isTeam && HasOthers(rooms_);
}

// ---------------------------------------------------------------------------------------------------------------------
// The engine's frames

void Client::Update() {
  if (!app_.IsAttended()) PauseBattle();  // one that has only begun now, too
  for (const Callback<float>& update : updates_) Guard(update.Name(), [&] { update(app_.clock.delta); });
}

void Client::UpdateRequests(float seconds) {
  http_.Poll();
  protocol_.Step(app_.clock.realDelta);
  protocol_.Update(seconds);
}

// Whoever leaves the lobby alone for long is asked whether they are still there.
void Client::CheckIdle() {
  const double now = app_.clock.realTime;
  const bool isBusy = !app_.input.Touches().empty() || !app_.input.Pressed().empty();
  const bool isInLobby = HasLoginGame() && scenes_.GetCurSceneName() == kLobbyScene;
  if (!isInLobby || isBusy) {
    lastTouch_ = now;
  } else if (!asksWhetherIdle_ && now - lastTouch_ >= Number(Arg(GameArg::kLobbyIdleTime))) {
    lastTouch_ = now;
    AskWhetherIdle();
  }
}

void Client::AskWhetherIdle() {
  if (std::exchange(asksWhetherIdle_, true)) return;
  screens_.ShowConfirm(Lang::Lobby::LobbyIdleTip.Get(), Bind<&Client::OnIdleConfirmed>(this), true);
}

void Client::OnIdleConfirmed() {
  asksWhetherIdle_ = false;
  protocol_.isValidSession = false;
  if (HasLoginGame()) protocol_.LogoutGame();
}

// ---------------------------------------------------------------------------------------------------------------------
// The client leaves the screen, comes back, ends

void Client::OnPause(bool paused) {
  if (!HasLoginGame()) return;
  if (paused) {
    EnterBackground();
  } else {
    EnterForeground();
  }
}

void Client::EnterBackground() {
  player_.SaveRecords();
  Tell(GlobalMsg::EnterBackground());
  enterBackTime_ = std::chrono::system_clock::now();
  Send<HeartBeat>({}, false);
  PushNotification();
  const Battle* battle = battles_.battle();
  const bool isHeld = battle && battle->entities->inPauseState;  // by a menu or a choice, which stay
  if (battles_.end() && !isHeld && !IsInTeamFight()) battles_.end()->Settle();
  PauseBattle();
}

void Client::PauseBattle() {
  if (battles_.battle() && !IsInTeamFight() && !OwnGuides().IsInGuide()) backKey_.pauseBattle();
}

void Client::EnterForeground() {
  push_.CancelAllNotifications();
  audio_.ResetBluetoothPlay();
  const auto now = std::chrono::system_clock::now();
  // The session may have begun since: then the player was never away from it.
  if (now - std::exchange(enterBackTime_, std::nullopt).value_or(now) >= kEnterBackGroundTimeOut) {
    AskWhetherIdle();
  } else {
    Tell(GlobalMsg::EnterForeground());
    HeartBeat::Request request;
    request.set_isfrontdesk(true);
    SendHearingRefusals<HeartBeat>(std::move(request), &Client::OnForegroundHeartBeat);
  }
}

void Client::OnForegroundHeartBeat() { Tell(GlobalMsg::EnterForegroundRefreshTime()); }

void Client::PushNotification() {
  const TimeManager& clock = TimeManager::Instance();
  const std::pair<PushType, std::int64_t> times[] = {{PushType::Power, NotifyTimes::GetPowerTime()},
                                                     {PushType::Smelter, NotifyTimes::GetIdleSmelterTime()},
                                                     {PushType::Lottery, NotifyTimes::GetLotteryFreeTime()}};
  for (const auto& [type, time] : times) {
    if (time == 0 || time <= clock.GetCurrentTime()) continue;
    const std::string_view text = ConfigUtility::GetPushData(int(type))->text;
    push_.SendNotification({.pushType = type,
                            .title = {},
                            .explain = std::string(Utility::GetLangValueByLine(text)),
                            .fireTime = clock.GetTime(time)});
  }
}

// The server answers at once what was just won, or isn't there. What it refuses goes out once more.
void Client::OnQuit() {
  constexpr std::chrono::milliseconds kPatience(2000), kPause(5);
  const auto last = std::chrono::steady_clock::now() + kPatience;
  for (int attempt = 0; attempt < 2 && battles_.end(); ++attempt) {
    battles_.end()->Close();
    while (battles_.end() && battles_.end()->stage() == BattleEnd::Stage::kTelling &&
           std::chrono::steady_clock::now() < last) {
      UpdateRequests(0);
      std::this_thread::sleep_for(kPause);
    }
  }
  player_.SaveRecords();
  PushNotification();
  if (!rooms_.InRoom()) return;
  rooms_.LeaveRoom();  // a team would wait for somebody who can't come back
  rooms_.Update(0);    // sends it
}

void Client::OnNewDayBegun() {
  if (!HasLoginGame()) return;  // the next login brings it
  HeartBeat::Request request;
  request.set_isfrontdesk(true);
  Send<HeartBeat>(std::move(request), &Client::OnNewDayConfirmed, false);
}

void Client::OnNewDayConfirmed() { Tell(GlobalMsg::BroadcastNewDay()); }

void Client::OnQuitGame(const SdkCallbackMsg::SdkQuitCallBack& message) {
  if (message.isConfirmed) return ExitGame();
  screens_.ShowDialog(Lang::Notice::QuitGame.Get(), [this] { app_.Quit(); });
}

void Client::OnSdkLogoutCallBack() {
  protocol_.isValidSession = false;
  if (HasLoginGame()) {
    protocol_.LogoutGame();
  } else {
    Tell(SdkCallbackMsg::ExitLoginAccount());
  }
}

void Client::OnSceneShown() {
  if (scenes_.GetCurSceneName() == kLobbyScene) payFix_.Start();
}

// The server sends each line once, so it is kept even if the client ends by force.
void Client::OnChatAdded() {
  if (!keepsChat_.Running()) keepsChat_ = app_.routines.Start(*this, KeepChat());
}

Routine Client::KeepChat() {
  co_await Seconds(1);  // once for many lines
  player_.SaveRecords();
}

// A burst of changes ends in one adjustment.
void Client::OnScreenConfigChanged() {
  fitsScreen_.Stop();
  fitsScreen_ = app_.routines.Start(*this, FitScreen());
}

Routine Client::FitScreen() {
  co_await EndOfFrame();
  resolution_->ScreenChange();
}

// ---------------------------------------------------------------------------------------------------------------------
// What lower folders ask for

void Client::ShowConfirm(std::string_view text, const Callback<>& onButton) {
  PauseBattle();
  screens_.ShowConfirm(text, onButton, true);
}

void Client::ShowRetry(std::string_view text, const Callback<>& onRetry, const Callback<>& onLogin) {
  PauseBattle();
  if (!onLogin) return screens_.ShowRetry(text, onRetry);
  const std::string_view leave = HasLoginGame() ? Lang::Setting::LogOutInstead.Get() : std::string_view();
  screens_.ShowDialog({.content = std::string(text),
                       .yesText = std::string(Lang::Networkconfig::TryAgain.Get()),
                       .noText = std::string(leave),
                       .backIsYes = true},
                      onRetry, onLogin);
}

void Client::SynchronizationServerData(const Messages::PlayerAttrUpdate& update) {
  player_.SynchronizationServerData(update);
}

void Client::GotoAppStore() {
  const std::string& page = initApp_.GetCurServerInfo().anAppId;
  if (!page.empty()) platform_->OpenUrl(page);
}

void Client::ForgetLoginMethod() { app_.preferences.Delete(kLastLoginLogicKey); }

void Client::BackToLogin() {
  app_.clock.scale = 1;
  Tell(NoticeMsg::CleanPool());
  battles_.returnView = kNoScreen;
  battles_.hasJustLeft = false;
  battles_.Dispose();
  // A team would take the player into its next battle, straight from the login.
  if (rooms_.InRoom()) {
    rooms_.LeaveRoom();
  } else {
    rooms_.Disconnect();
  }
  pay_.Reset();
  payFix_.Reset();
  lua_.Dispose();
  Tell(LoadingMsg::StartLoading());  // the old scene stays until the login is there, which needs a server
  StartApp();
}

void Client::SetLogin(std::string_view address, std::string_view version) {
  protocol_.SetServer(address);
  player_.loginVer = version;
}

// Scripts that stop the client for good, or end it, would do so at each start. The next one does without them, until
// another patch comes.
void Client::SetupLuaScripts() {
  constexpr const char* kUnderWay = "scriptsUnderWay";
  const std::string& patch = initApp_.GetCurServerInfo().assetInfo.patchVersion;
  if (app_.preferences.GetText(kUnderWay) == patch) {
    return Log::Error("the scripts of patch {0} never came to their end, so they are left out", patch);
  }
  app_.preferences.SetText(kUnderWay, patch);
  app_.preferences.Save();
  lua_.Init();
  lua_.LoadLuaBaseScripts();
  lua_.StartHotfix();
  app_.preferences.Delete(kUnderWay);
  app_.preferences.Save();
}

void Client::LoginSceneLoaded() {
  // Nothing would ever show up there. Another start may find a better patch.
  if (!app_.assets.Load<Template>("Common/Scene/Login")) {
    screens_.ShowRetry(Lang::Networkconfig::DamagedDataMsg.Get(), Bind<&Client::StartApp>(this));
  }
  ReadGuides();  // a patch may have brought others
  protocol_.Restart();
}

void Client::ReadGuides() {
  const auto document = std::dynamic_pointer_cast<TextAsset>(app_.assets.load(kGuideDocument));
  OwnGuides().document = document ? document->content : std::string();
}

void Client::CheckText(std::string text, int textType, std::function<void(int verdict)> answer) {
  textChecks_.RequestSensitiveStr(player_.playerInfo.id, text, textType,
                                  [answer = std::move(answer)](CheckResult verdict) { answer(int(verdict)); });
}

void Client::Track(std::string_view event, std::string_view type) {
  type.empty() ? TrackMgr::SendGameTrack(event) : TrackMgr::SendGameTrack(event, type);
}

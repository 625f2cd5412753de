#pragma once
#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/http.h"
#include "base/message_bus.h"
#include "base/messages/sdkcallbackmsg.h"
#include "core/audio_mgr.h"
#include "core/client_settings.h"
#include "core/init_app.h"
#include "core/local_push_manager.h"
#include "core/lua_manager.h"
#include "core/platform.h"
#include "core/render_tex_manager.h"
#include "core/resolution_manager.h"
#include "core/resource_manager.h"
#include "core/scene_load_manager.h"
#include "core/screen_manager.h"
#include "core/text_check_service.h"
#include "core/u_platform.h"
#include "core/u_resources.h"
#include "engine/app.h"
#include "net/protocol/protocol_manager.h"
#include "net/room/room_client.h"
#include "player/changes.h"
#include "player/user_info_manager.h"
#include "session/battle_manager.h"
#include "session/sdk_interface.h"
#include "session/team_room.h"
#include "ui/framework/back_button.h"
#include "ui/framework/renewal.h"
#include "ui/framework/view_manager.h"
#include "ui/lobby/player_news.h"
#include "ui/login/pay.h"

// The root object: it owns the managers that live as long as the client, in the order in which they need one another,
// passes the engine's frames on to the update lists, and connects the folders where a lower one reaches further up.
class Client final : public Requester,
                     public Owner,
                     private AppHost,
                     private ProtocolHost,
                     private StartUpHost,
                     private ScriptHost {
 public:
  // What the client writes goes below the writable folder. Throws where the game data is of no use.
  Client(App& app, std::unique_ptr<Platform> platform, const std::string& writablePath, const std::string& gameData,
         ClientSettings settings);
  ~Client() override;

  void StartApp();  // begins the way to the login screen, when what the store delivers beside the client is there
  // Instead of it: one battle without servers, after which the client ends.
  // With a hero of the sample data and, if it isn't 0, that weapon. The stage "0": to try things in.
  void StartTestBattle(const std::string& stage, int weapon);
  void ReplayBattle(const std::string& recordFile);  // throws where there is no such record
  void ExitGame();

  bool HasLoginGame() const;  // the player is in the lobby, in a battle or between the two

 private:
  // The managers alone. What fails behind it ends the client as at any other time, so that another can be built.
  struct Managers {};
  Client(Managers, App& app, std::unique_ptr<Platform> platform, const std::string& writablePath,
         const std::string& gameData, ClientSettings settings);

  void InitGameSetting();

  // --- The engine's frames
  friend class ClientFrames;
  void Update();
  void UpdateRequests(float seconds);
  void CheckIdle();
  void AskWhetherIdle();
  void OnIdleConfirmed();

  // --- The client leaves the screen, comes back, ends
  void OnPause(bool paused) override;
  void EnterBackground();
  void PauseBattle();
  void EnterForeground();
  void OnForegroundHeartBeat();
  void PushNotification();
  void OnQuit() override;

  void OnNewDayBegun();
  void OnNewDayConfirmed();
  void OnQuitGame(const SdkCallbackMsg::SdkQuitCallBack& message);
  void OnSdkLogoutCallBack();
  void OnSceneShown();
  void OnChatAdded();
  Routine KeepChat();
  void OnScreenConfigChanged();
  Routine FitScreen();

  // --- ProtocolHost
  void Lock() override { screens_.Lock(); }
  void UnLock() override { screens_.UnLock(); }
  void UnLockAll() override { screens_.UnLockAll(); }
  void ShowTip(std::string_view text) override { screens_.ShowTip(text); }
  void ShowConfirm(std::string_view text, const Callback<>& onButton) override;
  void ShowRetry(std::string_view text, const Callback<>& onRetry, const Callback<>& onLogin) override;
  bool IsInTeamFight() const override;
  void SynchronizationServerData(const Messages::PlayerAttrUpdate& update) override;
  void OnHeard() override { PlayerState::Changed(); }
  void GotoAppStore() override;
  void ForgetLoginMethod() override;
  void SaveRecords() override { player_.SaveRecords(); }
  void BackToLogin() override;

  // --- StartUpHost
  void SetLogin(std::string_view address, std::string_view version) override;
  void SetupLuaScripts() override;
  void LoginSceneLoaded() override;
  void Track(std::string_view event, std::string_view type) override;
  void ReadGuides();

  // --- ScriptHost
  void CheckText(std::string text, int textType, std::function<void(int verdict)> answer) override;

  App& app_;
  std::unique_ptr<Platform> platform_;
  ClientSettings settings_;
  UPlatform folders_;
  UResources resources_;
  ScreenManager screens_;
  ResourceManager pool_;
  HttpClient http_;
  TextCheckService textChecks_;
  ProtocolManager protocol_;
  UserInfoManager player_;
  RenderTexManager renderTextures_;
  AudioMgr audio_;
  std::optional<ResolutionManager> resolution_;  // once the settings have their defaults
  SceneLoadManager scenes_;
  LuaManager lua_;
  LocalPushManager push_;
  SdkInterface sdk_;
  Pay pay_;
  PayFix payFix_;
  ViewLoadManager views_;
  Renewal renewal_;
  UiBackButtonMgr backKey_;
  PlayerNews news_;
  RoomClient rooms_;
  BattleManager battles_;
  TeamRoom team_;
  InitApp initApp_;

  std::vector<Callback<float>> updates_;  // with the seconds of each frame
  double lastTouch_ = 0;                  // real time
  bool asksWhetherIdle_ = false;
  // While the client is left. By the device's clock, which goes on when it sleeps.
  std::optional<std::chrono::system_clock::time_point> enterBackTime_;
  MessageManager::Subscription quit_, logout_, screenChanged_, sceneShown_, chatAdded_, newDay_;
  RoutineHandle fitsScreen_, keepsChat_;
};

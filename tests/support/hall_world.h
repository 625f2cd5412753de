#pragma once
#include <time.h>

#include <algorithm>
#include <chrono>
#include <stdexcept>
#include <string>
#include <thread>

#include "app/client.h"
#include "base/messages/noticemsg.h"
#include "base/messages/viewmsg.h"
#include "engine/app.h"
#include "engine/play_script.h"
#include "engine/ui/controls.h"
#include "net/commands/guild.h"
#include "net/messages/guild.pb.h"
#include "net/protocol/requester.h"
#include "net/room/room_client.h"
#include "player/models/guild_model.h"
#include "screen_samples.h"
#include "servers/game/game_server.h"
#include "servers/resource/resource_server.h"
#include "session/battle_manager.h"
#include "temporary_folder.h"
#include "ui/login/pay.h"

// The whole client in the hall, after a new player has logged in to the local servers, with every screen at hand.
class HallWorld {
 public:
  explicit HallWorld(Screen screen = Screen::None, std::string_view player = "Ann")
      : app({.screen = screen, .assets = GAME_DATA}), player_(player) {
    Object& pace = app.scenes.New("Pace");
    pace.KeepAcrossScenes();
    pace.Add<Pace>();
    client.StartApp();
    Play("play lobby.txt " + player_);
  }

  // Steps of a play script; "play" finds those that all share.
  void Play(std::string_view steps, const std::string& pictures = ".") {
    PlayScript script(app, steps, pictures, GAME_DATA "/../../../tests/play/ways");
    if (!script.Run()) throw std::runtime_error(script.Failure());
  }

  void Open(ViewType type) {
    Sample args = {type, nullptr};
    const Sample given = SampleFor(type);
    args.insert(args.end(), given.begin(), given.end());
    const double start = OwnTime();
    MessageManager::Instance().DispatchMsgByType(ViewMsg::Show::kId, Args(args));
    Frame(start);  // what it costs to make the screen belongs to the frame that shows it
    Settle();
  }

  void CloseAll() {
    Tell(ViewMsg::HideAllViews());
    Tell(NoticeMsg::CleanPool());
    Settle();
  }

  // As if no screen had ever been opened.
  void ForgetScreens() {
    ViewLoadManager::Instance().CleanCache();
    Settle();
  }

  // The pages of a guild close at once where the player isn't in one. Some buttons lead to an account without.
  void LeadGuild() {
    const auto isInGuild = [] { return OwnGuild().guildInfo.id != 0; };
    if (isInGuild()) return;
    static int founded = 0;
    GuildCreateRequest request;
    request.set_name(Format("Lanterns {0}", ++founded));
    request.set_pic(1);
    struct : Requester {
      using Requester::Send;
    } player;
    player.Send<GuildCreate>(std::move(request));
    Settle();
    if (!isInGuild()) throw std::runtime_error("the guild wasn't founded");
  }

  // From wherever a button led.
  void ReturnToHall() {
    Pay::Instance().Reset();  // or what was bought would be shown above the next screen
    if (RoomClient::Exists()) RoomClient::Instance().Disconnect();  // or a team that is found would close the next one
    for (int i = 0; SceneLoadManager::Instance().IsLoading() && i < 3000; ++i) Frame();
    const bool isLoggedOut = ProtocolManager::Instance().state() == ProtocolManager::State::Pause;
    if (app.scenes.Current() == kLobbyScene && !isLoggedOut) return;
    if (!isLoggedOut && SceneLoadManager::Instance().GetCurSceneName() == kBattleScene) {
      BattleManager::Instance().Leave();
      return Play("wait object LobbyNewView\nwait 60");
    }
    Play("wait object LoginView\nwait still");
    PlayScript(app, "").Find("account")->Get<TextFieldWidget>()->SetValue("");  // it remembers the last one
    Play(Format("play account.txt {0}\nplay enter.txt", player_));
  }

  // Until no request is under way, also none to the room server.
  void Settle() {
    const auto isWaiting = [] {
      using enum RoomClient::State;
      const RoomClient::State room = RoomClient::Instance().state();
      return ProtocolManager::Instance().state() == ProtocolManager::State::Running || room == Connecting ||
             room == Joining || room == Leaving || room == Disconnecting;
    };
    for (int i = 0; i < 3 || (isWaiting() && i < 2000); ++i) Frame();
  }

  void Frame(double start = OwnTime()) {
    app.Step(1.0f / 60);
    slowestFrame = std::max(slowestFrame, OwnTime() - start);
  }
  double slowestFrame = 0;  // seconds of work, since somebody set it to 0

  TemporaryFolder folder;
  App app;
  GameServer games{folder / "players"};
  ResourceServer resources{GAME_DATA "/../server", games.Url()};
  Client client{app, MakeDesktopPlatform(), folder.path, GAME_DATA, Settings(resources.Url())};

 private:
  // That this thread has worked, whatever else the machine does.
  static double OwnTime() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
  }

  // Without anything to draw, frames would be over before a server can answer.
  struct Pace final : Component {
    void OnFrame() override { std::this_thread::sleep_for(std::chrono::milliseconds(1)); }
  };

  static ClientSettings Settings(const std::string& resources) {
    ClientSettings settings;
    settings.resourceServers = {resources};
    settings.tutorial = false;
    return settings;
  }
  const std::string player_;
};

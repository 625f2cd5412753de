#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "base/http.h"
#include "base/owner.h"
#include "base/routine.h"
#include "base/singleton.h"
#include "config/language_row.h"
#include "config/server_list.h"
#include "core/client_settings.h"
#include "core/patch_mgr.h"
#include "core/platform.h"

class App;

// What the start leads to in the parts of the client above. app/ implements it.
class StartUpHost {
 public:
  virtual ~StartUpHost() = default;

  // Where the player will log in, with the login version that the server asks for.
  virtual void SetLogin(std::string_view address, std::string_view version) = 0;
  virtual void SetupLuaScripts() = 0;
  virtual void LoginSceneLoaded() = 0;  // before the login screen hears GlobalMsg::startLogin
  virtual void GotoAppStore() = 0;
  virtual void Track(std::string_view event, std::string_view type) = 0;
};

// The way from the start of the client, or from the end of a session, to the login screen: the list of servers is
// fetched, the player's region chosen, the gates looked at (out of service, maintenance, a new version), the game data
// patched, and the login scene loaded. Whatever stops it shows a box whose button begins anew.
class InitApp : public OwnedSingleton<InitApp>, public Owner {
 public:
  InitApp(App& app, HttpClient& http, Platform& platform, const UPlatform& folders, const ClientSettings& settings,
          StartUpHost& host);

  void Play();
  // Once, at the start: patches of another version of the client go, and so do damaged ones. Throws where the installed
  // tables are damaged.
  void UpdateGameEnvironment();

  const ClientSettings& Settings() const { return settings_; }
  const ServerInfoList& GetServerInfoList() const { return list_; }
  const ServerInfo& GetCurServerInfo() const { return list_.infos.at(serverIndex_); }
  const LoginInfo& GetCurLoginInfo() const { return login_; }

  void SetCurServerIndex(int index);              // and chooses the region there
  void UpdateLoginInfo(const LoginInfo& region);  // another region, chosen by the player

  std::string MaintainText() const;  // while the servers are under maintenance
  double requestTimeout = 30;        // seconds

 private:
  Routine RequestServerConfig();
  bool Accept(const HttpResponse& response);
  void Fail(LangText why);
  void InitLoginInfo();
  void EnterGame();
  void OnStartGame();
  void GotoLoginScene();
  std::string ServerListAddress() const;

  App& app_;
  HttpClient& http_;
  Platform& platform_;
  const ClientSettings& settings_;
  StartUpHost& host_;
  PatchMgr patches_;
  ServerInfoList list_;
  LoginInfo login_;
  std::size_t serverIndex_ = 0;
  std::size_t addressIndex_ = 0;  // of the resource servers, tried in turn
  RoutineHandle request_;
};

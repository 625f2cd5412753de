#include "core/init_app.h"

#include <algorithm>

#include "base/guard.h"
#include "base/message_bus.h"
#include "base/messages/globalmsg.h"
#include "base/messages/loadingmsg.h"
#include "base/text.h"
#include "config/text_reference.h"
#include "config/texts/networkconfig.h"
#include "core/common/app_setting.h"
#include "core/scene_load_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"

namespace {
constexpr const char* kRegionPreference = "LastLoginRegionInfoKey";
constexpr const char* kVersionPreference = "clientVer";
constexpr const char* kDataPreference = "installedData";
constexpr double kPauses[] = {1, 2, 4};  // seconds before the next question, while something else than a list comes

// Digests name files, too.
bool IsDigest(std::string_view text) {
  return text.size() == 32 && text.find_first_not_of("0123456789abcdef") == text.npos;
}

// Nothing later on checks the list again.
bool IsWhole(const ServerInfoList& list, std::size_t index) {
  const AssetInfo& assets = list.infos[index].assetInfo;
  const bool canCheckAll = std::ranges::all_of(assets.patchInfos, &IsDigest, &PatchInfo::amd5);
  return canCheckAll && ReadNumber<int>(assets.patchVersion).has_value();
}
}  // namespace

InitApp::InitApp(App& app, HttpClient& http, Platform& platform, const UPlatform& folders,
                 const ClientSettings& settings, StartUpHost& host)
    : app_(app),
      http_(http),
      platform_(platform),
      settings_(settings),
      host_(host),
      patches_(app, http, folders, settings) {
  patches_.track = [this](std::string_view event, std::string_view type) { host_.Track(event, type); };
}

void InitApp::UpdateGameEnvironment() {
  // Patches replace whole bundles, so one that was made for other tables would bring those back.
  const std::string data = patches_.InstalledData();
  const bool isSame = app_.preferences.GetText(kVersionPreference) == kClientVersion &&
                      app_.preferences.GetText(kDataPreference) == data;
  if (!isSame) patches_.CheckInstalledData();  // while the digest stays, so does what was found whole
  if (isSame && patches_.IsIntact()) return;
  if (!Guard("removing old patches", [&] { patches_.Clear(); })) return;  // the next start tries again
  app_.preferences.SetText(kVersionPreference, kClientVersion);
  app_.preferences.SetText(kDataPreference, data);
  app_.preferences.Save();
}

// ---------------------------------------------------------------------------------------------------------------------
// The list of servers

void InitApp::Play() {
  request_.Stop();
  request_ = app_.routines.Start(*this, RequestServerConfig());
}

std::string InitApp::ServerListAddress() const {
  const std::string& base = settings_.resourceServers.at(addressIndex_ % settings_.resourceServers.size());
  return Format("{0}{1}/{2}.bytes?r={3}", base, settings_.gameId, kClientVersion, app_.random.Range(0, 2147483647));
}

Routine InitApp::RequestServerConfig() {
  for (std::size_t tries = 0;; ++tries) {
    const std::string address = ServerListAddress();
    Log::Info("cdn url:{0}", address);
    const HttpTransfer transfer =
        http_.Send({.url = address,
                    .headers = {{"Cache-Control", "max-age=0, no-cache, no-store"}, {"Pragma", "no-cache"}},
                    .timeout = requestTimeout,
                    .secure = !settings_.allowPlainHttp});
    while (!transfer.IsDone()) co_await NextFrame();

    const HttpResponse& response = transfer.Response();
    if (response.error.empty() && Accept(response)) co_return EnterGame();
    ++addressIndex_;
    if (!response.error.empty()) {
      Log::Warning("{0}", response.error);
      co_return Fail(Utility::WhyUseless(response));
    }
    Log::Warning("parse json error from http request: status {0}", response.status);
    if (tries == std::size(kPauses)) co_return Fail(Utility::WhyUseless(response));
    co_await RealSeconds(kPauses[tries]);
  }
}

void InitApp::Fail(LangText why) { ScreenManager::Instance().ShowRetry(why.Get(), Bind<&InitApp::Play>(this)); }

bool InitApp::Accept(const HttpResponse& response) {
  std::optional<ServerInfoList> list = ReadServerList(response.body);
  if (list && serverIndex_ >= list->infos.size()) serverIndex_ = 0;  // the one that the player chose is gone
  if (!list || !IsWhole(*list, serverIndex_)) return false;
  list_ = std::move(*list);
  InitLoginInfo();
  return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// The region

void InitApp::InitLoginInfo() {
  const ServerInfo& server = GetCurServerInfo();
  const std::string region = platform_.Region();
  const LoginInfo* login = &server.GetLoginInfoByAppId(region);
  if (const int chosen = app_.preferences.GetInt(kRegionPreference, -1); chosen >= 0) {
    const auto found = std::ranges::find(server.loginInfos, chosen, &LoginInfo::id);
    if (found != server.loginInfos.end()) {
      login = &*found;
    } else {
      app_.preferences.SetInt(kRegionPreference, -1);
    }
  }
  Log::Info("region:{0} | app id:{1} | login addr:{2}", region, settings_.channelId, login->loginAddr);
  AppSetting::Instance().InitFromStr(server.switchBits);
  UpdateLoginInfo(LoginInfo(*login));
  Tell(LoadingMsg::InitSetting());
}

void InitApp::UpdateLoginInfo(const LoginInfo& region) {
  const ServerInfo& server = GetCurServerInfo();
  login_ = region;
  if (login_.cdKeyAddr.empty()) login_.cdKeyAddr = server.cdKeyAddr;
  if (login_.loginVer.empty()) login_.loginVer = server.loginVer;
  AppSetting::Instance().mask = static_cast<std::uint32_t>(login_.mask);
  AppSetting::Instance().loginShowType = login_.sdkLogicIds;
  host_.SetLogin(settings_.gameServer.empty() ? login_.loginAddr : settings_.gameServer, login_.loginVer);
}

void InitApp::SetCurServerIndex(int index) {
  if (index < 0 || std::size_t(index) >= list_.infos.size()) throw std::out_of_range("no such server");
  serverIndex_ = std::size_t(index);
  InitLoginInfo();
}

// ---------------------------------------------------------------------------------------------------------------------
// The gates

// "2,30" are hours and minutes; a "0" isn't shown.
std::string InitApp::MaintainText() const {
  std::string_view time = GetCurServerInfo().maintainTime;
  const auto next = [&](LangText unit) {
    const std::string_view part = NextPart(time, ',');
    return part.empty() || part == "0" ? std::string() : std::string(part) + std::string(unit);
  };
  const std::string hours = next(Lang::Networkconfig::HourMsg), minutes = next(Lang::Networkconfig::MinMsg);
  return hours.empty() && minutes.empty() ? std::string(Lang::Networkconfig::MaintainNoTimeMsg)
                                          : Format(Lang::Networkconfig::MaintainMsg.Get(), hours, minutes);
}

void InitApp::EnterGame() {
  const AppSetting& setting = AppSetting::Instance();
  const auto stop = [this](const std::string& text) {
    ScreenManager::Instance().ShowRetry(text, Bind<&InitApp::Play>(this));
  };
  if (setting.IsSwitchOpen(SwitchHandle::kWithDrawalHandle)) return stop(Lang::Networkconfig::WithdrawalMsg);
  if (setting.IsSwitchOpen(SwitchHandle::kMaintainHandle)) return stop(MaintainText());
  const bool hasStore = !GetCurServerInfo().anAppId.empty();
  if (!setting.IsMaskOpen(MaskBit::kHasNewVersionBit) || !hasStore) return OnStartGame();
  ScreenManager::Instance().ShowDialog(
      {.content = Lang::Networkconfig::NewVersionContent,
       .yesText = Lang::Networkconfig::HotUpdateButtonConfirm,
       .noText = Lang::Networkconfig::HotUpdateButtonCancel,
       .titleText = Lang::Networkconfig::HotUpdateTitle},
      [this] {
        host_.GotoAppStore();
        Play();  // whoever comes back without the new version is asked again
      },
      Bind<&InitApp::OnStartGame>(this));
}

void InitApp::OnStartGame() {
  Tell(LoadingMsg::StartLoading());
  patches_.StartDownLoad(
      GetCurServerInfo().assetInfo, [this] { GotoLoginScene(); }, [this] { Play(); });
}

void InitApp::GotoLoginScene() {
  host_.SetupLuaScripts();
  SceneLoadManager::Instance().Load(kLoginScene, [this] {
    SceneLoadManager::Instance().AddLoadProcess(SceneLoadManager::kFullPoint);
    host_.LoginSceneLoaded();
    Tell(GlobalMsg::StartLogin());
    host_.Track("complete_loading", {});
  });
}

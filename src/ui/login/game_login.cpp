#include "ui/login/game_login.h"

#include "base/guard.h"
#include "base/log.h"
#include "config/tables/logicid.h"
#include "config/texts/login.h"
#include "core/common/language_manager.h"
#include "core/common/time_manager.h"
#include "core/init_app.h"
#include "core/scene_load_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/session.h"
#include "net/protocol/protocol_manager.h"
#include "net/result_codes.h"
#include "player/models/guide_data.h"
#include "player/user_info_manager.h"
#include "session/guide_battle.h"
#include "session/sdk_interface.h"
#include "ui/framework/popup.h"

namespace {
constexpr std::uint64_t kServersInId = 10000;  // a role's id names its server by the remainder
constexpr const char* kLastRegionKey = "LastLoginRegionInfoKey";

std::uint32_t LogicId() {
  const SdkInterface& sdk = SdkInterface::Instance();
  const std::string channel = sdk.GetGCChannelID();
  for (const LogicidData& row : GetConfigDic<LogicidData>()) {
    if (row.id > 0 && row.gcId == channel) return static_cast<std::uint32_t>(row.logicId);
  }
  return static_cast<std::uint32_t>(sdk.logicChannelId());
}
}  // namespace

void LoginQueuePanel::Show(const Messages::LoginQueueData& data) {
  text.Set(Format(Lang::Login::QueueText.Get(), data.pos(), data.totalcount(), data.waittime() / 60 + 1));
}

REGISTER_COMPONENT(LoginQueuePanel);
REGISTER_COMPONENT(BanTipPanel);

void GameLogin::Start(const Account& account, const Account::Server& server) {
  account_ = account;
  serverId_ = server.id();
  PlayerInfo& player = User().playerInfo;
  player.serverId = server.id();
  player.serverName = server.name();
  player.serverShowId = server.showid();
  ProtocolManager::Instance().SetServer(server.url());

  Messages::LoginGameRequest request;
  request.set_accountid(account.accountid());
  request.set_logincookie(account.logincookie());
  request.set_loginservicename(account.loginservicename());
  request.set_openid(account.openid());
  request.set_channel(static_cast<std::uint32_t>(SdkInterface::Instance().channelId()));
  request.set_sysversion(Platform::Instance().System());
  request.set_mtversion(kClientVersion);
  request.set_language(static_cast<std::uint32_t>(LanguageManager::Instance().currentLanguage()));
  request.set_logicid(LogicId());
  SendHearingRefusals<LoginGame>(std::move(request), &GameLogin::OnLoginGame);
}

void GameLogin::OnLoginGame(const Messages::LoginGameResponse& reply) {
  ProtocolManager& protocol = ProtocolManager::Instance();
  protocol.InitProtocolHeader(reply.secret(), reply.token());  // also a player who has to wait is known from here on
  isNewPlayer_ = reply.isnewplayer();
  if (reply.result() == ERR_IN_LOGIN_QUEUE && reply.has_queuedata()) return Wait(reply.queuedata());
  if (!protocol.ProcessResultCode(reply.result())) return;
  TimeManager::Instance().timeZone = reply.curzonenum();
  OnRoles(reply.users());
  TrackMgr::SendGameTrack("Select_Sever", "Select_Sever");
}

// The role on this server enters, however long it had to wait.
void GameLogin::OnRoles(const google::protobuf::RepeatedPtrField<Messages::User>& users) {
  EndQueue();
  const auto role =
      std::ranges::find_if(users, [this](const Messages::User& user) { return user.id() % kServersInId == serverId_; });
  if (role == users.end()) {
    Log::Error("No available user!");
    return ScreenManager::Instance().ShowTip(Lang::Login::NoRole.Get());
  }
  UserInfoManager& state = User();
  PlayerInfo& player = state.playerInfo;
  player.id = role->id();
  player.name = role->name();
  player.level = role->level();
  player.vipLevel = role->viplevel();
  player.registerTime = role->registertime();
  player.offlineTime = role->offlinetime();
  state.allLoginTypes.assign(account_.logicidlist().begin(), account_.logicidlist().end());
  if (role->banendtime() != 0) {
    ShowPopup<BanTipPanel>(view_.GetObject())
        .time.Set(TimeManager::Instance().GetPeriodText(role->banstarttime(), role->banendtime()));
    return;
  }
  EnterPlace();
  view_.GetApp().preferences.SetInt(kLastRegionKey, InitApp::Instance().GetCurLoginInfo().id);
}

// ---------------------------------------------------------------------------------------------------------------------
// The queue

void GameLogin::Wait(const Messages::LoginQueueData& data) {
  LoginQueuePanel& panel = ShowPopup<LoginQueuePanel>(view_.GetObject());
  panel.Show(data);
  panel.onExit = [this] { ExitQueue(); };
  if (!queue_.Running()) queue_ = view_.StartRoutine(UpdateLoginQueue());
}

Routine GameLogin::UpdateLoginQueue() {
  for (;;) {
    co_await Seconds(kLoginQueueTime);
    SendHearingRefusals<LoginQueue>({}, &GameLogin::OnQueue);
  }
}

void GameLogin::OnQueue(const Messages::LoginQueueResponse& reply) {
  if (!queue_.Running()) return;  // the player left while the question was on its way
  if (reply.result() == ERR_IN_LOGIN_QUEUE) return Wait(reply.queuedata());
  if (!ProtocolManager::Instance().ProcessResultCode(reply.result())) return;
  OnRoles(reply.users());
}

void GameLogin::ExitQueue() {
  queue_.Stop();
  Messages::LoginQueueRequest request;
  request.set_isexit(true);
  SendHearingRefusals<LoginQueue>(std::move(request), &GameLogin::OnExited);
}

void GameLogin::OnExited(const Messages::LoginQueueResponse& reply) {
  if (ProtocolManager::Instance().ProcessResultCode(reply.result())) EndQueue();
}

void GameLogin::EndQueue() {
  queue_.Stop();
  if (const Weak<Object> panel = view_.Find("LoginQueuePanel")) panel->SetActive(false);
}

// ---------------------------------------------------------------------------------------------------------------------
// Into the game

void GameLogin::EnterPlace() {
  Messages::EnterPlaceRequest request;
  request.set_uid(User().playerInfo.id);
  request.set_openid(account_.openid());
  request.set_mtversion(kClientVersion);
  request.set_channel(static_cast<std::uint32_t>(SdkInterface::Instance().channelId()));
  request.set_language(static_cast<std::uint32_t>(LanguageManager::Instance().currentLanguage()));
  SendHearingRefusals<::EnterPlace>(std::move(request), &GameLogin::OnEnterPlace);
}

void GameLogin::OnEnterPlace(const Messages::EnterPlaceResponse& reply) {
  ProtocolManager& protocol = ProtocolManager::Instance();
  if (!protocol.ProcessResultCode(reply.result())) return;
  protocol.StartTick();
  UserInfoManager& state = User();
  state.EnterPlace(reply);
  state.LoadRecords();
  UpLoadUserInfo();
  const bool isFirstTime = OwnGuides().guideProgress == 0 && OwnGuides().LeadsFirstBattle();
  if (!isFirstTime || !Guard("the first battle", &StartGuideBattle)) SceneLoadManager::Instance().Load(kLobbyScene);
  Log::Info("This user id : {0} user name is : {1}", state.playerInfo.id, state.playerInfo.name);
}

void GameLogin::UpLoadUserInfo() {
  SdkInterface& sdk = SdkInterface::Instance();
  if (isNewPlayer_) {
    sdk.SetUserInfo(SdkInterface::UploadUserInfoType::CreateRole);
    TrackMgr::SendGameTrackWithParam("af_create_role", {{"adjust_token", "h2mvq8"}});
  }
  sdk.SetUserInfo(SdkInterface::UploadUserInfoType::EnterServer);
  TrackMgr::EnterGame(User().playerInfo.id);
}

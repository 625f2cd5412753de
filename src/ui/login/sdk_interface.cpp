#include "ui/login/sdk_interface.h"

#include "base/log.h"
#include "base/message_bus.h"
#include "core/scene_load_manager.h"
#include "net/protocol/protocol_manager.h"
#include "player/user_info_manager.h"

namespace {
constexpr const char* kTrackTypeKey = "track_type";
constexpr std::string_view kSuccess = "0";
}  // namespace

void SdkInterface::SetUserInfo(UploadUserInfoType what) {
  constexpr const char* kNames[] = {"SelectServer", "CreateRole", "EnterServer", "LevelUp", "ChangeName", "ExitGame"};
  UserInfoManager& state = UserInfoManager::Instance();
  const PlayerInfo& player = state.playerInfo;
  SendUserInfo({std::to_string(player.serverId), player.serverName, player.name, std::to_string(player.id),
                std::to_string(player.vipLevel), std::to_string(state.diamond()), kNames[static_cast<int>(what)],
                std::to_string(state.guardianData.protectorLevel), std::to_string(state.coin()),
                std::to_string(player.registerTime), "", ""});
}

void SdkInterface::Track(std::string_view event, const Parameters& parameters) {
  std::string line(event);
  for (const auto& [key, value] : parameters) line += " " + key + "=" + value;
  Log::Info("track: {0}", line);
}

void SdkInterface::OnLoginSdkCallBack(std::string_view result) {
  ProtocolManager& protocol = ProtocolManager::Instance();
  protocol.isValidSession = result == kSuccess;
  const std::string& scene = SceneLoadManager::Instance().GetCurSceneName();
  if (scene == kLoginScene) {
    MessageManager::Instance().Dispatch(MsgType::SdkCallbackMsg::SdkLoginCallbackMsg, result);
  } else if (scene == kLobbyScene || scene == kBattleScene) {
    protocol.LogoutGame();  // the account changed under a running game
  }
}

void SdkInterface::OnLogoutSdkCallBack(std::string_view result) {
  if (result == kSuccess) MessageManager::Instance().Dispatch(MsgType::SdkCallbackMsg::SdkLogoutCallbackMsg, result);
}

void SdkInterface::OnSdkQuitCallBack(std::string_view result) {
  MessageManager::Instance().Dispatch(MsgType::SdkCallbackMsg::SdkQuitCallBackMsg, result == kSuccess);
}

namespace TrackMgr {

void SendGameTrackWithParam(std::string_view event, const SdkInterface::Parameters& parameters) {
  SdkInterface::Instance().Track(event, parameters);
}
void SendGameTrack(std::string_view event) { SendGameTrackWithParam(event, {}); }
void SendGameTrack(std::string_view event, std::string_view label) {
  SendGameTrackWithParam(event, {{kTrackTypeKey, std::string(label)}});
}

void StartApp() { SendGameTrack("startApp"); }
void Login() { SendGameTrack("startLogin"); }
void FinishDownloadRes() { SendGameTrack("finishDownloadRes", "Resource_END"); }
void EnterGame(std::uint64_t userId) {
  SendGameTrackWithParam("finishDownloadRes", {{"UserId", std::to_string(userId)}});
}
void LevelUp(int level) {
  SdkInterface::Instance().SetUserInfo(SdkInterface::UploadUserInfoType::LevelUp);
  SendGameTrackWithParam("levelUp",
                         {{"levelUp", std::to_string(level)}, {kTrackTypeKey, "Lv" + std::to_string(level)}});
}

}  // namespace TrackMgr

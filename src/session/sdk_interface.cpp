/*
 * Carries requests to the distributor and turns its answers into messages on the bus, so that
 * screens needn't know which distributor there is. Answers come in through the On... operations;
 * those with a number and JSON pass through OnSdkSendMsgCallBack, which sorts them by id. The
 * login and logout paths also keep the session flag of ProtocolManager in step. The free functions
 * at the end leave the game or the account, and report events through Track.
 */
#include "session/sdk_interface.h"

#include "base/log.h"
#include "base/message_bus.h"
#include "base/messages/globalmsg.h"
#include "base/messages/sdkcallbackmsg.h"
#include "config/texts/commontips.h"
#include "core/scene_load_manager.h"
#include "core/screen_manager.h"
#include "net/commands/session.h"
#include "net/messages/session.pb.h"
#include "net/protocol/protocol_manager.h"
#include "player/user_info_manager.h"

namespace {
constexpr const char* kTrackTypeKey = "track_type";
constexpr std::string_view kSuccess = "0";
}  // namespace

void SdkInterface::SwitchUser() { ProtocolManager::Instance().LogoutGame(); }

int SdkInterface::GetPayLogicId() const {
  // A platform may give its own number through GetMsgData; text that isn't a number falls back to
  // the logic channel.
  return ReadNumber<int>(GetMsgData(SdkMessage::GetPayLogicId)).value_or(logicChannelId());
}

void SdkInterface::AppCommit() {
  const int shop = GetPayLogicId();
  // Both ends count: 7, 8 and 9 return here, while 6 and 10 go on to ask for a review.
  if (shop >= 7 && shop <= 9) return;  // they have no reviews
  SendMsg(SdkMessage::AppCommit, "");
  Log::Info("AppCommit: Send Msg");
}

// No distributor shows any at present: every advert counts as watched.
void SdkInterface::PlayAd(std::string_view adId) { Tell(GlobalMsg::AdOver{.advert = adId, .seen = true}); }

void SdkInterface::SetUserInfo(UploadUserInfoType what) {
  // Indexed by the enum's value, so the order must be that of UploadUserInfoType: LevelUp is 3 and
  // picks the fourth name. A new enumerator needs a name at the same place.
  constexpr const char* kNames[] = {"SelectServer", "CreateRole", "EnterServer", "LevelUp", "ChangeName", "ExitGame"};
  UserInfoManager& state = User();
  const PlayerInfo& player = state.playerInfo;
  // The receiver knows these strings only by position. Don't reorder them, and keep the two empty
  // ones at the end.
  SendUserInfo({std::to_string(player.serverId), player.serverName, player.name, std::to_string(player.id),
                std::to_string(player.vipLevel), std::to_string(state.diamond()), kNames[static_cast<int>(what)],
                std::to_string(state.guardianData.guardianLevel), std::to_string(state.coin()),
                std::to_string(player.registerTime), "", ""});
}

void SdkInterface::Track(std::string_view event, const Parameters& parameters) {
  std::string line(event);
  // Parameters is a sorted map, so the keys come out in alphabetical order whatever order they
  // were given in.
  for (const auto& [key, value] : parameters) line += " " + key + "=" + value;
  Log::Info("track: {0}", line);
}

void SdkInterface::OnLoginSdkCallBack(std::string_view result) {
  ProtocolManager& protocol = ProtocolManager::Instance();
  // Set in every scene and before anything else, so the flag already holds the new result when the
  // login callback goes out. A failed login clears it.
  protocol.isValidSession = result == kSuccess;
  const std::string& scene = SceneLoadManager::Instance().GetCurSceneName();
  if (scene == kLoginScene) {
    // Failures are told too; the listener has to look at the result.
    Tell(SdkCallbackMsg::SdkLoginCallback{.result = result});
  } else if (scene == kLobbyScene || scene == kBattleScene) {
    protocol.LogoutGame();  // the account changed under a running game
  }
}

void SdkInterface::OnLogoutSdkCallBack(std::string_view result) {
  // A failed logout is dropped without a message, so nobody should wait for one.
  if (result == kSuccess) Tell(SdkCallbackMsg::SdkLogoutCallback{.result = result});
}

void SdkInterface::OnPayResultCallBack(std::string_view result) {
  // Sent for failure as well as success, so whoever waits for the payment hears either way.
  Tell(SdkCallbackMsg::SdkPayCallback{.isPaid = result == kSuccess});
}

void SdkInterface::OnSdkSendMsgCallBack(std::string_view text) {
  MsgInfo info;
  std::string errors;
  // Text that can't be read is logged and dropped, and no listener hears of it.
  if (!ReadJson(text, info, &errors)) return Log::Warning("the distributor's message can't be read: {0}", errors);
  Log::Info("OnSdkSendMsgCallBack::{0} {1}", info.id, info.ret);
  // The id comes from outside and may match no case; such messages end in the default and are
  // ignored.
  switch (static_cast<SdkMessage>(info.id)) {
    case SdkMessage::ShowAd:
      return OnAdResult(info);
    case SdkMessage::BindAccount:
      return Tell(SdkCallbackMsg::BindAccount{.result = info.ret, .openId = info.openId, .token = info.token});
    case SdkMessage::CheckSaveProductId:
      return Tell(SdkCallbackMsg::CheckSaveProductID{.products = info.token});
    case SdkMessage::AppCommit:
      // Only a successful review is announced; other results pass in silence.
      if (info.ret == kSuccess) Tell(SdkCallbackMsg::AppReviewCallBack());
      return;
    case SdkMessage::ScreenConfigChanged:
      return Tell(SdkCallbackMsg::ScreenConfigChanged());
    default:
      return;
  }
}

void SdkInterface::OnAdResult(const MsgInfo& info) {
  constexpr std::uint32_t kNotSeen = 2, kSeen = 3;
  const bool isSeen = info.ret == kSuccess;
  // "0" is seen, "1" no advert, "2" failed, and whatever else comes counts as left early.
  const LangText text = isSeen            ? Lang::CommonTips::AdvertSeen
                        : info.ret == "1" ? Lang::CommonTips::NoAdvert
                        : info.ret == "2" ? Lang::CommonTips::AdvertFailed
                                          : Lang::CommonTips::AdvertLeft;
  // The screens are unlocked whatever the result, or the player would be stuck after a failed
  // advert.
  ScreenManager::Instance().UnLockAll();
  Tell(GlobalMsg::AdOver{.advert = info.adId, .seen = isSeen});
  ScreenManager::Instance().ShowTip(text.Get());
  ViewAD::Request request;
  // An advert id that isn't a number is reported as type 0. The server hears of unseen adverts
  // too, with state 2 instead of 3.
  request.set_adtype(ReadNumber<int>(info.adId).value_or(0));
  request.set_state(isSeen ? kSeen : kNotSeen);
  Send<ViewAD>(std::move(request), false);
}

void SdkInterface::OnSdkQuitCallBack(std::string_view result) {
  Tell(SdkCallbackMsg::SdkQuitCallBack{.isConfirmed = result == kSuccess});
}

// No other account can be had here, and whoever asks is told so.
void SdkInterface::SendMsg(SdkMessage message, std::string_view argument) {
  Log::Info("asked of a distributor: {0} {1}", int(message), argument);
  // The refusal "1" goes through the same JSON path as a real answer, so listeners can't tell them
  // apart. It is given before SendMsg returns. Other messages are only logged here.
  if (message == SdkMessage::BindAccount) OnSdkSendMsgCallBack(WriteJson(MsgInfo{int(message), "1", {}, {}, {}}));
}

void LeaveGame(Preferences& preferences) {
  ProtocolManager::Instance().isValidSession = false;
  ProtocolManager::Instance().LogoutGame();
  // 0 means that no way of login is remembered, so the next start doesn't repeat the last one by
  // itself.
  preferences.SetInt(kLastLoginLogicKey, 0);
}

void LeaveAccount(Preferences& preferences) {
  // The game is left first: the base LogoutSdk answers at once, and its logout message then goes
  // out with the session flag and the stored login already cleared.
  LeaveGame(preferences);
  SdkInterface::Instance().LogoutSdk();
}

namespace TrackMgr {

void SendGameTrackWithParam(std::string_view event, const SdkInterface::Parameters& parameters) {
  // The other tracking functions end here, so a platform that overrides Track receives all these
  // events.
  SdkInterface::Instance().Track(event, parameters);
}
void SendGameTrack(std::string_view event) { SendGameTrackWithParam(event, {}); }
void SendGameTrack(std::string_view event, std::string_view label) {
  // The label travels as the track_type parameter.
  SendGameTrackWithParam(event, {{kTrackTypeKey, std::string(label)}});
}

void StartApp() { SendGameTrack("startApp"); }
void Login() { SendGameTrack("startLogin"); }
// The analytics count these players by the event that also ends a download.
void EnterGame(std::uint64_t userId) {
  SendGameTrackWithParam("finishDownloadRes", {{"UserId", std::to_string(userId)}});
}
void LevelUp(int level) {
  // The profile is read from User(), not from the argument, so the player's data must hold the new
  // level before this call.
  SdkInterface::Instance().SetUserInfo(SdkInterface::UploadUserInfoType::LevelUp);
  // The level is sent twice, plain and as a label: level 5 gives levelUp=5 and track_type=Lv5.
  SendGameTrackWithParam("levelUp",
                         {{"levelUp", std::to_string(level)}, {kTrackTypeKey, "Lv" + std::to_string(level)}});
}

}  // namespace TrackMgr

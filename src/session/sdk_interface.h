#pragma once
#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "base/json.h"
#include "base/preferences.h"
#include "base/singleton.h"
#include "config/enums/sdkmessage.h"
#include "core/client_settings.h"
#include "net/protocol/requester.h"

// What the operators switch on for the players of one distribution channel.
struct ChannelOptionData {
  std::string id, QQLink, questionUrl;
  std::int32_t isButtonShow = 0, isShow = 0, isCheck = 0, isShowQustBtn = 0, isShowPrivacyBtn = 0;
};
JSON_FIELDS(ChannelOptionData, id, QQLink, questionUrl, isButtonShow, isShow, isCheck, isShowQustBtn, isShowPrivacyBtn)

// The one way to whoever distributes the client: their accounts, their shop, their analytics, their way to leave the
// game. This class is a distributor without any of that, as on a desktop; a platform that has them derives from it and
// calls the On... operations with what comes back.
class SdkInterface : public OwnedSingleton<SdkInterface>, public Requester {
 public:
  explicit SdkInterface(const ClientSettings& settings) : settings_(settings) {}
  virtual ~SdkInterface() = default;

  // What nobody here calls is called by the distributor's kit, or by screens of it.

  // --- Accounts. Without a system of their own, the player types the game's own account and password.
  virtual bool HasAccountSystem() const { return false; }
  virtual void ShowSdkLoginView(int /*loginType*/) {}  // answered by OnLoginSdkCallBack
  virtual void LogoutSdk() { OnLogoutSdkCallBack("0"); }
  virtual void SwitchUser();
  virtual void QuitGame() {}  // by OnSdkQuitCallBack
  virtual void ShowMenu(bool /*shown*/) {}
  virtual void ContactCustomService() {}
  virtual void SetLanguage(int /*language*/) {}
  virtual std::string GetUserID() const { return {}; }
  virtual std::string GetSessionID() const { return {}; }  // a secret: sent to the game server, written nowhere
  virtual int GetLoginType() const { return 0; }
  void BindAccount(int loginType) { SendMsg(SdkMessage::BindAccount, std::to_string(loginType)); }
  void UnBindAccount(int loginType) { SendMsg(SdkMessage::UnBindAccount, std::to_string(loginType)); }

  // --- Which distributor this is
  const ClientSettings& settings() const { return settings_; }
  virtual int channelId() const { return settings_.channelId; }
  virtual int logicChannelId() const { return settings_.channelId; }
  virtual std::string GetGCChannelID() const { return settings_.optionChannel; }  // selects the channel's options
  int GetPayLogicId() const;                                                      // by which purchases are made
  ChannelOptionData channelOptions;  // fetched by the login screen; all off where there are none

  virtual void Buy(std::string_view /*order*/) {}  // takes the money; the game server hears of it from them

  // --- All else, by number
  virtual void SendMsg(SdkMessage message, std::string_view argument);
  virtual std::string GetMsgData(SdkMessage /*message*/) const { return {}; }
  void AppCommit();
  void PlayAd(std::string_view adId);  // whoever offers a reward for it hears GlobalMsg::adOver

  // --- What they want to know
  enum class UploadUserInfoType : std::int8_t { SelectServer, CreateRole, EnterServer, LevelUp, ChangeName, ExitGame };
  void SetUserInfo(UploadUserInfoType what);  // sends the player as they are now
  using Parameters = std::map<std::string, std::string>;
  virtual void Track(std::string_view event, const Parameters& parameters);

  // --- Their answers. "0" is success.
  void OnLoginSdkCallBack(std::string_view result);
  void OnLogoutSdkCallBack(std::string_view result);
  void OnPayResultCallBack(std::string_view result);
  void OnSdkQuitCallBack(std::string_view result);
  void OnSdkSendMsgCallBack(std::string_view text);  // a MsgInfo as JSON

  struct MsgInfo {
    std::int32_t id = 0;  // a SdkMessage
    std::string ret, adId, openId, token;
  };

 protected:
  // Server id and name, player's name and id, VIP level, diamonds, what happened, guardian level, coins, time of
  // registration, and two that are empty.
  virtual void SendUserInfo(const std::array<std::string, 12>& /*info*/) {}

 private:
  void OnAdResult(const MsgInfo& info);

  const ClientSettings& settings_;
};
JSON_FIELDS(SdkInterface::MsgInfo, id, ret, adId, openId, token)

// The way by which the player logged in last time. A start takes it again, unless it is 0.
inline constexpr const char* kLastLoginLogicKey = "kLastLoginLogicKey";

// Back to the login, where the player chooses anew how to log in; and out of the distributor's account as well.
void LeaveGame(Preferences& preferences);
void LeaveAccount(Preferences& preferences);

// What the client reports of a player's way through it. The names are what the analytics count by.
namespace TrackMgr {
void StartApp();
void Login();
void LevelUp(int level);
void EnterGame(std::uint64_t userId);
void SendGameTrack(std::string_view event);                          // without parameters
void SendGameTrack(std::string_view event, std::string_view label);  // labelled
void SendGameTrackWithParam(std::string_view event, const SdkInterface::Parameters& parameters);
}  // namespace TrackMgr

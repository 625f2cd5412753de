#include "ui/login/login_agreements.h"

#include <ctime>

#include "base/text.h"
#include "config/arguments.h"
#include "config/tables/loginlink.h"
#include "config/texts/login.h"
#include "config/texts/setting.h"
#include "core/common/date_text.h"
#include "core/platform.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "session/sdk_interface.h"
#include "ui/framework/popup.h"
#include "ui/framework/text_effects.h"

namespace {
constexpr const char* kAgreementSwitchKey = "kAgreementSwitchKey";
constexpr const char* kLoginAgreementKey = "kLoginAgreementKey";
constexpr const char* kFirstConfirmKey = "kFirstConfirmKey";
constexpr int kChannelWithoutAgreement = 2, kChannelWithLoginAgreement = 3;

Ref<const LoginlinkData> Links() { return GetConfigDic<LoginlinkData>().Find(SdkInterface::Instance().channelId()); }

void OpenPage(std::string_view LoginlinkData::*page) {
  if (const auto links = Links()) Platform::Instance().OpenUrl((*links).*page);
}

// By the device's clock, for no server has told the time yet.
std::string Today() {
  const std::time_t now = std::time(nullptr);
  const std::tm& today = *std::localtime(&now);
  return DateText(DateTime::On(today.tm_year + 1900, today.tm_mon + 1, today.tm_mday));
}
}  // namespace

void Agreements::OpenUserAgreement() { OpenPage(&LoginlinkData::userAgreement); }
void Agreements::OpenPrivacyPolicy() { OpenPage(&LoginlinkData::privacyAgreement); }

// Texts lead to the pages by these links.
const TextLinkClickListener::Target kUserAgreement{"-1", &Agreements::OpenUserAgreement};
const TextLinkClickListener::Target kPrivacyPolicy{"-2", &Agreements::OpenPrivacyPolicy};

void AgreementPanel::OnCreate() {
  UiPart::OnCreate();
  FollowLinks(*info);
}

void AgreementPanel::OnSure() {
  Close();
  if (onAccepted) onAccepted();
}

REGISTER_COMPONENT(AgreementPanel);
REGISTER_COMPONENT(AgeLimitView);

// ---------------------------------------------------------------------------------------------------------------------

void FirstConfirmPanel::OnStart() {
  const bool isTicked = Arg(LoginArg::kAgreementsTicked) == "1";
  user->SetOn(isTicked);
  privacy->SetOn(isTicked);
}

void FirstConfirmPanel::OnPush(bool on) {
  SdkInterface::Instance().SendMsg(SdkMessage::SwitchFcmState, on ? "1" : "0");
  GetApp().preferences.SetInt("kPushNotify", on);
}

void FirstConfirmPanel::OnNightPush(bool on) {
  SdkInterface::Instance().SendMsg(SdkMessage::SwitchFcmNightState, on ? "1" : "0");
  GetApp().preferences.SetInt("kNightNotify", on);
}

void FirstConfirmPanel::OnSure() {
  ScreenManager& screens = ScreenManager::Instance();
  if (!user->On() || !privacy->On()) return screens.ShowTip(Lang::Login::AcceptBothFirst.Get());
  GetObject().SetActive(false);
  onAccepted();
  GetApp().preferences.SetInt(kFirstConfirmKey, 1);
  TrackMgr::SendGameTrack("terms_agree", "terms_agree");
  screens.ShowTip(
      Format((push->On() ? Lang::Setting::NotificationsOn : Lang::Setting::NotificationsOff).Get(), Today()));
}

void FirstConfirmPanel::OnCancel() {
  ScreenManager::Instance().ShowDialog(
      {.content = Lang::Login::QuitWithoutAgreement, .yesText = Lang::Login::QuitYes, .noText = Lang::Login::QuitNo},
      [&app = GetApp()] { app.Quit(); });
}

REGISTER_COMPONENT(FirstConfirmPanel);

// ---------------------------------------------------------------------------------------------------------------------

void LoginAgreements::OnStart() {
  user->SetOn(GetApp().preferences.GetInt(kAgreementSwitchKey) == 1);
  login->SetOn(GetApp().preferences.GetInt(kLoginAgreementKey) == 1);
}

void LoginAgreements::ShowFirstConfirm() {
  const Ref<const LoginlinkData> links = Links();
  if (!links || links->initialPopMode != 2) return;
  if (GetApp().preferences.GetInt(kFirstConfirmKey) != 1) {
    ShowPopup<FirstConfirmPanel>(*GetObject().Parent()).onAccepted = [self = Weak(this)] {
      if (self) self->user->SetOn(true);
    };
  }
  TrackMgr::SendGameTrack("Permission", "Permission");
}

void LoginAgreements::Show(bool isLoggedIn) {
  const SdkInterface& sdk = SdkInterface::Instance();
  const ChannelOptionData& options = sdk.channelOptions;
  const Ref<const LoginlinkData> links = Links();
  const bool isStrict = sdk.channelId() == kChannelWithLoginAgreement;
  // Who logs in by the game's own account has agreed when they made it.
  user.Show(!isLoggedIn && sdk.HasAccountSystem() && sdk.channelId() != kChannelWithoutAgreement);
  login.Show(isLoggedIn && options.isShow == 1);
  if (options.isCheck == 1) login->SetOn(true);
  privacy.Show(options.isShowPrivacyBtn == 1 && links && links->loginPrivacyButtonShow == 1);
  ageLimit.Show(isStrict);
  advice.Show(isStrict);
}

void LoginAgreements::OnUser(bool on) { GetApp().preferences.SetInt(kAgreementSwitchKey, on); }
void LoginAgreements::OnLogin(bool on) { GetApp().preferences.SetInt(kLoginAgreementKey, on); }

void LoginAgreements::OpenAgeLimit() { ShowPopup<AgeLimitView>(*GetObject().Parent()); }

void LoginAgreements::AskForUser(std::function<void()> then) {
  if (SdkInterface::Instance().channelId() == kChannelWithoutAgreement) return then();
  Ask(user, std::move(then));
}

void LoginAgreements::AskForLogin(std::function<void()> then) {
  const SdkInterface& sdk = SdkInterface::Instance();
  if (sdk.channelId() != kChannelWithLoginAgreement || sdk.channelOptions.isShow != 1) return then();
  Ask(login, std::move(then));
}

void LoginAgreements::Ask(Toggle& tick, std::function<void()> then) {
  if (tick->On()) return then();
  ShowPopup<AgreementPanel>(*GetObject().Parent()).onAccepted = [self = Weak(this), &tick, then = std::move(then)] {
    if (!self) return;
    tick->SetOn(true);
    then();
  };
}

REGISTER_COMPONENT(LoginAgreements);

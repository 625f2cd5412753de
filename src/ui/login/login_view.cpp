#include "ui/login/login_view.h"

#include <algorithm>
#include <chrono>

#include "base/log.h"
#include "base/messages/loginservermsg.h"
#include "base/messages/sdkcallbackmsg.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/loginlogic.h"
#include "config/text_reference.h"
#include "config/texts/login.h"
#include "config/texts/message.h"
#include "core/audio_mgr.h"
#include "core/common/app_setting.h"
#include "core/common/language_manager.h"
#include "core/common/screens/accountpopview.h"
#include "core/common/screens/loginregionserverview.h"
#include "core/init_app.h"
#include "core/platform.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/session.h"
#include "net/protocol/protocol_manager.h"
#include "net/result_codes.h"
#include "player/models/guide_data.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/framework/popup.h"
#include "ui/login/login_region_view.h"
#include "ui/login/login_server_view.h"

namespace {
constexpr const char* kAccountKey = "LoginAccount";
constexpr const char* kNoTutorialKey = "kGuideSwitchKey";
constexpr int kGuest = 6;  // a way to log in that can be lost with the device

bool IsAuto() { return AppSetting::Instance().IsSwitchOpen(SwitchHandle::kAutoLoginHandle); }
bool IsMaintained() { return AppSetting::Instance().IsSwitchOpen(SwitchHandle::kMaintainHandle); }
}  // namespace

void LoginSdkItem::Show(int logicId, std::string_view iconPath, std::function<void(int)> onChosen) {
  logicId_ = logicId;
  onChosen_ = std::move(onChosen);
  icon.Set(GetApp().assets.LoadSprite(iconPath));
}

REGISTER_COMPONENT(LoginSdkItem);

void LoginView::OnCreate() {
  UiPart::OnCreate();
  password->password = true;
  notices_ = &GetObject().Add<LoginNotice>();
  notices_->onOptions = [this] { agreements->Show(account_.has_value()); };
  section->onChange = [this](int index) { OnSection(index); };
}

void LoginView::OnStart() {
  AudioMgr::Instance().PlayGameMusic("Common/Music/SceneBg/Loading");
  account->SetValue(GetApp().preferences.GetText(kAccountKey));
  account->onEndEdit = password->onEndEdit = [this](const std::string&) {
    AskForPassword();
    if (GetApp().input.WasPressed(kKeyEnter)) OnLogin();
  };
  AskForPassword();
  ShowLoginViewState();
  region.Hide();
  ShowVersion();
  InitSections();
  notices_->Start();
  ShowSdkLogins();
  ShowTutorialSwitch();
  agreements->ShowFirstConfirm();
}

// ---------------------------------------------------------------------------------------------------------------------
// What is shown

void LoginView::ShowLoginViewState() {
  const bool hasSystem = SdkInterface::Instance().HasAccountSystem();
  account.Show(!hasSystem);
  password.Show(!hasSystem);
  section.Show(!hasSystem && section->Options().size() > 1);
  login.Show(!hasSystem || IsAuto());
  sdkTitle.Show(hasSystem && !IsAuto());
  sdkLogins.Show(hasSystem && !IsAuto());
  for (Button* button : {&start, &server, &notice, &accountCentre}) button->Hide();
  account_.reset();
  agreements->Show(false);
}

void LoginView::ShowLoggedInState() {
  for (Widget* widget : std::initializer_list<Widget*>{&account, &password, &section, &login, &sdkTitle, &sdkLogins}) {
    widget->Hide();
  }
  for (Button* button : {&start, &server, &notice}) button->Show();
  const SdkInterface& sdk = SdkInterface::Instance();
  accountCentre.Show(sdk.HasAccountSystem() && IntList(Arg(GameArg::kAccountButtonChannels)).Contains(sdk.channelId()));
  region.Show(InitApp::Instance().GetCurServerInfo().loginInfos.size() > 1);
  agreements->Show(true);
  ShowServerName();
}

void LoginView::ShowVersion() {
  std::string client = kClientVersion;
  client.insert(2, ".").insert(1, ".");
  version.Set(Format("V:{0}  B:{1}  P:{2}", client, kBuildNumber,
                     InitApp::Instance().GetCurServerInfo().assetInfo.patchVersion));
}

void LoginView::ShowServerName() {
  serverState.Show(curServer_.has_value());
  if (!curServer_) return;
  server.SetText(curServer_->name());
  serverState->color = ServerStateColor(*curServer_);
}

void LoginView::InitSections() {
  std::vector<std::string> names;
  for (const ServerInfo& info : InitApp::Instance().GetServerInfoList().infos) {
    names.push_back(Format("{0}({1})", info.name, info.loginVer));
  }
  InitApp::Instance().SetCurServerIndex(0);
  section->SetOptions(names);
  section.Show(names.size() > 1 && account.Shown());
}

void LoginView::OnSection(int index) {
  InitApp::Instance().SetCurServerIndex(index);
  notices_->Start();
}

void LoginView::ShowSdkLogins() {
  if (!sdkLogins.Shown()) return;
  const std::vector<std::int32_t>& offered = AppSetting::Instance().loginShowType;
  std::vector<const LoginlogicData*> rows;
  for (const LoginlogicData& row : GetConfigDic<LoginlogicData>()) {
    const bool isOffered = offered.empty() || std::ranges::find(offered, row.logicId) != offered.end();
    if (row.id > 0 && isOffered) rows.push_back(&row);
  }
  sdkLogins.Show(static_cast<int>(rows.size()), [this, rows](LoginSdkItem& item, int i) {
    const LoginlogicData& row = *rows[i];
    item.Show(row.logicId, row.iconPath, [this](int logicId) { OnSdkItem(logicId); });
  });

  const int last = GetApp().preferences.GetInt(kLastLoginLogicKey);
  const bool isThere = std::ranges::any_of(rows, [last](const auto* row) { return row->logicId == last; });
  if (last != 0 && isThere && !IsMaintained()) ChooseSdkItem(last);
}

// Whoever knows the game can do without being led through it.
void LoginView::ShowTutorialSwitch() {
  const bool canChoose =
      SdkInterface::Instance().settings().tutorial && AppSetting::Instance().IsSwitchOpen(SwitchHandle::kGuideHandle);
  tutorial.Show(canChoose);
  if (!canChoose) return;
  const bool isOn = GetApp().preferences.GetInt(kNoTutorialKey) == 0;
  tutorial->SetOnQuietly(isOn);
  OwnGuides().guideOpen = isOn;
}

void LoginView::OnTutorial(bool isOn) {
  OwnGuides().guideOpen = isOn;
  GetApp().preferences.SetInt(kNoTutorialKey, isOn ? 0 : 1);
}

// ---------------------------------------------------------------------------------------------------------------------
// Login to the account

void LoginView::AskForPassword() {
  const bool wasTyped = password->Value() != kept_;
  if (SdkInterface::Instance().HasAccountSystem() || account->Value() == askedFor_ || wasTyped) return;
  askedFor_ = account->Value();
  password->SetValue(kept_ = {});  // it was another player's
  StartRoutine(FillPassword());
}

Routine LoginView::FillPassword() {
  const std::string asked = askedFor_;
  std::future<std::string> answer = Platform::Instance().passwords->Ask(asked);
  while (answer.wait_for(std::chrono::seconds(0)) != std::future_status::ready) co_await NextFrame();
  const bool wasTyped = password->Value() != kept_;
  if (asked == askedFor_ && !wasTyped) password->SetValue(kept_ = answer.get());
}

void LoginView::StartLogin() {
  if (!IsAuto()) return;
  if (IsMaintained()) return ScreenManager::Instance().ShowTip(Lang::Message::ERR_BATTLE_SERVER_ID.Get());
  const std::vector<std::int32_t>& offered = AppSetting::Instance().loginShowType;
  if (offered.empty()) return Log::Error("Not found loginShowType");
  if (!SdkInterface::Instance().HasAccountSystem()) return;
  loginType_ = offered.front();
  GetApp().preferences.SetInt(kLastLoginLogicKey, loginType_);
  LoginBySdk();
}

void LoginView::OnSdkItem(int logicId) {
  if (logicId != kGuest) return ChooseSdkItem(logicId);
  ScreenManager::Instance().ShowDialog({.content = Lang::Login::GuestWarning,
                                        .yesText = Lang::Login::Confirm,
                                        .noText = Lang::Login::Cancel,
                                        .titleText = Lang::Login::GuestTitle},
                                       [self = Weak(this)] {
                                         if (self) self->ChooseSdkItem(kGuest);
                                       });
}

void LoginView::ChooseSdkItem(int logicId) {
  loginType_ = logicId;
  agreements->AskForUser([self = Weak(this), logicId] {
    if (!self) return;
    self->GetApp().preferences.SetInt(kLastLoginLogicKey, logicId);
    self->LoginBySdk();
  });
}

void LoginView::LoginBySdk() {
  SdkInterface& sdk = SdkInterface::Instance();
  if (ProtocolManager::Instance().isValidSession) {
    sdk.ShowMenu(true);
    LoginAccount({}, {});
  } else {
    sdk.ShowSdkLoginView(loginType_);
  }
  sdk.SetLanguage(static_cast<int>(LanguageManager::Instance().currentLanguage()));
}

void LoginView::OnSdkLoginCallBack(const SdkCallbackMsg::SdkLoginCallback& message) {
  if (message.result == "0") return LoginBySdk();
  ScreenManager::Instance().ShowTip(Lang::Message::ERR_CHECK_LOGIN.Get());
}

void LoginView::OnLogin() {
  if (SdkInterface::Instance().HasAccountSystem()) return LoginBySdk();
  for (TextField* field : {&account, &password}) {
    if ((*field)->Value().empty()) return (*field)->Focus();
  }
  GetApp().preferences.SetText(kAccountKey, account->Value());
  GetApp().preferences.Save();
  LoginAccount(account->Value(), password->Value());
}

void LoginView::LoginAccount(const std::string& name, const std::string& secret) {
  const SdkInterface& sdk = SdkInterface::Instance();
  Messages::LoginAccountRequest request;
  request.set_accountname(name);
  request.set_password(secret);
  request.set_logicid(static_cast<std::uint32_t>(sdk.logicChannelId()));
  request.set_openid(sdk.GetUserID());
  request.set_token(sdk.GetSessionID());
  request.set_channel(static_cast<std::uint32_t>(sdk.channelId()));
  request.set_clientversion(User().loginVer);
  request.set_mtversion(kClientVersion);
  request.set_logintype(sdk.GetLoginType());
  Send<::LoginAccount>(std::move(request), &LoginView::OnAccountLogin);
  TrackMgr::Login();
}

void LoginView::OnAccountLogin(const Messages::LoginAccountResponse& reply) {
  UserInfoManager& player = User();
  player.playerInfo.accountName = account->Value();
  if (!SdkInterface::Instance().HasAccountSystem()) {
    // Not before: a mistyped one would come back with each start.
    Platform::Instance().passwords->Keep(account->Value(), password->Value());
  }
  player.playerInfo.accountId = reply.accountid();
  player.accountDeleteTime = reply.deletetime();
  player.allLoginTypes.assign(reply.logicidlist().begin(), reply.logicidlist().end());
  account_ = reply;
  servers_.assign(reply.serverlist().begin(), reply.serverlist().end());
  std::ranges::stable_sort(servers_, std::ranges::greater(), [](const Server& each) { return each.id(); });
  notices_->ShowToday();

  const Server* chosen = DefaultServer();
  if (!chosen) {
    curServer_.reset();
    ScreenManager::Instance().ShowTip(Utility::GetTextByErrorCode(ERR_BATTLE_SERVER_ID));
    return Log::Warning("No servers!!!");
  }
  curServer_ = *chosen;
  ShowLoggedInState();
  TrackMgr::SendGameTrack("Login", "Login");
}

// The last one, unless it is closed; else one that the server recommends; else the newest.
const LoginView::Server* LoginView::DefaultServer() const {
  constexpr std::uint32_t kClosed = 4;
  std::vector<const Server*> recommended;
  for (const Server& each : servers_) {
    if (each.id() == account_->lastserverid() && each.status() != kClosed) return &each;
    if (each.isrecommand()) recommended.push_back(&each);
  }
  if (!recommended.empty()) {
    return recommended[GetApp().random.Range(0, static_cast<int>(recommended.size()))];
  }
  return servers_.empty() ? nullptr : &servers_.front();
}

void LoginView::OnExitLoginAccountMsg() {
  // A game login that was refused has left the requests going to that game's server, which knows no accounts.
  InitApp::Instance().UpdateLoginInfo(LoginInfo(InitApp::Instance().GetCurLoginInfo()));
  ShowLoginViewState();
  GetApp().preferences.SetInt(kLastLoginLogicKey, 0);
}

void LoginView::OnBindAccountMsg(const LoginServerMsg::BindAccount& message) {
  if (!account_) return;
  auto& bound = *account_->mutable_logicidlist();
  bound.erase(std::remove(bound.begin(), bound.end(), message.account), bound.end());
  if (message.isBound) bound.Add(message.account);
}

// ---------------------------------------------------------------------------------------------------------------------
// On the way into the game

void LoginView::SelectServerInfo(const LoginServerMsg::SelectServerInfo& message) {
  curServer_ = *message.server;
  ShowServerName();
}

void LoginView::OnServer() {
  if (!account_ || !curServer_) return;
  ShowPopup<LoginServerView>(GetObject()).SetupView(*account_, servers_, curServer_->id());
}

void LoginView::OnStartGame() {
  if (!account_ || !curServer_) return;
  agreements->AskForLogin([self = Weak(this)] {
    if (self) self->gameLogin_.Start(*self->account_, *self->curServer_);
  });
}

void LoginView::OnRegion() {
  const RegionChoice choice{[self = Weak(this)](const LoginInfo& chosen) {
    if (self) self->ChangeRegion(chosen);
  }};
  const int current = InitApp::Instance().GetCurLoginInfo().id;
  const int last = GetApp().preferences.GetInt("LastLoginRegionInfoKey", -1);
  OpenScreen(Screens::LoginRegionServerView{.current = current, .last = last < 0 ? current : last, .choice = &choice});
}

void LoginView::ChangeRegion(const LoginInfo& chosen) {
  InitApp::Instance().UpdateLoginInfo(chosen);
  ProtocolManager::Instance().isValidSession = false;
  if (SdkInterface::Instance().HasAccountSystem()) return LoginBySdk();
  // The password is still in its field, so the player needn't type it again.
  OnLogin();
}

void LoginView::OnAccountCentre() { OpenScreen(Screens::AccountPopView{.account = loginType_}); }

REGISTER_COMPONENT(LoginView);

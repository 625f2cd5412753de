#pragma once
#include <optional>
#include <string>
#include <vector>

#include "base/messages/globalmsg.h"
#include "base/messages/loginservermsg.h"
#include "base/messages/sdkcallbackmsg.h"
#include "config/texts/login.h"
#include "net/messages/session.pb.h"
#include "ui/framework/view.h"
#include "ui/login/game_login.h"
#include "ui/login/login_agreements.h"
#include "ui/login/login_notice.h"

struct LoginInfo;

// One of the ways to log in that the distributor's accounts offer.
class LoginSdkItem final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Button choose{*this, "choose", &LoginSdkItem::OnChoose};

  void Show(int logicId, std::string_view iconPath, std::function<void(int)> onChosen);

 private:
  void OnChoose() { onChosen_(logicId_); }

  int logicId_ = 0;
  std::function<void(int)> onChosen_;
};

// The first screen that the player works: it logs in to an account, by the distributor's accounts or the game's own
// name and password, then shows the server chosen for the player and the button that enters the game. It stands in the
// scene "Login" and goes with it. The password that an account last came in with stands in its field again.
class LoginView final : public UiPart {
 public:
  Text version{*this, "version"};

  // Before the account is known
  TextField account{*this, "account", Lang::Login::Account};
  TextField password{*this, "password", Lang::Login::Password};
  DropDown section{*this, "section"};
  Button login{*this, "login", Lang::Login::LogIn, &LoginView::OnLogin};
  Text sdkTitle{*this, "sdkTitle", Lang::Login::ChooseLoginKind};
  RowList<LoginSdkItem> sdkLogins{*this, "sdkLogins"};

  PanelOf<LoginAgreements> agreements{*this, "agreements"};
  Toggle tutorial{*this, "tutorial", Lang::Login::Tutorial, &LoginView::OnTutorial};

  // After that
  Button server{*this, "server", Lang::Login::ChangeServer, &LoginView::OnServer};
  Picture serverState{*this, "server/state", "Ui|state"};
  Button start{*this, "start", Lang::Login::StartGame, &LoginView::OnStartGame};
  Button notice{*this, "notice", Lang::Login::NoticeButton, &LoginView::ShowNotices};
  Button region{*this, "region", Lang::Login::RegionTitle, &LoginView::OnRegion};
  Button accountCentre{*this, "accountCentre", Lang::Login::AccountButton, &LoginView::OnAccountCentre};

  On startLogin{*this, GlobalMsg::StartLogin::kId, &LoginView::StartLogin};
  On sdkLogin{*this, &LoginView::OnSdkLoginCallBack};
  On exitAccount{*this, SdkCallbackMsg::ExitLoginAccount::kId, &LoginView::OnExitLoginAccountMsg};
  On serverSelected{*this, &LoginView::SelectServerInfo};
  On accountBound{*this, &LoginView::OnBindAccountMsg};

  void OnCreate() override;
  void OnStart() override;

  using Server = Messages::LoginAccountResponse::Server;
  void LoginAccount(const std::string& name, const std::string& secret);

 private:
  void ShowLoginViewState();
  void ShowLoggedInState();
  void ShowVersion();
  void ShowServerName();
  void InitSections();
  void OnSection(int index);
  void ShowSdkLogins();
  void ShowTutorialSwitch();
  void OnTutorial(bool isOn);

  void AskForPassword();
  Routine FillPassword();
  void StartLogin();
  void LoginBySdk();
  void OnLogin();
  void OnSdkItem(int logicId);
  void ChooseSdkItem(int logicId);
  void OnSdkLoginCallBack(const SdkCallbackMsg::SdkLoginCallback& message);
  void OnExitLoginAccountMsg();
  void OnBindAccountMsg(const LoginServerMsg::BindAccount& message);

  void OnAccountLogin(const Messages::LoginAccountResponse& reply);
  const Server* DefaultServer() const;
  void SelectServerInfo(const LoginServerMsg::SelectServerInfo& message);

  void OnServer();
  void OnStartGame();
  void ShowNotices() { notices_->RequestNotice(true); }
  void OnRegion();
  void OnAccountCentre();
  void ChangeRegion(const LoginInfo& chosen);

  std::string askedFor_;  // the account whose password was asked for
  std::string kept_;      // and what the field got; another value was typed
  std::optional<Messages::LoginAccountResponse> account_;
  std::vector<Server> servers_;  // the highest id first
  std::optional<Server> curServer_;
  int loginType_ = 1;  // of the distributor's accounts
  GameLogin gameLogin_{*this};
  Weak<LoginNotice> notices_;
};

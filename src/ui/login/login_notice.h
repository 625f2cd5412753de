#pragma once
#include <functional>
#include <string>
#include <vector>

#include "base/http.h"
#include "base/preferences.h"
#include "ui/framework/tab_group.h"
#include "ui/framework/view.h"

// What the operators have to say before a login, one notice behind each tab.
class NoticePanel final : public UIPanelBase {
 public:
  struct Notice {
    std::string first_title, second_title, content;
  };

  Text title{*this, "title"};
  Tabs tabs{*this, "tabs", &NoticePanel::OnTab};
  Text subtitle{*this, "subtitle"};
  Text content{*this, "content"};
  Toggle notToday{*this, "notToday", Lang::Login(98), &NoticePanel::OnNotToday};
  Button sure{*this, "sure", Lang::Login(59), &NoticePanel::OnSure};

  void Show(std::vector<Notice> notices, bool canClose);

 private:
  void OnTab(int tab);
  void OnNotToday(bool on);
  void OnSure();

  std::vector<Notice> notices_;
  bool canClose_ = true;
};

// Asks once whether the player accepts the agreements, wherever the law wants it before a login.
class AgreementPanel final : public UIPanelBase {
 public:
  Text title{*this, "title", Lang::Login(61)};
  Text info{*this, "info", Lang::Login(58)};
  Button userAgreement{*this, "userAgreement", Lang::Login(57), &AgreementPanel::OpenAgreement};
  Button privacy{*this, "privacy", Lang::Login(126), &AgreementPanel::OpenPrivacy};
  Button sure{*this, "sure", Lang::Login(59), &AgreementPanel::OnSure};
  Button cancel{*this, "cancel", Lang::Login(60), &AgreementPanel::Close};

  std::function<void()> onAccepted;

 private:
  void OpenAgreement();
  void OpenPrivacy();
  void OnSure();
  void Close() { GetObject().SetActive(false); }
};

// The first start on this device, where the distributor asks for consent: the game begins with both agreements
// accepted.
class FirstConfirmPanel final : public UIPanelBase {
 public:
  Text title{*this, "title", Lang::Login(62)};
  Toggle user{*this, "user", Lang::Login(63)};
  Toggle privacy{*this, "privacy", Lang::Login(64)};
  Toggle push{*this, "push", Lang::Login(121), &FirstConfirmPanel::OnPush};
  Toggle nightPush{*this, "nightPush", Lang::Login(122), &FirstConfirmPanel::OnNightPush};
  Button sure{*this, "sure", Lang::Login(66), &FirstConfirmPanel::OnSure};
  Button cancel{*this, "cancel", Lang::Login(65), &FirstConfirmPanel::OnCancel};

  void OnStart() override;

 private:
  void OnPush(bool on) { GetPreferences().SetInt("kPushNotify", on); }
  void OnNightPush(bool on) { GetPreferences().SetInt("kNightNotify", on); }
  void OnSure();
  void OnCancel();
  Preferences& GetPreferences() const;
};

// What a channel switches on for its players.
struct ChannelOptionData {
  std::string id, QQLink, questionUrl;
  std::int32_t isButtonShow = 0, isShow = 0, isCheck = 0, isShowQustBtn = 0, isShowPrivacyBtn = 0;
};
JSON_FIELDS(ChannelOptionData, id, QQLink, questionUrl, isButtonShow, isShow, isCheck, isShowQustBtn, isShowPrivacyBtn)

// The notices, agreements and options around the login screen, which it belongs to.
class LoginNotice final : public Component {
 public:
  static LoginNotice& Of(const Component& loginView) { return loginView.GetObject().GetOrAdd<LoginNotice>(); }

  void Start();  // also after the player chose another section of servers

  void ShowToday();                   // after a login, unless the player has seen the notices today
  void RequestNotice(bool canClose);  // while the servers are under maintenance the notices stay
  bool IsShowNoticePanel() const;

  // Runs `then` at once where nothing is left to agree to, or when the player has agreed.
  void AskForAgreement(std::function<void()> then);
  void AskForLoginAgreement(std::function<void()> then);

  const ChannelOptionData& options() const { return options_; }

 private:
  Routine FetchNotice(bool canClose);
  Routine FetchOptions(std::string address);
  void Ask(const char* key, std::function<void()> then);

  ChannelOptionData options_;
  RoutineHandle optionRequest_;
};

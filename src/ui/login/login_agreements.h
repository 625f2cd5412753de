#pragma once
#include <functional>
#include <string_view>

#include "base/preferences.h"
#include "ui/framework/view.h"

// What players agree to before they play: where the law wants it, and each distributor in its own way.

// The pages with the texts. A distributor without any opens nothing.
namespace Agreements {
void OpenUserAgreement();
void OpenPrivacyPolicy();
}  // namespace Agreements

// Asks once whether the player accepts the agreements, to which the text has links.
class AgreementPanel final : public UIPanelBase {
 public:
  Text title{*this, "title", Lang::Login(61)};
  Text info{*this, "info", Lang::Login(58)};
  Button sure{*this, "sure", Lang::Login(59), &AgreementPanel::OnSure};
  Button cancel{*this, "cancel", Lang::Login(60), &AgreementPanel::Close};

  std::function<void()> onAccepted;

  void OnCreate() override;

 private:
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

  std::function<void()> onAccepted;

  void OnStart() override;

 private:
  void OnPush(bool on);
  void OnNightPush(bool on);
  void OnSure();
  void OnCancel();
};

// From which age on the game may be played.
class AgeLimitView final : public UIPanelBase {
 public:
  Text title{*this, "title", Lang::Login(28)};
  Text content{*this, "content", Lang::Login(29)};
  Button back{*this, "back", &AgeLimitView::Close};

 private:
  void Close() { GetObject().SetActive(false); }
};

// The foot of the login screen: the ticks by which players agree, and the pages beside them. Each distributor has its
// own selection; many have none.
class LoginAgreements final : public UIPanelBase {
 public:
  Toggle user{*this, "user", Lang::Login(57), &LoginAgreements::OnUser};     // before the login to the account
  Toggle login{*this, "login", Lang::Login(57), &LoginAgreements::OnLogin};  // before the game is entered
  Button privacy{*this, "privacy", Lang::Login(126), &LoginAgreements::OpenPrivacy};
  Button ageLimit{*this, "ageLimit", Lang::Login(125), &LoginAgreements::OpenAgeLimit};
  Text advice{*this, "advice", Lang::Login(42)};

  void OnStart() override;
  void ShowFirstConfirm();
  void Show(bool isLoggedIn);  // also when the channel's options have changed

  // Run `then` at once where nothing is left to agree to, or when the player has agreed.
  void AskForUser(std::function<void()> then);
  void AskForLogin(std::function<void()> then);

 private:
  void OnUser(bool on);
  void OnLogin(bool on);
  void OpenPrivacy() { Agreements::OpenPrivacyPolicy(); }
  void OpenAgeLimit();
  void Ask(Toggle& tick, std::function<void()> then);
};

#pragma once
#include <functional>
#include <string_view>

#include "base/preferences.h"
#include "config/texts/login.h"
#include "ui/framework/view.h"

// What players agree to before they play: where the law wants it, and each distributor in its own way.

// The pages with the texts. A distributor without any opens nothing.
namespace Agreements {
void OpenUserAgreement();
void OpenPrivacyPolicy();
}  // namespace Agreements

// Asks once whether the player accepts the agreements, to which the text has links.
class AgreementPanel final : public UiPart {
 public:
  Text title{*this, "title", Lang::Login::AgreementTitle};
  Text info{*this, "info", Lang::Login::AgreementInfo};
  Button sure{*this, "sure", Lang::Login::Agree, &AgreementPanel::OnSure};
  Button cancel{*this, "cancel", Lang::Login::Disagree, &AgreementPanel::Close};

  std::function<void()> onAccepted;

  void OnCreate() override;

 private:
  void OnSure();
  void Close() { GetObject().SetActive(false); }
};

// The first start on this device, where the distributor asks for consent: the game begins with both agreements
// accepted.
class FirstConfirmPanel final : public UiPart {
 public:
  Text title{*this, "title", Lang::Login::FirstStartTitle};
  Toggle user{*this, "user", Lang::Login::AcceptUserAgreement};
  Toggle privacy{*this, "privacy", Lang::Login::AcceptPrivacyPolicy};
  Toggle push{*this, "push", Lang::Login::AcceptPush, &FirstConfirmPanel::OnPush};
  Toggle nightPush{*this, "nightPush", Lang::Login::AcceptNightPush, &FirstConfirmPanel::OnNightPush};
  Button sure{*this, "sure", Lang::Login::FirstStartEnter, &FirstConfirmPanel::OnSure};
  Button cancel{*this, "cancel", Lang::Login::FirstStartQuit, &FirstConfirmPanel::OnCancel};

  std::function<void()> onAccepted;

  void OnStart() override;

 private:
  void OnPush(bool on);
  void OnNightPush(bool on);
  void OnSure();
  void OnCancel();
};

// From which age on the game may be played.
class AgeLimitView final : public UiPart {
 public:
  Text title{*this, "title", Lang::Login::AgeLimitTitle};
  Text content{*this, "content", Lang::Login::AgeLimitContent};
  Button back{*this, "back", &AgeLimitView::Close};

 private:
  void Close() { GetObject().SetActive(false); }
};

// The foot of the login screen: the ticks by which players agree, and the pages beside them. Each distributor has its
// own selection; many have none.
class LoginAgreements final : public UiPart {
 public:
  Toggle user{*this, "user", Lang::Login::AgreementTip, &LoginAgreements::OnUser};  // before the login to the account
  Toggle login{*this, "login", Lang::Login::AgreementTip, &LoginAgreements::OnLogin};  // before the game is entered
  Button privacy{*this, "privacy", Lang::Login::PrivacyButton, &LoginAgreements::OpenPrivacy};
  Button ageLimit{*this, "ageLimit", Lang::Login::AgeLimitButton, &LoginAgreements::OpenAgeLimit};
  Text advice{*this, "advice", Lang::Login::HealthNotice};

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

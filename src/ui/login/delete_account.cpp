#include "base/messages/lobbyviewmsg.h"
#include "config/texts/login.h"
#include "config/texts/setting.h"
#include "core/common/date_text.h"
#include "core/common/time_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/session.h"
#include "net/messages/session.pb.h"
#include "net/protocol/protocol_manager.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/framework/view.h"

namespace {
// What the player reads and ticks before the account is deleted.
struct Step {
  LangText content, agreement, confirm;
};
constexpr Step kSteps[] = {{Lang::Setting::DeletionLoses, Lang::Setting::DeletionLosesAgreed, Lang::Setting::Next},
                           {Lang::Setting::DeletionWaits, Lang::Setting::DeletionWaitsAgreed, Lang::Setting::Next},
                           {Lang::Setting::DeletionPurchases, Lang::Setting::DeletionWanted, Lang::Setting::Delete}};
constexpr int kResult = int(std::size(kSteps));
}  // namespace

// The way to delete an account: three steps, then the day on which it will happen.
class LogoutPopView final : public View {
 public:
  Text title{*this, "title"};
  Button back{*this, "back", &LogoutPopView::OnBack};
  Text steps{*this, "steps"};
  Text content{*this, "content"};
  Toggle agreement{*this, "agreement", "agreement", &LogoutPopView::OnAgreed};
  Button stepBack{*this, "stepBack", Lang::Login::QuitNo, &LogoutPopView::OnStepBack};
  Button confirm{*this, "confirm", &LogoutPopView::OnConfirm};
  Picture lock{*this, "confirm/lock", "Ui|lock"};
  Button leave{*this, "leave", Lang::Setting::LogOutInstead, &LogoutPopView::OnBack};

  void BeginShow(const Args&) override { ShowStep(0); }

 private:
  void ShowStep(int step);
  void OnAgreed(bool isAgreed) { lock.Show(!isAgreed); }
  void OnStepBack() { ShowStep(step_ - 1); }
  void OnConfirm();
  void OnDeleted(const Messages::DeleteAccountResponse& reply);
  void OnBack() { step_ == kResult ? LeaveAccount(GetApp().preferences) : HideView(); }

  int step_ = 0;
};

void LogoutPopView::ShowStep(int step) {
  step_ = step;
  title.Set((step == kResult ? Lang::Setting::DeletionRequested : Lang::Setting::DeletionTitle).Get());
  for (Widget* part : std::initializer_list<Widget*>{&steps, &agreement, &confirm}) part->Show(step < kResult);
  stepBack.Show(step > 0 && step < kResult);
  back.Show(step < kResult);  // the session is over: "Log Out" is the only way
  leave.Show(step == kResult);
  if (step == kResult) return;
  steps.Set(Format("{0}/{1}", step + 1, kResult));
  content.Set(kSteps[step].content.Get());
  agreement.GetObject().Find("Text")->Get<TextWidget>()->text = kSteps[step].agreement.Get();
  agreement->SetOnQuietly(false);
  confirm.SetText(kSteps[step].confirm.Get());
  lock.Show();
}

void LogoutPopView::OnConfirm() {
  if (lock.Shown()) return;
  if (step_ + 1 < kResult) return ShowStep(step_ + 1);
  Messages::DeleteAccountRequest request;
  request.set_accountid(User().playerInfo.accountId);
  Send<DeleteAccount>(std::move(request), &LogoutPopView::OnDeleted);
}

void LogoutPopView::OnDeleted(const Messages::DeleteAccountResponse& reply) {
  ShowStep(kResult);
  const DateTime day = TimeManager::Instance().GetTime(reply.deletetime());
  content.Set(Format(Lang::Setting::DeletionDate.Get(), DateText(day)));
}
REGISTER_VIEW(LogoutPopView);

// Stands in the hall while the account is about to be deleted.
class DeleteCancelPopView final : public View {
 public:
  Text title{*this, "title", Lang::Setting::BeingDeleted};
  Text label{*this, "label", Lang::Setting::TimeUntilDeletion};
  Text left{*this, "left"};
  Button keep{*this, "keep", Lang::Setting::KeepAccount, &DeleteCancelPopView::OnKeep};
  Button leave{*this, "leave", Lang::Setting::LogOutInstead, &DeleteCancelPopView::OnLeave};
  Every tick{*this, 1, &DeleteCancelPopView::OnTick};

  void BeginShow(const Args&) override {
    isLeaving_ = false;
    ShowTime();
  }
  void HideView() override {
    View::HideView();
    Tell(LobbyViewMsg::CheckRogueEnterData());
  }

 private:
  TimeSpan ShowTime();
  void OnTick();
  void OnKeep() { Send<CancelDeleteAccount>({}, &DeleteCancelPopView::OnKept); }
  void OnKept() {
    User().accountDeleteTime = 0;
    ScreenManager::Instance().ShowTip(Lang::Setting::AccountKept.Get());
    HideView();
  }
  void OnLeave() { ProtocolManager::Instance().LogoutGame(); }

  bool isLeaving_ = false;  // the time is over, and the server was told
};

TimeSpan DeleteCancelPopView::ShowTime() {
  const TimeManager& time = TimeManager::Instance();
  const auto deleted = std::int64_t(User().accountDeleteTime);
  const TimeSpan span = std::max(TimeSpan(), time.GetLeftTimeSpan(time.GetTime(deleted)));
  left.Set(Format(Lang::Setting::TimeLeft.Get(), span.Days(), span.Hours(), span.Minutes(), span.Seconds()));
  return span;
}

void DeleteCancelPopView::OnTick() {
  if (ShowTime() <= TimeSpan() && !std::exchange(isLeaving_, true)) OnLeave();
}
REGISTER_VIEW(DeleteCancelPopView);

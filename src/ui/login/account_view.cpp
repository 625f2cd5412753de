#include <algorithm>

#include "base/log.h"
#include "base/messages/loginservermsg.h"
#include "base/messages/sdkcallbackmsg.h"
#include "config/arguments.h"
#include "config/tables/loginlogic.h"
#include "config/text_reference.h"
#include "config/texts/login.h"
#include "config/texts/message.h"
#include "config/texts/setting.h"
#include "core/common/app_setting.h"
#include "core/common/screens/accountpopview.h"
#include "core/platform.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/session.h"
#include "net/messages/session.pb.h"
#include "net/protocol/protocol_manager.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/framework/popup.h"
#include "ui/framework/view.h"
#include "ui/parts/item_cells.h"
#include "ui/rewards/rewards.h"

namespace {
constexpr int kChannelWithoutUnbinding = 2;
constexpr int kGuest = 6;  // a way to log in that can be lost with the device
constexpr std::string_view kFailed = "1";

void ShowTip(LangText text) { ScreenManager::Instance().ShowTip(text.Get()); }
std::string_view NameOf(const LoginlogicData& kind) { return Utility::GetLangValueByLine(kind.nameLangPath); }

bool IsOffered(const LoginlogicData& kind) {
  const std::vector<std::int32_t>& offered = AppSetting::Instance().loginShowType;
  const bool isListed = offered.empty() || std::ranges::find(offered, kind.logicId) != offered.end();
  return kind.id > 0 && kind.isShow != 0 && isListed;
}
}  // namespace

// A way to log in, bound to the player's account or not.
class AccountPopItem final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Text title{*this, "title"};
  Text bound{*this, "bound", Lang::Login::Bound};
  Button bind{*this, "bind", Lang::Login::Bind, &AccountPopItem::OnBind};
  Button unbind{*this, "unbind", Lang::Login::Unbind, &AccountPopItem::OnUnbind};

  void InitData(const LoginlogicData& kind, bool isBound, std::function<void(bool isBinding)> onPress) {
    icon.Set(GetApp().assets.LoadSprite(kind.accountIconPath));
    title.Set(NameOf(kind));
    bind.Show(!isBound);
    unbind.Show(isBound && SdkInterface::Instance().channelId() != kChannelWithoutUnbinding);
    bound.Show(isBound);
    onPress_ = std::move(onPress);
  }

 private:
  void OnBind() { onPress_(true); }
  void OnUnbind() { onPress_(false); }

  std::function<void(bool isBinding)> onPress_;
};
REGISTER_COMPONENT(AccountPopItem);

// Asks for a phrase, so that nobody loses a way to log in by a slip of the finger.
class UnbindPanel final : public UiPart {
 public:
  Text title{*this, "title", Lang::Login::UnbindTitle};
  Text content{*this, "content", Lang::Login::UnbindContent};
  Text phrase{*this, "phrase", Lang::Login::UnbindPhrase};
  TextField typed{*this, "typed", Lang::Login::UnbindPhrase};
  Button unbind{*this, "unbind", Lang::Login::UnbindConfirm, &UnbindPanel::OnUnbind};
  Button cancel{*this, "cancel", Lang::Login::UnbindCancel, &UnbindPanel::Close};

  void Ask(std::function<void()> onTyped) {
    typed->SetValue({});
    onTyped_ = std::move(onTyped);
  }

 private:
  void Close() { GetObject().SetActive(false); }
  void OnUnbind() {
    if (typed->Value() != Lang::Login::UnbindPhrase.Get()) return ShowTip(Lang::Login::UnbindPhraseWrong);
    onTyped_();
    Close();
  }

  std::function<void()> onTyped_;
};
REGISTER_COMPONENT(UnbindPanel);

// The ways by which the player can log in to the account.
class AccountPopView final : public View {
 public:
  Text title{*this, "title", Lang::Login::AccountCentreTitle};
  Button close{*this, "close", &AccountPopView::HideView};
  Text state{*this, "state", Lang::Login::CurrentLogin};
  Text inUse{*this, "inUse"};
  Text id{*this, "id"};
  Button copy{*this, "copy", " ", &AccountPopView::OnCopy};
  Picture copyIcon{*this, "copy/icon", "Ui|copy"};
  RowList<AccountPopItem> rows{*this, "rows", 112};
  Button leave{*this, "leave", Lang::Login::LeaveAccount, &AccountPopView::OnExitBtnClicked};
  On answered{*this, &AccountPopView::OnBindAccountMsg};

  void BeginShow(const Args& args) override {
    const Screens::AccountPopView opened = args;
    inUse_ = opened.account;
    binding_ = 0;
  }
  void Renew() override;

 private:
  static std::vector<std::int32_t>& Bound() { return User().allLoginTypes; }
  static std::string UserId();
  static bool IsBound(int kind) { return std::ranges::find(Bound(), kind) != Bound().end(); }

  void OnBindAccount(int kind);
  void OnBindAccountMsg(const SdkCallbackMsg::BindAccount& answer);
  void OnBound(const Messages::BindAccountResponse& reply, const Messages::BindAccountRequest& request);
  void OnUnBindAccount(const LoginlogicData& kind);
  void RequestUnBind(int kind);
  void OnUnBound(const Messages::UnBindAccountResponse& reply, const Messages::UnBindAccountRequest& request);
  void Change(int kind, bool isBound);
  void OnCopy();
  void OnExitBtnClicked();
  void Logout();

  int inUse_ = 0;
  int binding_ = 0;  // the kind that the distributor was asked for; one at a time
};

void AccountPopView::Renew() {
  std::vector<const LoginlogicData*> kinds;
  inUse.Set("");
  for (const LoginlogicData& kind : GetConfigDic<LoginlogicData>()) {
    if (kind.logicId == inUse_) inUse.Set(NameOf(kind));
    if (IsOffered(kind)) kinds.push_back(&kind);
  }
  id.Set(std::string(Lang::Login::SdkUserId.Get()) + UserId());
  rows.Renew(int(kinds.size()), [this, kinds](AccountPopItem& row, int i) {
    const LoginlogicData& kind = *kinds[i];
    row.InitData(kind, IsBound(kind.logicId),
                 [this, &kind](bool isBinding) { isBinding ? OnBindAccount(kind.logicId) : OnUnBindAccount(kind); });
  });
}

void AccountPopView::Change(int kind, bool isBound) {
  std::erase(Bound(), kind);
  if (isBound) Bound().push_back(kind);
  Tell(LoginServerMsg::BindAccount{.isBound = isBound, .account = std::uint32_t(kind)});
}

// ----- Bind: the distributor confirms the other account, then the game server takes it

void AccountPopView::OnBindAccount(int kind) {
  if (binding_ != 0) return;
  binding_ = kind;
  Log::Info("OnBindAccount: {0}", kind);
  SdkInterface::Instance().BindAccount(kind);
}

void AccountPopView::OnBindAccountMsg(const SdkCallbackMsg::BindAccount& answer) {
  const int kind = std::exchange(binding_, 0);
  if (kind == 0) return;
  if (answer.result == kFailed) return ShowTip(Lang::Message::ERR_CHECK_LOGIN);
  Messages::BindAccountRequest request;
  request.set_accountid(User().playerInfo.accountId);
  request.set_channel(std::uint32_t(SdkInterface::Instance().channelId()));
  request.set_logicid(std::uint32_t(kind));
  request.set_openid(std::string(answer.openId));
  request.set_token(std::string(answer.token));
  Send<BindAccount>(std::move(request), &AccountPopView::OnBound);
}

void AccountPopView::OnBound(const Messages::BindAccountResponse&, const Messages::BindAccountRequest& request) {
  ShowTip(Lang::Login::OperationDone);
  Preferences& preferences = GetApp().preferences;
  const int kind = int(request.logicid());
  if (preferences.GetInt(kLastLoginLogicKey) == kGuest) preferences.SetInt(kLastLoginLogicKey, kind);
  Change(kind, true);
}

// ----- Unbind

void AccountPopView::OnUnBindAccount(const LoginlogicData& kind) {
  if (Bound().size() < 2) return ShowTip(Lang::Login::LastBinding);
  ScreenManager::Instance().ShowDialog(
      {.content = Format("{0}\n{1}", Lang::Login::UnbindWarning.Get(),
                         Format(Lang::Login::UnbindQuestion.Get(), NameOf(kind))),
       .yesText = Lang::Login::UnbindTitle,
       .noText = Lang::Login::UnbindNo},
      [self = Weak(this), logicId = kind.logicId] {
        if (!self) return;
        ShowPopup<UnbindPanel>(self->GetObject()).Ask([self, logicId] { self->RequestUnBind(logicId); });
      });
}

void AccountPopView::RequestUnBind(int kind) {
  Messages::UnBindAccountRequest request;
  request.set_accountid(User().playerInfo.accountId);
  request.set_logicid(std::uint32_t(kind));
  Send<UnBindAccount>(std::move(request), &AccountPopView::OnUnBound);
}

void AccountPopView::OnUnBound(const Messages::UnBindAccountResponse&, const Messages::UnBindAccountRequest& request) {
  const int kind = int(request.logicid());
  Change(kind, false);
  ShowTip(kind == inUse_ ? Lang::Login::UnbindLogOut : Lang::Login::UnbindDone);
  Preferences& preferences = GetApp().preferences;
  if (preferences.GetInt(kLastLoginLogicKey) == kind) preferences.SetInt(kLastLoginLogicKey, 0);
  if (kind == inUse_) return Logout();
  SdkInterface::Instance().UnBindAccount(kind);
}

// -----

// The distributor's, or the player's own where there is none.
std::string AccountPopView::UserId() {
  const std::string id = SdkInterface::Instance().GetUserID();
  return id.empty() ? std::to_string(User().playerInfo.id) : id;
}

void AccountPopView::OnCopy() {
  Platform::Instance().CopyText(UserId());
  ShowTip(Lang::Login::OperationDone);
}

void AccountPopView::OnExitBtnClicked() {
  ScreenManager::Instance().ShowDialog(
      {.content = Lang::Login::LogOutQuestion, .yesText = Lang::Login::Confirm, .noText = Lang::Login::Cancel},
      Bind<&AccountPopView::Logout>(this));
}

void AccountPopView::Logout() {
  HideView();
  GetApp().preferences.SetInt(kLastLoginLogicKey, 0);
  SdkInterface::Instance().LogoutSdk();
}
REGISTER_VIEW(AccountPopView);

// What the player gets once for binding the account.
class BindRewardPopView final : public View {
 public:
  Text title{*this, "title", Lang::Setting::LinkRewardTitle};
  Button back{*this, "back", &BindRewardPopView::HideView};
  ItemCells rewards{*this, "rewards", {150, 150}};
  Button claim{*this, "claim", Lang::Setting::Claim, &BindRewardPopView::OnClaim};

  void BeginShow(const Args&) override { rewards.ShowItems(Arg(GameArg::kBindAccountReward)); }

 private:
  void OnClaim() { SendHearingRefusals<GetBindAccountReward>({}, &BindRewardPopView::OnClaimed); }
  void OnClaimed(const Messages::GetBindAccountRewardResponse& reply) {
    if (!ProtocolManager::Instance().ProcessResultCode(reply.result(), false)) return ShowTip(Lang::Setting::LinkFirst);
    RewardItems won;
    for (const Messages::Item& item : reply.itemlist()) won.items.emplace_back(item.tplid(), item.count());
    User().hasGetBindAccountReward = true;
    HideView();
    ShowRewardList(won);
  }
};
REGISTER_VIEW(BindRewardPopView);

#include <algorithm>
#include <vector>

#include "base/messages/lobbyviewmsg.h"
#include "base/text.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/item.h"
#include "config/text_reference.h"
#include "config/texts/chat.h"
#include "config/texts/login.h"
#include "config/texts/shopinfo.h"
#include "core/common/text_checks.h"
#include "core/common/view_type.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/session.h"
#include "net/messages/session.pb.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/framework/ui_config.h"
#include "ui/lobby/entrances.h"
#include "ui/parts/head_icon.h"

// Who the player is, how far the guardian has come, and the ways to all that is the player's own.
class PlayerInfoPopView final : public View {
 public:
  Text title{*this, "title", Lang::Login::ProfileTitle};
  Button back{*this, "back", &PlayerInfoPopView::HideView};
  Picture card{*this, "card", "Ui|inset"};
  HeadIcon head{*this, "head"};
  Picture headMark{*this, "head/mark", "Ui|dot"};
  PlainText name{*this, "name"};
  Button rename{*this, "rename", " ", &PlayerInfoPopView::OnClickRenameBtn};
  Picture pencil{*this, "rename/icon", "Ui|pencil"};
  Text userId{*this, "userId"};
  Text levelLabel{*this, "levelLabel", Lang::Login::GuardianLevel};
  Picture levelIcon{*this, "levelIcon"};
  Text level{*this, "level"};
  Picture bar{*this, "bar", "Ui|barBack"};
  Picture fill{*this, "bar/fill", "Ui|bar"};
  Text progress{*this, "bar/progress"};
  Text highest{*this, "highest", "MAX"};
  Button exit{*this, "exit", Lang::Login::LogOut, &PlayerInfoPopView::OnClickExitBtn};
  Node ways{*this, "ways"};

  PlayerInfoPopView() { backdrop = Backdrop::Room; }
  void OnCreate() override;
  void Renew() override;

 private:
  void ShowWays();
  void OnClickRenameBtn() { OpenScreen(ViewType::ReviseNamePopView); }
  void OnClickExitBtn() { LeaveGame(GetApp().preferences); }

  std::vector<Weak<EntranceButton>> buttons_;
};
REGISTER_VIEW(PlayerInfoPopView);

void PlayerInfoPopView::OnCreate() {
  View::OnCreate();
  using enum ViewType;
  constexpr ViewType kWays[] = {HeroView,     WarehouseView, ServantDisplayView, FriendView,
                                TaskView,     ShopView,      LotteryView,        SettingPopView,
                                CdkeyPopView, FeedbackView,  WebsiteLinkView,    WebShowPopView};
  constexpr float kSize = 172;
  for (const ViewType view : kWays) {
    const Entrance& entrance = EntranceTo(view);
    EntranceButton& button = EntranceButton::Build(ways.GetObject(), entrance, EntranceButton::Look::Round, kSize);
    buttons_.emplace_back(&button);
    if (view != ServantDisplayView) continue;
    button.GetObject().Get<ButtonWidget>()->onClick = [this, &entrance](const PointerEvent&) {
      entrance.Open();
      HideView();
    };
  }
}

void PlayerInfoPopView::Renew() {
  UserInfoManager& user = User();
  name.Set(user.playerInfo.name);
  userId.Set(Format(Lang::Login::PlayerId.Get(), user.playerInfo.id));
  head.Set(user.OwnUserInfo(), [](const UserInfo&) { OpenScreen(ViewType::HeadFramePopView); });
  headMark.Show(HasNewHead());

  const auto row = ConfigUtility::GetGuardianlevelData(user.guardianData.guardianLevel);
  levelIcon.Set(GetApp().assets.LoadSprite(row->icon));
  level.Set(Format("{0}  Lv.{1}", Utility::GetLangValueByLine(row->nameText), user.guardianData.guardianLevel));
  const auto [item, needed] = SingleItem(row->cost);
  const std::uint64_t held = user.items.GetItemNum(item);
  const float share = needed > 0 ? std::min(1.f, static_cast<float>(held) / static_cast<float>(needed)) : 1.f;
  fill.GetObject().area = {{0, 0}, {share, 1}, {0.5f, 0.5f}, {}, {-6, -6}};
  fill.Show(share > 0);
  progress.Set(Format(Lang::Login::LevelProgress.Get(), held, needed));
  bar.Show(!user.guardianData.IsMaxLevel());
  highest.Show(user.guardianData.IsMaxLevel());
  ShowWays();
}

// Those that the distributor offers stand side by side.
void PlayerInfoPopView::ShowWays() {
  constexpr int kColumns = 4, kRows = 3;
  int count = 0;
  for (const Weak<EntranceButton>& button : buttons_) {
    button->Refresh();
    if (!button->GetObject().ActiveSelf()) continue;
    const Vec2f place{static_cast<float>(count % kColumns) + 0.5f, static_cast<float>(count / kColumns) + 0.5f};
    button->GetObject().area.anchorMin = button->GetObject().area.anchorMax = {place.x / kColumns, 1 - place.y / kRows};
    ++count;
  }
}

// ---------------------------------------------------------------------------------------------------------------------

// Another name, for a price.
class ReviseNamePopView final : public View {
 public:
  Text title{*this, "title", Lang::Login::RenameTitle};
  Button back{*this, "back", &ReviseNamePopView::HideView};
  TextField input{*this, "input", Lang::Login::NamePlaceholder};
  Picture priceIcon{*this, "priceIcon"};
  Text price{*this, "price"};
  Button sure{*this, "sure", Lang::Login::RenameConfirm, &ReviseNamePopView::OnClickSureBtn};

  ReviseNamePopView() { moneyTopInfo_ = {{MoneyType::Diamond}, {false}}; }
  void BeginShow(const Args&) override { input->SetValue({}); }
  void Renew() override;

 private:
  static ItemCount Price();  // the first that the player can pay, else the last
  static bool CanPay(const ItemCount& price) {
    return static_cast<std::int64_t>(User().items.GetItemNum(price.item)) >= price.count;
  }
  void OnClickSureBtn();
  void OnRenamed(const UpdatePlayerNameResponse& reply, const UpdatePlayerNameRequest& request);
};
REGISTER_VIEW(ReviseNamePopView);

ItemCount ReviseNamePopView::Price() {
  ItemCount last;
  for (const ItemCount& price : ItemList(Arg(GameArg::kRenameCost))) {
    last = price;
    if (CanPay(price)) break;
  }
  return last;
}

void ReviseNamePopView::Renew() {
  const ItemCount cost = Price();
  priceIcon.Set(GetApp().assets.LoadSprite(ConfigUtility::GetItemData(cost.item)->iconPath));
  price.Set(std::to_string(cost.count));
  price->color = CanPay(cost) ? Kit::kBright : UiConfig::kLoss;
}

void ReviseNamePopView::OnClickSureBtn() {
  ScreenManager& screen = ScreenManager::Instance();
  const std::string name = input->Value();
  std::string checked = name;
  if (Trim(name).empty()) return screen.ShowTip(Lang::Login::NameEmpty.Get());
  if (name == User().playerInfo.name) return HideView();  // it would cost something
  if (Utility::CutInput(checked, Int(Arg(GameArg::kMaxNameWidth))))
    return screen.ShowTip(Lang::Login::NameTooLong.Get());
  if (!Utility::KoreaCheckStr(name, SdkInterface::Instance().channelId())) {
    return screen.ShowTip(Lang::Login::NameCharacters.Get());
  }
  if (!CanPay(Price())) {
    return screen.ShowDialog(
        {.content = Lang::ShopInfo::BuyDiamonds, .yesText = Lang::ShopInfo::Go, .noText = Lang::ShopInfo::Cancel},
        [] { OpenScreen(ViewType::ShopView); });
  }
  if (Utility::MaskForbiddenNames(checked)) {
    input->SetValue({});
    return screen.ShowTip(Lang::Chat::BlockedWord.Get());
  }
  UpdatePlayerNameRequest request;
  request.set_name(name);
  Send<UpdatePlayerName>(std::move(request), &ReviseNamePopView::OnRenamed);
}

void ReviseNamePopView::OnRenamed(const UpdatePlayerNameResponse&, const UpdatePlayerNameRequest& request) {
  User().playerInfo.name = request.name();
  ScreenManager::Instance().ShowTip(Lang::Login::NameChanged.Get());
  Tell(LobbyViewMsg::ReviseName());
  HideView();
  TrackMgr::SendGameTrack("Character_nick_change", "Character_nick_change");
}

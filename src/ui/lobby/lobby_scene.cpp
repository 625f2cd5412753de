#include <algorithm>

#include "core/common/numbers.h"
#include "core/scene_load_manager.h"
#include "engine/ui/canvas.h"
#include "player/user_info_manager.h"
#include "ui/framework/back_button.h"
#include "ui/framework/view_manager.h"

// Who the player is and what they have, always behind the screens of the lobby.
class LobbyNewView final : public UIPanelBase {
 public:
  Text playerName{*this, "playerName"};
  Text level{*this, "level"};
  Picture energyIcon{*this, "energyIcon", "Ui|energy"};
  Text energy{*this, "energy"};
  Picture coinIcon{*this, "coinIcon", "Ui|coin"};
  Text coins{*this, "coins"};
  Picture diamondIcon{*this, "diamondIcon", "Ui|gem"};
  Text diamonds{*this, "diamonds"};
  Button mail{*this, "mail", Lang::Lobby(21), &LobbyNewView::OpenMail};
  Picture mailIcon{*this, "mail/icon", "Ui|mail"};
  Picture mailRedPoint{*this, "mailRedPoint", "Ui|dot"};

  On money{*this, MsgType::ItemMsg::CoinTypeUpdate, &LobbyNewView::Refresh};
  On levelUp{*this, MsgType::LobbyViewMsg::kPlayerLevelUpMsg, &LobbyNewView::Refresh};
  On redPoint{*this, MsgType::LobbyViewMsg::CheckRedPoint, &LobbyNewView::Refresh};
  On renamed{*this, MsgType::LobbyViewMsg::ReviseName, &LobbyNewView::Refresh};

  void OnStart() override { Refresh(); }
  // A page of the lobby covers it; what would look out around its edges only disturbs.
  void OnLateFrame() override {
    const Weak<ViewManager> views = GetObject().GetInParents<ViewManager>();
    const auto pages = views->Canvas(ViewShowType::Medium).Children();
    const bool isCovered = std::ranges::any_of(pages, [](const Object* page) { return page->ActiveSelf(); });
    GetObject().GetOrAdd<CanvasGroup>().alpha = isCovered ? 0.f : 1.f;
  }
  void Refresh() {
    UserInfoManager& player = UserInfoManager::Instance();
    const auto number = [](std::uint64_t count) {
      return Utility::DigitalConversion(static_cast<std::int64_t>(count));
    };
    playerName.Set(player.playerInfo.name);
    level.Set("LV." + std::to_string(player.guardianData.protectorLevel));
    energy.Set(number(player.power()));
    coins.Set(number(player.coin()));
    diamonds.Set(number(player.diamond()));
    mailRedPoint.Show(player.RedTip(0));
  }

 private:
  void OpenMail() { MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::MailView); }
};
REGISTER_COMPONENT(LobbyNewView);

// The scene of the lobby: the canvases of all screens, and the hall's own interface behind them.
class LobbyScene final : public Component {
 public:
  void OnCreate() override {
    Object& hall = GetObject().Add<ViewManager>().Canvas(ViewShowType::Far).NewChild("LobbyNewView");
    hall.area = Area::Fill();
    hall.Add<LobbyNewView>();
    hall.Add<UiBackButtonNode>().isBaseView = true;
  }
};
REGISTER_COMPONENT(LobbyScene);

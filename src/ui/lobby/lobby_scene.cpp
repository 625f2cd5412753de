#include "core/common/numbers.h"
#include "core/scene_load_manager.h"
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

  On money{*this, MsgType::ItemMsg::CoinTypeUpdate, &LobbyNewView::Refresh};
  On levelUp{*this, MsgType::LobbyViewMsg::kPlayerLevelUpMsg, &LobbyNewView::Refresh};
  On renamed{*this, MsgType::LobbyViewMsg::ReviseName, &LobbyNewView::Refresh};

  void OnStart() override { Refresh(); }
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
  }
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

#include "ui/framework/back_button.h"
#include "ui/framework/view_manager.h"
#include "ui/lobby/lobby_new_view.h"

// The scene of the lobby: the canvases of all screens, and the hall's own interface behind them.
class LobbyScene final : public Component {
 public:
  void OnCreate() override {
    Object& hall = GetObject().Add<ViewManager>().Canvas(ViewShowType::Far).NewChild("LobbyNewView");
    hall.area = Area::Fill();
    hall.Add<LobbyNewView>();
    hall.Add<UiBackButtonNode>().isBaseView = true;
    GetObject().Add(*ComponentClass::Named("GuideStart"));
  }
};
REGISTER_COMPONENT(LobbyScene);

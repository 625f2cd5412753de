#include "engine/ui/canvas.h"
#include "ui/framework/view_manager.h"
#include "ui/login/login_view.h"

// The scene of the login: the canvases of all screens, and the login screen behind them.
class LoginScene final : public Component {
 public:
  void OnCreate() override {
    ViewManager& views = GetObject().Add<ViewManager>();
    views.isLobby = false;
    Object& login = views.Canvas(ViewShowType::Far).NewChild("LoginView");
    login.area = Area::Fill();
    login.Add<LoginView>();
  }
};
REGISTER_COMPONENT(LoginScene);

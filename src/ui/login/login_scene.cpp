#include "core/client_settings.h"
#include "engine/ui/widgets.h"

// What stands behind the login screen: the game's title over the hills, and in a corner which version this is.
class LoginScene final : public Component, public Widgets {
 public:
  Text version{*this, "Version"};

  void OnStart() override {
    BindWidgets(GetObject());
    version.Set(kClientVersion);
  }
};
REGISTER_COMPONENT(LoginScene);

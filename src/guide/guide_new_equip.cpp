#include "config/texts/guidedialog.h"
#include "config/texts/login.h"
#include "engine/ui/kit.h"
#include "ui/framework/view.h"
#include "ui/rewards/reward_light.h"

// The first new weapon. The tutorial opens it and closes it again; a touch does, too, if it should forget.
class GuideNewEquip final : public View {
 public:
  Text titleText{*this, "titleText", Lang::Guidedialog::NewWeaponTitle};
  Picture weapon{*this, "weapon"};
  Text weaponNameText{*this, "weaponNameText", Lang::Guidedialog::NewWeaponName};
  TouchToClose hint{*this, "hint", Lang::Login::TapToContinue};

  GuideNewEquip() { backdrop = Backdrop::World; }
  void OnCreate() override {
    View::OnCreate();
    RewardLight::Add(*Find("Info"), 2300, Kit::kAccent).GetObject().SetSiblingIndex(1);
  }
  void BeginShow(const Args&) override { PopIn(weapon.GetObject(), 0.2f); }
};
REGISTER_VIEW(GuideNewEquip);

#include "ui/framework/view.h"

// The first new weapon. The tutorial opens it and closes it again; a touch does, too, if it should forget.
class GuideNewEquip final : public View<ViewType::GuideNewEquip> {
 public:
  Text titleText{*this, "titleText", Lang::Guidedialog(4)};
  Text weaponNameText{*this, "weaponNameText", Lang::Guidedialog(3)};
  TouchToClose hint{*this, "hint", Lang::Login(27)};
};
REGISTER_VIEW(GuideNewEquip);

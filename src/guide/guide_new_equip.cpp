#include "ui/framework/view.h"

// The first new weapon. The tutorial opens it and closes it again.
class GuideNewEquip final : public View<ViewType::GuideNewEquip> {
 public:
  Text titleText{*this, "titleText", Lang::Guidedialog(4)};
  Text weaponNameText{*this, "weaponNameText", Lang::Guidedialog(3)};
};
REGISTER_VIEW(GuideNewEquip);

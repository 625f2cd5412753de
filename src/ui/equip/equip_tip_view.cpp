#include "player/user_info_manager.h"
#include "ui/equip/equip_panel.h"

// Explains a piece of equipment. Arguments: the Item and, where the count of its set matters, the hero who wears it.
class EquipTipView final : public View<ViewType::EquipTipView> {
 public:
  PanelOf<EquipInfoPopPanel> piece{*this, "piece"};
  TouchToClose hint{*this, "hint"};

  EquipTipView() { backdrop = Backdrop::World; }

  void BeginShow(const Args& args) override {
    if (args.empty()) return;
    const AvatarData* wearer = args.size() > 1 ? args[1].As<const AvatarData*>() : nullptr;
    const AvatarData* hero = wearer ? wearer : UserInfoManager::Instance().playerInfo.selectAvatar();
    static const AvatarData kNobody;
    piece->ShowPanel(hero ? *hero : kNobody, *args[0].As<Item*>(), {.isWorn = wearer != nullptr, .expects = true});
  }
};
REGISTER_VIEW(EquipTipView);

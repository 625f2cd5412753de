#include <algorithm>
#include <optional>

#include "core/common/screens/equiptipview.h"
#include "player/user_info_manager.h"
#include "ui/equip/equip_panel.h"

// Explains a piece of equipment. Arguments: the Item and, where the count of its set matters, the hero who wears it.
class EquipTipView final : public View {
 public:
  PanelOf<EquipInfoPopPanel> piece{*this, "piece"};
  TouchToClose hint{*this, "hint"};

  EquipTipView() { backdrop = Backdrop::World; }

  void BeginShow(const Args& args) override {
    const Screens::EquipTipView opened = args;
    piece_ = opened.piece;
    if (piece_ && piece_->dataId == 0) piece_ = &preview_.emplace(*piece_);  // the opener's may last for the call only
    wearer_ = opened.wearer ? opened.wearer->tplId : 0;
    const auto isGiven = [&opened](const AvatarData& own) { return &own == &*opened.wearer; };
    const bool isGuest = opened.wearer && std::ranges::none_of(User().playerInfo.ownHeroList, isGiven);
    guest_ = isGuest ? std::optional(*opened.wearer) : std::nullopt;
  }
  void Renew() override {
    if (!piece_) return;
    const PlayerInfo& player = User().playerInfo;
    const auto own = std::ranges::find(player.ownHeroList, wearer_, &AvatarData::tplId);
    const bool isOwn = own != player.ownHeroList.end();
    const AvatarData* hero = guest_ ? &*guest_ : isOwn ? &*own : player.selectAvatar();
    static const AvatarData kNobody;
    piece->ShowPanel(hero ? *hero : kNobody, *piece_, {.isWorn = guest_ || isOwn, .expects = true});
  }

 private:
  std::optional<Item> preview_;
  Weak<Item> piece_;
  int wearer_ = 0;                   // 0: nobody
  std::optional<AvatarData> guest_;  // a wearer who isn't one of the player's heroes, as in a race
};
REGISTER_VIEW(EquipTipView);

#include <algorithm>

#include "base/messages/smithyviewmsg.h"
#include "config/rules/smithy.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "config/texts/smithy.h"
#include "core/common/screens/inheritselectview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/item.h"
#include "net/messages/item.pb.h"
#include "player/rules/equipment.h"
#include "player/user_info_manager.h"
#include "ui/parts/help_view.h"
#include "ui/parts/item_cells.h"
#include "ui/rewards/rewards.h"

// Gives a piece the higher tier of another one, which gets its tier in return.
class InheritSelectView final : public View {
 public:
  Text title{*this, "title", Lang::Smithy::InheritButton};
  HelpButton help{*this, "help", Lang::Smithy::InheritHelp, Lang::Smithy::InheritHelpTitle};
  ItemCell target{*this, "target"};
  Text targetName{*this, "targetName"};
  Picture arrow{*this, "arrow", "Ui|left"};
  ItemCells source{*this, "source", {150, 150}};
  Text gainTitle{*this, "gainTitle", Lang::Smithy::InheritTierGain};
  Text gain{*this, "gain"};
  ItemCells price{*this, "price", {130, 130}};
  Text sourcesTitle{*this, "sourcesTitle", Lang::Smithy::InheritSource};
  GridList<PropsItem> sources{*this, "sources"};
  Button inherit{*this, "inherit", Lang::Smithy::InheritButton, &InheritSelectView::Inherit};
  Button back{*this, "back", &InheritSelectView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::InheritSelectView opened = args;
    if (opened.piece) target_ = opened.piece;
    source_ = nullptr;
  }
  void Renew() override {
    if (!target_) return HideViewSoon();
    target.Set(*target_);
    targetName.Set(Utility::GetLangValueByLine(target_->tplConfig->nameTextPath));
    shown_.clear();
    for (Item* piece : TierSourcesFor(*target_)) shown_.emplace_back(piece);
    if (std::ranges::find(shown_, source_) == shown_.end()) source_ = nullptr;
    if (shown_.size() == 1) source_ = shown_.front();
    sources.emptyText = Lang::HeroInfo::NoGear;
    sources.Renew(static_cast<int>(shown_.size()), [this](PropsItem& cell, int i) {
      const Weak<Item>& piece = shown_[i];
      if (!piece) return;
      cell.SetData({.item = piece, .showCheckSign = piece == source_});
      cell.onClickItem = [this](Item& touched) {
        source_ = &touched;
        RenewSoon();
      };
    });
    ShowSource();
  }

 private:
  ItemCount Price() const {
    return TierPrice(target_->tplConfig->quality, static_cast<int>(target_->tier), static_cast<int>(source_->tier));
  }

  void ShowSource() {
    const bool isChosen = static_cast<bool>(source_);
    source.Show(isChosen);
    price.Show(isChosen);
    gain.Set(isChosen ? Format("+{0}", source_->tier - target_->tier) : "0");
    if (!isChosen) return;
    source.ShowItems({*source_});
    price.ShowPrice(std::vector<ItemCount>{Price()});
  }

  void Inherit() {
    if (!target_ || !source_) return ScreenManager::Instance().ShowTip(Lang::Smithy::InheritNoSourceTip.Get());
    const ItemCount cost = Price();
    if (!User().items.Has(cost)) {
      const auto lacking = ConfigUtility::GetItemData(cost.item);
      return ScreenManager::Instance().ShowTip(
          Format(Lang::Smithy::InheritItemShortTip.Get(), Utility::GetLangValueByLine(lacking->nameTextPath)));
    }
    EquipInheritRequest request;
    request.set_equipid(target_->dataId);
    request.set_srcequipid(source_->dataId);
    Send<EquipInherit>(std::move(request), &InheritSelectView::OnInherited);
  }
  void OnInherited() {
    HideView();
    if (target_) ShowRewardList(RewardItems{{*target_}}, Lang::Smithy::InheritDone.Get());
    Tell(SmithyViewMsg::EquipInherit());
  }

  Weak<Item> target_, source_;
  std::vector<Weak<Item>> shown_;
};
REGISTER_VIEW(InheritSelectView);

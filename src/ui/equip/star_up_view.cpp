#include <algorithm>

#include "base/messages/heroviewmsg.h"
#include "base/messages/smithyviewmsg.h"
#include "config/enums/equiphandletype.h"
#include "config/rules/smithy.h"
#include "config/tables/equipstarup.h"
#include "config/text_reference.h"
#include "config/texts/smithy.h"
#include "core/audio_mgr.h"
#include "core/common/screens/materialbagpopview.h"
#include "core/common/screens/starupselectview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/item.h"
#include "net/messages/item.pb.h"
#include "player/rules/equipment.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/equip/equip_lines.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/help_view.h"
#include "ui/parts/item_cells.h"
#include "ui/rewards/reward_light.h"

// What a star takes beside coins: copies of the piece, or its material.
struct StarFood {
  std::vector<std::uint64_t> copies;
  ItemCount material;
  bool IsAny() const { return !copies.empty() || material.item != 0; }
};

// The copies that a piece can take in, and the material that does as well. Arguments: the Items, the material last, and
// how many copies it takes.
class MaterialBagPopView final : public View {
 public:
  Text title{*this, "title"};
  GridList<PropsItem> items{*this, "items"};
  Button sure{*this, "sure", Lang::Smithy::MaterialConfirm, &MaterialBagPopView::Confirm};
  Button back{*this, "back", &MaterialBagPopView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::MaterialBagPopView opened = args;
    items_ = *opened.offered;
    needed_ = opened.needed;
    chosen_.clear();
  }
  void Renew() override {
    items.Renew(static_cast<int>(items_.size()), [this](PropsItem& cell, int i) {
      cell.SetData({.item = &items_[i], .showCheckSign = IsChosen(i)});
      cell.onClickItem = [this, i](Item&) { Touch(i); };
    });
    const bool isMaterial = !chosen_.empty() && IsMaterial(chosen_.front());
    title.Set(Format(Lang::Smithy::MaterialChosen.Get(), chosen_.size(), needed_));
    sure.Show(isMaterial || (!chosen_.empty() && static_cast<int>(chosen_.size()) == needed_));
  }

 private:
  bool IsMaterial(int i) const { return items_[i].itemType() != ItemType::Equip; }
  bool IsChosen(int i) const { return std::ranges::find(chosen_, i) != chosen_.end(); }

  void Touch(int i) {
    if (IsMaterial(i)) {
      chosen_ = {i};
    } else if (IsChosen(i)) {
      std::erase(chosen_, i);
    } else {
      std::erase_if(chosen_, [this](int other) { return IsMaterial(other); });
      chosen_.push_back(i);
    }
    RenewSoon();
  }
  void Confirm() {
    StarFood food;
    for (const int i : chosen_) {
      const Item& item = items_[i];
      if (IsMaterial(i)) {
        food.material = {item.tplId(), static_cast<std::int64_t>(item.num())};
      } else {
        food.copies.push_back(item.dataId);
      }
    }
    HideView();
    Tell(SmithyViewMsg::StarUpCostItem{.food = &food});
  }

  std::vector<Item> items_;  // copies: the bag may change meanwhile
  std::vector<int> chosen_;
  int needed_ = 0;
};
REGISTER_VIEW(MaterialBagPopView);

// Raises a piece by a star.
class StarUpSelectView final : public View {
 public:
  Text title{*this, "title", Lang::Smithy::StarUpButton};
  HelpButton help{*this, "help", Lang::Smithy::StarUpHelp, Lang::Smithy::StarUpHelpTitle};
  ItemCell piece{*this, "piece"};
  Text name{*this, "name"};
  EquipLines stars{*this, "stars"};
  Text priceTitle{*this, "priceTitle", Lang::Smithy::RefineCost};
  ItemCells price{*this, "price", {140, 140}};
  Text foodTitle{*this, "foodTitle"};
  ItemCells food{*this, "food", {140, 140}};
  Button add{*this, "add", Lang::Smithy::ChooseGear, &StarUpSelectView::ChooseFood};
  Button starUp{*this, "starUp", Lang::Smithy::StarUpButton, &StarUpSelectView::StarUp};
  Button back{*this, "back", &StarUpSelectView::HideView};
  On chosen{*this, &StarUpSelectView::OnFood};

  void OnCreate() override {
    View::OnCreate();
    food.emptyText = Lang::Smithy::NoSacrificeTip;
  }
  void BeginShow(const Args& args) override {
    const Screens::StarUpSelectView opened = args;
    if (opened.piece) piece_ = opened.piece;
    food_ = {};
  }
  void Renew() override;

 private:
  Ref<const EquipstarupData> Step() const {
    return GetConfigDic<EquipstarupData>().Find(static_cast<int>(piece_->star));
  }

  void ShowFood();
  void ChooseFood();
  void OnFood(const SmithyViewMsg::StarUpCostItem& message);
  void StarUp();
  void OnStarUp();

  Weak<Item> piece_;
  StarFood food_;
};
REGISTER_VIEW(StarUpSelectView);

void StarUpSelectView::Renew() {
  if (!piece_) return HideViewSoon();
  piece.Set(*piece_);
  name.Set(Utility::GetLangValueByLine(piece_->tplConfig->nameTextPath));
  name->color = UiConfig::QualityColor(piece_->tplConfig->quality);
  stars.Renew(TellAllStars(*piece_));
  const auto step = Step();
  price.ShowPrice(step ? step->upItemCost : std::string_view());
  foodTitle.Set(Format(Lang::Smithy::StarUpCopies.Get(), step ? step->costEquipNum : 0));
  ShowFood();
}

void StarUpSelectView::ShowFood() {
  ItemManager& bag = User().items;
  std::erase_if(food_.copies, [&](std::uint64_t id) { return !bag.GetItemByDataId(id); });
  starUp.Show(food_.IsAny());
  Kit::SetLook(*add, food_.IsAny() ? Kit::Look::Normal : Kit::Look::Accent);
  std::vector<Item> items;
  for (const std::uint64_t id : food_.copies) items.push_back(*bag.GetItemByDataId(id));
  if (food_.material.item) return food.ShowPrice(std::vector<ItemCount>{food_.material});
  food.ShowItems(std::move(items));
}

void StarUpSelectView::ChooseFood() {
  const auto step = piece_ ? Step() : nullptr;
  if (!step) return;
  std::vector<Item> offered;
  for (const Item* copy : CopiesFor(*piece_)) offered.push_back(*copy);
  const ItemCount material = StarMaterial(*piece_->tplConfig, static_cast<int>(piece_->star));
  if (material.item) offered.emplace_back(material.item, static_cast<std::uint64_t>(material.count));
  OpenScreen(Screens::MaterialBagPopView{.offered = &offered, .needed = step->costEquipNum});
}

void StarUpSelectView::OnFood(const SmithyViewMsg::StarUpCostItem& message) {
  food_ = *message.food;
  RenewSoon();
}

void StarUpSelectView::StarUp() {
  const auto step = piece_ ? Step() : nullptr;
  if (!step) return;
  if (!food_.IsAny()) return ScreenManager::Instance().ShowTip(Lang::Smithy::NoSacrificeTip.Get());
  if (!CanPay(step->upItemCost)) return ScreenManager::Instance().ShowTip(Lang::Smithy::MaterialsShortTip.Get());
  if (food_.copies.empty()) {
    EquipStarUpByItemRequest request;
    request.set_equipid(piece_->dataId);
    return Send<EquipStarUpByItem>(std::move(request), &StarUpSelectView::OnStarUp);
  }
  EquipStarUpRequest request;
  request.set_equipid(piece_->dataId);
  request.mutable_idlist()->Assign(food_.copies.begin(), food_.copies.end());
  Send<EquipStarUp>(std::move(request), &StarUpSelectView::OnStarUp);
}

void StarUpSelectView::OnStarUp() {
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Upgrade");
  food_ = {};
  User().ShowAttackScoreUpdate();
  !piece_ || HasAllStars(*piece_) ? HideView() : PopIn(piece.GetObject());
  Tell(SmithyViewMsg::EquipStarUpLevel());
  Tell(HeroViewMsg::HeroEquipHandle{.change = EquipHandleType::StarUp});
}

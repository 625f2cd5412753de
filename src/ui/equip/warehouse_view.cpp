#include <algorithm>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/rules/smithy.h"
#include "config/texts/heroinfo.h"
#include "config/texts/smithy.h"
#include "core/common/screens/chooseboxview.h"
#include "core/common/screens/propstipview.h"
#include "core/common/screens/usetipsview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/item.h"
#include "net/messages/item.pb.h"
#include "player/rules/equipment.h"
#include "player/rules/sort_orders.h"
#include "player/user_info_manager.h"
#include "ui/parts/count_chooser.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/page.h"
#include "ui/rewards/rewards.h"

namespace {
void OpenFromBag(Item& item) {
  constexpr int kChoice = 2;
  switch (item.itemType()) {
    case ItemType::Equip:
    case ItemType::Rune:
    case ItemType::SkillBook:
    case ItemType::Beacon:
      return ShowItemTip(item);
    case ItemType::Expendable:
      return OpenScreen(
          item.tplConfig->subType == kChoice ? Screens::ChooseBoxView::kType : Screens::PropsTipView::kType, &item,
          true);
    case ItemType::HeadFrame:
    case ItemType::HeroDress:
      return;  // they have pages of their own
    default:
      return OpenScreen(Screens::PropsTipView{.item = &item, .isBag = true});
  }
}
}  // namespace

// All that the player has, but for the equipment that heroes wear.
class WarehouseView final : public View {
 public:
  Button back{*this, "back", &WarehouseView::HideView};
  Text heading{*this, "heading", Lang::Smithy::WarehouseTitle};
  SideTabs tabs{*this, "tabs", &WarehouseView::OnTab};
  GridList<PropsItem> items{*this, "items"};
  Text more{*this, "items/more"};  // where the next ones come from

  WarehouseView() {
    backdrop = Backdrop::Room;
    moneyTopInfo_ = {{MoneyType::Coin, MoneyType::Diamond}, {false, true}};
  }
  void BeginShow(const Args&) override {
    tabs->InitTabGroup({Lang::Smithy::TabGear, Lang::Smithy::TabMaterials, Lang::Smithy::TabItems}, 0);
    int tab = 0;
    for (const char* icon : {"Ui|shield", "Ui|gem", "Ui|bag"}) {
      tabs->GetTab(tab++)->SetIcon(GetApp().assets.LoadSprite(icon));
    }
  }
  void Renew() override;

 private:
  void OnTab() {
    items->ShowStart();
    RenewSoon();
  }

  std::vector<Weak<Item>> shown_;
};
REGISTER_VIEW(WarehouseView);

void WarehouseView::Renew() {
  static constexpr LangText kNothing[] = {Lang::Smithy::NoGear, Lang::Smithy::NoMaterials, Lang::Smithy::NoItems};
  static constexpr LangText kMore[] = {Lang::Smithy::MoreGear, Lang::Smithy::MoreMaterials, Lang::Smithy::MoreItems};
  constexpr std::size_t kFew = 20;  // they leave room below them
  const int tab = tabs->Selected();
  ItemManager& bag = User().items;
  const CellList<IntList> kinds(Arg(ItemArg::kStorageItemShow));
  std::vector<Item*> all;
  for (const auto& item : bag.items()) all.push_back(item.get());
  if (bag.individualPowerItem()) all.push_back(bag.individualPowerItem());
  std::erase_if(all, [](const Item* item) { return IsWorn(*item); });
  for (int i = 0; Tab* each = tabs->GetTab(i); ++i) {
    each->ShowRedPoint(std::ranges::any_of(
        all, [&](const Item* item) { return kinds[i].Contains(item->tplConfig->type) && CanPutTogether(*item); }));
  }
  std::erase_if(all, [&](const Item* item) { return !kinds[tab].Contains(item->tplConfig->type); });
  std::ranges::stable_sort(all, kWarehouseOrder);
  shown_.assign(all.begin(), all.end());
  items.emptyText = kNothing[tab];
  more.Set(shown_.size() <= kFew ? kMore[tab].Get() : "");
  // It begins where the frames of the cells do, or stands below the word that there are none.
  constexpr float kBeforeFrame = 8;
  Area& place = more.GetObject().area;
  more->style.across = shown_.empty() ? TextStyle::Across::Center : TextStyle::Across::Left;
  place.position.x = shown_.empty() ? 0 : items.LeftEdge() + kBeforeFrame + place.size.x / 2;
  items.Renew(static_cast<int>(shown_.size()), [this](PropsItem& cell, int i) {
    const Weak<Item>& item = shown_[i];
    if (!item) return;
    cell.SetData({.item = item, .showLevelLimit = true, .showRedSign = CanPutTogether(*item)});
    cell.onClickItem = OpenFromBag;
  });
}

// Puts pieces together. The number that was chosen last stays.
class PropsUseView final : public View {
 public:
  Text title{*this, "title", Lang::HeroInfo::Compose};
  ItemCells pieces{*this, "pieces", {150, 150}};
  Picture becomes{*this, "becomes", "Ui|right"};
  ItemCells whole{*this, "whole", {150, 150}};
  Text owned{*this, "owned"};
  Text countTitle{*this, "countTitle", Lang::HeroInfo::MergeCount};
  CountChooser count{*this, "count", &PropsUseView::OnCount};
  Button combine{*this, "combine", Lang::HeroInfo::MergeButton, &PropsUseView::Combine};
  Button back{*this, "back", &PropsUseView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::UseTipsView opened = args;
    if (opened.item) item_ = opened.item;
  }
  void Renew() override {
    if (!item_) return HideViewSoon();
    const ItemData& row = *item_->tplConfig;
    needed_ = std::max<std::int64_t>(PiecesNeeded(row), 1);
    pieces.ShowItems({Item(row.id, 0)});
    becomes.Show(WholeOf(row) != 0);
    whole.Show(WholeOf(row) != 0);
    count->Choose(count->Value(), static_cast<std::int64_t>(item_->num()) / needed_);
  }

 private:
  bool HasEnough() const { return item_ && static_cast<std::int64_t>(item_->num()) >= count->Value() * needed_; }
  void OnCount(std::int64_t number) {
    if (!item_) return;
    owned.Set(Format((HasEnough() ? Lang::HeroInfo::MergeHeldEnough : Lang::HeroInfo::MergeHeldShort).Get(),
                     item_->num(), number * needed_));
    whole.ShowItems({Item(WholeOf(*item_->tplConfig), static_cast<std::uint64_t>(number))});
  }
  void Combine() {
    if (!HasEnough()) return ScreenManager::Instance().ShowTip(Lang::HeroInfo::MergeShortTip.Get());
    ItemMergeRequest request;
    request.set_tplid(static_cast<std::uint32_t>(item_->tplId()));
    request.set_count(static_cast<std::uint32_t>(count->Value()));
    Send<ItemMerge>(std::move(request), &PropsUseView::OnCombined);
  }
  void OnCombined(const ItemMergeResponse& reply) {
    HideView();
    RevealRewards(reply.reward());
  }

  Weak<Item> item_;
  std::int64_t needed_ = 1;
};
REGISTER_VIEW(PropsUseView);

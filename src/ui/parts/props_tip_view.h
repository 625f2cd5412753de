#pragma once
#include <functional>
#include <string_view>
#include <vector>

#include "config/texts/heroinfo.h"
#include "config/texts/smithy.h"
#include "ui/parts/props_item.h"

struct ProductionData;

// One way to get an item: a screen, a building of the hall, or a text that explains it.
class NavigationItem final : public UiPart {
 public:
  Picture icon{*this, "Icon"};
  Text title{*this, "Title"};
  Button go{*this, "GoBtn", Lang::HeroInfo::HowToGet, &NavigationItem::Go};
  Button look{*this, "LookBtn", "?", &NavigationItem::Look};

  void InitItem(int productionId);

 private:
  void Go();
  void Look();

  Ref<const ProductionData> row_;
};

// What a material, a currency or anything else without a tip of its own is, how many the player has, and where to get
// more. It is a page of other screens, too.
class PropsTipsPanel final : public UiPart {
 public:
  ItemCell cell{*this, "item"};
  Text name{*this, "name"};
  Text brief{*this, "brief"};
  Text owned{*this, "owned"};
  Text info{*this, "info"};
  RowList<NavigationItem> ways{*this, "ways"};
  Button use{*this, "use", Lang::Smithy::UseItem, [](PropsTipsPanel& panel) { panel.onUse(); }};

  std::function<void()> onUse;  // for what can be used

  void InitPanel(Item& item, bool isBag);  // from the bag it can be used
  void Renew() override;                   // how many there are

 private:
  int id_ = 0;  // of its row: what isn't of the bag is gone after the call
};

// The tip of its own. Arguments: the Item, and whether it is shown from the bag.
class PropsTipView final : public View {
 public:
  Button close{*this, "close", &PropsTipView::HideView};
  PanelOf<PropsTipsPanel> details{*this, "details"};
  Button servant{*this, "servantShow", Lang::HeroInfo::ShowServant, &PropsTipView::ShowServant};
  Button compose{*this, "compose", Lang::HeroInfo::Compose, &PropsTipView::Compose};

  void BeginShow(const Args& args) override;
  void Renew() override {
    if (isBag_ && !item_) HideViewSoon();
  }

 private:
  void ShowServant();
  void Compose();

  Weak<Item> item_;
  int servantId_ = 0;  // whom the item shows
  bool isBag_ = false;
};

#pragma once
#include <functional>
#include <string>

#include "player/item.h"
#include "ui/framework/lists.h"
#include "ui/framework/view.h"

// How a cell shows its item.
struct PropsItemData {
  Weak<Item> item;
  bool showName = false;
  bool showCheckSign = false;
  bool showWearing = false;
  bool showLevelLimit = false;  // that a piece of equipment asks for more than the hero's slot has
  bool showOwnCostNum = false;  // the count as "owned / needed": the item is a price
  bool showItemNum = true;
  bool showBigWeaponBg = false;
  bool showRedSign = false;
  bool canShowNewSign = false;
};

// The cell that shows an item wherever one is shown: in the bag, as a reward, a price, something to buy. Its frame
// tells the quality, its marks what matters for that kind of item. It is drawn for one size and grows and shrinks as a
// whole: pictures, numbers and their distances.
class PropsItem final : public UiPart {
 public:
  Picture background{*this, "Bg"};
  Picture icon{*this, "Icon"};
  Picture star{*this, "Star"};
  Picture property{*this, "Property"};  // the element of a weapon, a skill book or a beacon
  Picture weaponSign{*this, "WeaponSign"};
  Picture lockSign{*this, "LockSign", "Ui|lock"};
  Picture pieceSign{*this, "PieceSign", "Ui|gear"};  // several make one whole thing
  Picture checkSign{*this, "CheckSign", "Ui|tick"};
  Picture newSign{*this, "NewSign", "Ui|new"};
  Picture redSign{*this, "RedSign", "Ui|dot"};
  Text level{*this, "Level"};
  Text count{*this, "ItemNum"};
  Text name{*this, "ItemName"};
  Text quality{*this, "Quality"};
  Picture wearing{*this, "Wearing", "Ui|worn"};
  Text levelLimit{*this, "LevelLimit"};
  Node skillBookSigns{*this, "SkillBookSigns"};  // one for each extra effect of a skill book

  void SetData(const PropsItemData& data);

  std::function<void(Item&)> onClickItem;  // ShowItemTip, unless the owner wants something else

  void Renew() override;
  void OnCreate() override;
  void OnLateFrame() override { FitContent(); }

 private:
  void FitContent();
  void ShowCount(const Item& item);
  void ShowSkillBook(const Item& item);

  PropsItemData data_;
};

bool IsStack(ItemType type);  // has a count; all others have something of their own

// Builds a cell where the data has no template for it.
PropsItem& AddPropsItem(Object& parent, std::string_view name = "PropsItem");

// Opens the screen that suits the item's kind.
void ShowItemTip(Item& item);

// A cell as a widget of a screen.
class ItemCell : public ComponentWidget<PropsItem> {
 public:
  ItemCell(Widgets& owner, std::string_view name) : ComponentWidget(owner, name, Kind::Picture) {}
  Object& Build(Object& parent, std::string_view name) override { return AddPropsItem(parent, name).GetObject(); }
  void Set(Item& item) { (*this)->SetData({.item = &item}); }
};
template <>
inline PropsItem& AddCell<PropsItem>(Object& row, Vec2f) {
  return AddPropsItem(row);
}

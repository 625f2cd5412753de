#pragma once
#include <functional>
#include <string_view>
#include <vector>

#include "config/cells.h"
#include "ui/parts/props_item.h"

// Items in a screen: what is won, what something yields, what it costs. It owns them, so a screen hands over what it
// has at hand, a list or the text of a table cell. A touch on a cell tells more.
//
//   ItemCells rewards{*this, "rewards"};
//   ItemCells price{*this, "price", {110, 110}};
//
//   rewards.ShowItems(stage.reward);          // "200000002,500|306010101,1"
//   price.ShowPrice(next.levelUpCost);        // owned / needed, red where the player lacks some
//   price.ShowPrice(SlotPrice(row, slot));    // also what was added up
class ItemCells : public GridList<PropsItem> {
 public:
  ItemCells(Widgets& owner, std::string_view name, Vec2f cell = {132, 132}, float gap = 14)
      : GridList(owner, name, cell, gap) {
    centred = true;
  }

  bool showNames = false;  // below the cells; the list leaves room for them
  std::function<void(Item&)> onClickItem = ShowItemTip;

  void ShowItems(std::vector<Item> items);
  void ShowItems(std::string_view cell);
  void ShowItems(const std::vector<ItemCount>& items);
  void ShowPrice(std::vector<Item> items);
  void ShowPrice(std::string_view cell);
  void ShowPrice(const std::vector<ItemCount>& items);

  void PopInAll(float delay = 0);  // one after another, as rewards come

  const std::vector<Item>& Items() const { return items_; }

 private:
  void ShowAll(std::vector<Item> items, bool isPrice);

  std::vector<Item> items_;
};

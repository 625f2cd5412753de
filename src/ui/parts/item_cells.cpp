#include "ui/parts/item_cells.h"

#include <algorithm>
#include <utility>

#include "player/rules/rewards.h"
#include "ui/rewards/reward_light.h"

namespace {
std::vector<Item> ItemsOf(const std::vector<ItemCount>& counts) {
  std::vector<Item> items;
  for (const auto& [item, count] : counts) items.emplace_back(item, static_cast<std::uint64_t>(count));
  return items;
}
}  // namespace

void ItemCells::ShowItems(std::vector<Item> items) { ShowAll(std::move(items), false); }
void ItemCells::ShowItems(std::string_view cell) { ShowAll(GetRewardItems(cell), false); }
void ItemCells::ShowPrice(std::vector<Item> items) { ShowAll(std::move(items), true); }
void ItemCells::ShowPrice(std::string_view cell) { ShowAll(GetRewardItems(cell), true); }

void ItemCells::ShowItems(const std::vector<ItemCount>& items) { ShowAll(ItemsOf(items), false); }
void ItemCells::ShowPrice(const std::vector<ItemCount>& items) { ShowAll(ItemsOf(items), true); }

// The same ones stay where they are, under the finger that rests on them, too.
void ItemCells::ShowAll(std::vector<Item> items, bool isPrice) {
  const bool areSame = std::ranges::equal(items, items_, {}, &Item::tplId, &Item::tplId);
  areSame ? void(std::ranges::move(items, items_.begin())) : void(items_ = std::move(items));
  const int count = static_cast<int>(items_.size());
  const auto fill = [this, isPrice](PropsItem& cell, int i) {
    cell.SetData({.item = &items_[i], .showName = showNames, .showOwnCostNum = isPrice});
    cell.onClickItem = onClickItem;
  };
  areSame ? Renew(count, fill) : Show(count, fill);
}

void ItemCells::PopInAll(float delay) {
  constexpr float kStep = 0.07f;
  for (Object* row : (*this)->VisibleRows()) {
    for (Object* cell : row->Children()) {
      if (!cell->ActiveSelf()) continue;
      PopIn(*cell, delay);
      delay += kStep;
    }
  }
}

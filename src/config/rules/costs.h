#pragma once
#include <algorithm>
#include <cstdint>
#include <iterator>
#include <string_view>
#include <vector>

#include "config/cells.h"

// What the next level or grade of an equipment position costs. All of them cost the same coins, and some parts of their
// own. Row: EquipposlvData or EquipposgradeData.

template <class Row>
std::string_view PartsFor(const Row& row, std::uint32_t position) {
  const std::string_view cells[] = {{},        row.weapon1, row.weapon2, {},           row.helmet,
                                    row.armor, row.glove,   row.shoe,    row.necklace, row.ring};
  return position < std::size(cells) ? cells[position] : std::string_view();
}

// Prices and yields together: what stands in several of them is added up.
inline void AddItem(std::vector<ItemCount>& sum, const ItemCount& more) {
  const auto same = std::ranges::find(sum, more.item, &ItemCount::item);
  if (same == sum.end()) {
    sum.push_back(more);
  } else {
    same->count += more.count;
  }
}
template <class Items>
void AddItems(std::vector<ItemCount>& sum, const Items& more) {
  for (const ItemCount& each : more) AddItem(sum, each);
}

template <class Row>
std::vector<ItemCount> SlotPrice(const Row& row, std::uint32_t position) {
  std::vector<ItemCount> price;
  AddItems(price, ItemList(row.cost));
  AddItems(price, ItemList(PartsFor(row, position)));
  return price;
}

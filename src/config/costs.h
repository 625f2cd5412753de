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

// Both together; what stands in both is added up.
template <class Row>
std::vector<ItemCount> SlotPrice(const Row& row, std::uint32_t position) {
  std::vector<ItemCount> price;
  for (const ItemCount& coins : ItemList(row.cost)) price.push_back(coins);
  for (const ItemCount& part : ItemList(PartsFor(row, position))) {
    const auto same = std::ranges::find(price, part.item, &ItemCount::item);
    if (same == price.end()) {
      price.push_back(part);
    } else {
      same->count += part.count;
    }
  }
  return price;
}

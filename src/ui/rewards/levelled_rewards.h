#pragma once
#include <string_view>
#include <vector>

#include "config/cells.h"
#include "config/tables/item.h"
#include "player/item.h"

// The items of a reward cell, in which gear comes at a level.
inline std::vector<Item> LevelledRewards(std::string_view cell, int gearLevel) {
  std::vector<Item> rewards;
  for (const auto& [id, count] : ItemList(cell)) {
    const bool isGear = ConfigUtility::GetItemData(id)->type == static_cast<int>(ItemType::Equip);
    rewards.emplace_back(id, static_cast<std::uint64_t>(count),
                         ItemPreview{.level = isGear ? static_cast<std::uint32_t>(gearLevel) : 0});
  }
  return rewards;
}

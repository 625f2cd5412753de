#pragma once
#include <cstdint>
#include <iterator>
#include <string_view>

// What the next level or grade of an equipment position costs, beside the coins that all of them cost.
template <class Row>
std::string_view PartsFor(const Row& row, std::uint32_t position) {
  const std::string_view cells[] = {{},        row.weapon1, row.weapon2, {},           row.helmet,
                                    row.armor, row.glove,   row.shoe,    row.necklace, row.ring};
  return position < std::size(cells) ? cells[position] : std::string_view();
}

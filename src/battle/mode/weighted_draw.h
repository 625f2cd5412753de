#pragma once
#include <algorithm>
#include <cstdint>

#include "base/random.h"
#include "battle/memory.h"

// Draws some of a table's rows, each once, by their `ratio`: one draw for each. Rows without one never come.
template <class Row>
List<const Row*> DrawWeighted(Random& random, List<const Row*> rows, int count) {
  std::int64_t sum = 0;
  for (const Row* row : rows) sum += row->ratio;
  List<const Row*> drawn;
  while (int(drawn.size()) < count && sum > 0) {
    const int roll = random.Range(0, 1000);
    std::int64_t reached = 0;
    const auto chosen = std::find_if(rows.begin(), rows.end(), [&](const Row* row) {
      reached += row->ratio;
      return roll < reached * 1000 / sum;
    });
    if (chosen == rows.end()) break;
    sum -= (*chosen)->ratio;
    drawn.push_back(*chosen);
    rows.erase(chosen);
  }
  return drawn;
}

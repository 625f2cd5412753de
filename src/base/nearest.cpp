#include "base/nearest.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace {
// How many letters have to be changed, added or left out to make one word of the other.
std::size_t Distance(std::string_view a, std::string_view b) {
  std::vector<std::size_t> row(b.size() + 1);
  std::iota(row.begin(), row.end(), std::size_t{0});
  for (std::size_t i = 0; i < a.size(); ++i) {
    std::size_t diagonal = std::exchange(row[0], i + 1);
    for (std::size_t j = 0; j < b.size(); ++j) {
      const std::size_t changed = diagonal + (a[i] != b[j]);
      diagonal = row[j + 1];
      row[j + 1] = std::min({changed, diagonal + 1, row[j] + 1});
    }
  }
  return row.back();
}
}  // namespace

std::string_view Nearest(std::string_view name, const std::vector<std::string_view>& known) {
  std::size_t least = 1 + name.size() / 4;
  std::string_view nearest;
  for (const std::string_view each : known) {
    const std::size_t distance = Distance(name, each);
    if (distance > least || (distance == least && !nearest.empty())) continue;
    least = distance;
    nearest = each;
  }
  return nearest;
}

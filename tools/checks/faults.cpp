#include "checks/faults.h"

#include <algorithm>
#include <numeric>

#include "base/text.h"
#include "checks/json_faults.h"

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

std::string Quoted(std::string_view text) { return '"' + std::string(text) + '"'; }
}  // namespace

void Faults::AddAt(const GameData::File& file, std::string_view words, std::string_view what) {
  const int line = LineOf(file.text, words);
  lines_.push_back(line == 0 ? Format("{0}: {1}", file.path, what) : Format("{0}:{1}: {2}", file.path, line, what));
}

void Faults::Add(const GameData::File& file, std::string_view what) {
  std::string_view rest = what, words;
  for (std::size_t end; (end = rest.rfind('"')) != rest.npos && words.empty();) {
    const std::size_t start = end == 0 ? rest.npos : rest.rfind('"', end - 1);
    if (start == rest.npos) break;
    const std::string_view quoted = rest.substr(start, end - start + 1);
    if (LineOf(file.text, quoted) > 0) words = quoted;
    rest = rest.substr(0, start);
  }
  AddAt(file, words, what);
}

std::string NoSuch(std::string_view what, std::string_view name, const std::vector<std::string_view>& known) {
  std::string text = Format("there is no {0} {1}", what, Quoted(name));
  std::size_t least = 1 + name.size() / 4;
  std::string_view nearest;
  for (const std::string_view each : known) {
    const std::size_t distance = Distance(name, each);
    if (distance > least || (distance == least && !nearest.empty())) continue;
    least = distance;
    nearest = each;
  }
  return nearest.empty() ? text : text + ", but " + Quoted(nearest);
}

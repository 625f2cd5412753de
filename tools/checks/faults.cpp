#include "checks/faults.h"

#include "base/nearest.h"
#include "base/text.h"
#include "checks/json_faults.h"

std::string Quoted(std::string_view text) { return '"' + std::string(text) + '"'; }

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
  const std::string text = Format("there is no {0} {1}", what, Quoted(name));
  const std::string_view nearest = Nearest(name, known);
  return nearest.empty() ? text : text + ", but " + Quoted(nearest);
}

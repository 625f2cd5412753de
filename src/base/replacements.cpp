#include "base/replacements.h"

#include <algorithm>
#include <deque>
#include <string>
#include <utility>

namespace {
struct Replaced {
  std::string name;
  Replacements::Operation operation;  // none once it was removed
};

// Entries stay, for one may remove itself while it runs.
std::deque<Replaced>& All() {
  static auto& all = *new std::deque<Replaced>;
  return all;
}

// The compiler spells "Class::Operation".
bool IsSame(std::string_view name, std::string_view operation) {
  const auto colon = operation.rfind("::");
  if (colon == operation.npos) return name == operation;
  return name.size() + 1 == operation.size() && name.starts_with(operation.substr(0, colon)) && name[colon] == '.' &&
         name.ends_with(operation.substr(colon + 2));
}
}  // namespace

void Replacements::Set(std::string_view name, Operation operation) {
  Remove(name);
  All().push_back({std::string(name), std::move(operation)});
  any = true;
}

void Replacements::Remove(std::string_view name) {
  for (Replaced& replaced : All()) {
    if (replaced.name == name) replaced.name.clear();
  }
  any = std::ranges::any_of(All(), [](const Replaced& replaced) { return !replaced.name.empty(); });
}

void Replacements::Clear() {
  for (Replaced& replaced : All()) replaced.name.clear();
  any = false;
}

const Replacements::Operation* Replacements::FindReplaced(std::string_view name) {
  const auto found = std::ranges::find_if(All(), [&](const Replaced& replaced) { return IsSame(replaced.name, name); });
  return found == All().end() ? nullptr : &found->operation;
}

const Replacements::Operation* Replacements::FindReplaced(std::string_view owner, std::string_view name) {
  const auto found = std::ranges::find_if(All(), [&](const Replaced& replaced) {
    const std::string_view known = replaced.name;
    return known.size() == owner.size() + 1 + name.size() && known.starts_with(owner) && known[owner.size()] == '.' &&
           known.ends_with(name);
  });
  return found == All().end() ? nullptr : &found->operation;
}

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

const Replacements::Operation* Replacements::FindReplaced(std::string_view owner, std::string_view name) {
  const auto found = std::ranges::find_if(All(), [&](const Replaced& replaced) {
    const std::string_view known = replaced.name;
    return known.size() == owner.size() + 1 + name.size() && known.starts_with(owner) && known[owner.size()] == '.' &&
           known.ends_with(name);
  });
  return found == All().end() ? nullptr : &found->operation;
}

bool Replacements::IsKnown(std::string_view owner, std::string_view operation) {
  for (const Known* known = Known::first; known; known = known->next) {
    if (known->owner == owner && known->operation == operation) return true;
  }
  return false;
}

std::vector<std::string> Replacements::Names() {
  std::vector<std::string> names;
  for (const Replaced& replaced : All()) {
    if (!replaced.name.empty()) names.push_back(replaced.name);
  }
  return names;
}

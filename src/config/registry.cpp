#include "config/registry.h"

#include <algorithm>
#include <stdexcept>

namespace {
char Lower(char c) { return 'A' <= c && c <= 'Z' ? static_cast<char>(c + 'a' - 'A') : c; }
}  // namespace

const ConfigInfo& ConfigUtility::GetConfigInfoByType(ConfigTypeEnum table) {
  const auto index = static_cast<std::size_t>(table);
  if (index >= ConfigTables().size()) throw std::out_of_range("there is no such config table");
  return ConfigTables()[index];
}

Ref<const ConfigInfo> ConfigUtility::FindConfigInfo(std::string_view name) {
  const auto found = std::ranges::find_if(
      ConfigTables(), [&](const ConfigInfo& info) { return std::ranges::equal(info.name, name, {}, Lower, Lower); });
  return found == ConfigTables().end() ? nullptr : &*found;
}

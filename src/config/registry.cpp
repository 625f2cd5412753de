#include "config/registry.h"

#include <algorithm>
#include <cstring>
#include <stdexcept>

#include "base/text.h"

namespace {
template <class Cell>
Cell Load(const void* row, const Column& column) {
  Cell cell;
  std::memcpy(&cell, static_cast<const char*>(row) + column.offset, sizeof cell);
  return cell;
}
}  // namespace

FieldValue ReadField(const void* row, const Column& column) {
  switch (column.type) {
    case ColumnType::Int:
      return std::int64_t{Load<std::int32_t>(row, column)};
    case ColumnType::Long:
      return Load<std::int64_t>(row, column);
    case ColumnType::Float:
      return Load<float>(row, column);
    case ColumnType::String:
      return Load<std::string_view>(row, column);
  }
  return {};
}

Ref<const Column> ConfigInfo::FindColumn(std::string_view column) const {
  const auto found = std::ranges::find(columns, column, &Column::name);
  return found == columns.end() ? nullptr : &*found;
}

const ConfigInfo& ConfigUtility::GetConfigInfoByType(ConfigTypeEnum table) {
  const auto index = static_cast<std::size_t>(table);
  if (index >= ConfigTables().size()) throw std::out_of_range("there is no such config table");
  return ConfigTables()[index];
}

Ref<const ConfigInfo> ConfigUtility::FindConfigInfo(std::string_view name) {
  const auto found =
      std::ranges::find_if(ConfigTables(), [&](const ConfigInfo& info) { return SameInAnyCase(info.name, name); });
  return found == ConfigTables().end() ? nullptr : &*found;
}

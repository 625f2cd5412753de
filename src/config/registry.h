#pragma once
#include <cstdint>
#include <span>
#include <string_view>
#include <variant>

#include "base/ref.h"
#include "config/table_ids.h"

// What the client knows of each config table before it reads its file: names, columns, and where a row keeps them.
// The entries are generated from src/config/tables.txt.

enum class ColumnType : std::uint8_t { Int, Long, Float, String };

struct Column {
  std::string_view name;  // as in the file, letter case included
  ColumnType type;
  std::uint16_t offset;     // in the row struct
  std::string_view syntax;  // of its cells, see src/config/tables.txt
};

// The value of a cell whose column is only known by its name.
using FieldValue = std::variant<std::int64_t, float, std::string_view>;
FieldValue ReadField(const void* row, const Column& column);

struct ConfigInfo {
  ConfigTypeEnum id;
  std::string_view name;      // "Equipstarup"
  std::string_view fileName;  // "equipStarUp"
  std::string_view logName;   // what log lines on its rows call it
  std::span<const Column> columns;
  std::uint16_t rowSize;
  bool isLanguage = false;

  Ref<const Column> FindColumn(std::string_view column) const;  // by its exact name
};

// All tables, by id.
std::span<const ConfigInfo> ConfigTables();

namespace ConfigUtility {
// Throws for a number that is no table's.
const ConfigInfo& GetConfigInfoByType(ConfigTypeEnum table);

// The table of that name in any letter case; data and scripts name tables so.
Ref<const ConfigInfo> FindConfigInfo(std::string_view name);
}  // namespace ConfigUtility

#pragma once
#include <cstdint>
#include <span>
#include <string_view>

#include "config/table_ids.h"

// What the check of the data knows about cells beyond the syntax of their column. All three lists are generated from
// the descriptions in src/config.

// A name that is short for a longer syntax.
struct NamedSyntax {
  std::string_view name;
  std::string_view syntax;
};
std::span<const NamedSyntax> NamedSyntaxes();

// The syntax of a cell whose column says "byType": it holds where the other columns have the values listed, as in
// "type,1,2|subType,5". The first that holds counts.
struct CellCase {
  ConfigTypeEnum table;
  std::string_view column;
  std::string_view syntax;
  std::string_view when;
};
std::span<const CellCase> CellCases();

struct EnumRange {
  std::string_view name;
  std::int32_t least;
  std::int32_t greatest;
};
std::span<const EnumRange> EnumRanges();

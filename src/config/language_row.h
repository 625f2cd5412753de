#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "config/table_ids.h"

class ConfigTable;

// A row of a language table: one text in several languages. Only languages that are really read take memory.
struct LanguageRow {
  std::int32_t id = 0;
  std::int32_t index = 0;  // of the row in its table
  std::string_view key;    // the row's name in text references
  ConfigTable* table = nullptr;

  // The text in the language of the moment.
  std::string_view glValue() const;
};

// A text named by table and row, as Lang::Login(70) gives it (config/languages.h), for those who show it again after a
// change of language.
struct LangText {
  ConfigTypeEnum table{};
  std::int32_t id = -1;

  std::string_view Get() const;  // empty where the row is missing
  operator std::string() const { return std::string(Get()); }
  bool operator==(const LangText&) const = default;
};

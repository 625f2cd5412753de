#pragma once
#include <cstdint>
#include <span>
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

// A text named by table and row, as Lang::Login::AccountCentreTitle is (config/texts/login.h), for those who show it
// again after a change of language.
struct LangText {
  ConfigTypeEnum table{};
  std::int32_t id = -1;

  std::string_view Get() const;  // empty where the row is missing
  // Of texts that stand one behind the other: Lang::Login::LoadingTip1[2] is the third.
  constexpr LangText operator[](int place) const { return {table, id + place}; }
  operator std::string() const { return std::string(Get()); }
  bool operator==(const LangText&) const = default;
};

// All texts that texts.txt names, for the check of the data.
struct NamedText {
  std::string_view name;  // Login::AccountCentreTitle
  LangText text;
};

std::span<const NamedText> NamedTexts();

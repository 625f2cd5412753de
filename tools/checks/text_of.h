#pragma once
#include <string>
#include <string_view>

#include "base/text.h"
#include "config/config_manager.h"
#include "config/registry.h"

inline constexpr LanguageTypeEnum kLanguages[] = {LanguageTypeEnum::CN, LanguageTypeEnum::TW, LanguageTypeEnum::KR,
                                                  LanguageTypeEnum::EN};

// What a reference such as "Itemnamelang|coin" says in the language that the tables have; empty where there is no such
// text.
inline std::string TextOf(ConfigManager& tables, std::string_view reference) {
  const auto info = ConfigUtility::FindConfigInfo(NextPart(reference, '|'));
  if (!info || !info->isLanguage) return {};
  const LanguageRow* row = tables.GetConfigDicByType(info->id).FindKey(reference);
  return row ? std::string(tables.Text(*row)) : std::string();
}

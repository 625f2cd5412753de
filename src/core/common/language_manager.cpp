#include "core/common/language_manager.h"

#include "base/message_bus.h"
#include "base/messages/globalmsg.h"
#include "base/text.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/config_manager.h"

namespace {
constexpr std::string_view kPreference = "language";

LanguageTypeEnum LanguageOf(std::string_view locale) {
  const auto begins = [&](std::string_view start) { return SameInAnyCase(locale.substr(0, start.size()), start); };
  for (const char* traditional : {"zh_TW", "zh-TW", "zh_HK", "zh-HK", "zh_MO", "zh-MO", "zh-Hant"}) {
    if (begins(traditional)) return LanguageTypeEnum::TW;
  }
  if (begins("zh")) return LanguageTypeEnum::CN;
  if (begins("en")) return LanguageTypeEnum::EN;
  if (begins("ko")) return LanguageTypeEnum::KR;
  return LanguageTypeEnum::UNKNOWN;
}
}  // namespace

void LanguageManager::Init(Preferences& preferences, std::string_view deviceLanguage) {
  preferences_ = &preferences;
  // Reckoned whatever was chosen: data without this table must be noticed by all.
  const LanguageTypeEnum offered = Choose(deviceLanguage);
  const int chosen = preferences.GetInt(kPreference, -1);
  const bool isLanguage = chosen >= Number(LanguageTypeEnum::CN) && chosen <= Number(LanguageTypeEnum::KR);
  current_ = isLanguage ? static_cast<LanguageTypeEnum>(chosen) : offered;
  ConfigManager::Instance().SetLanguage(current_);
}

LanguageTypeEnum LanguageManager::Choose(std::string_view deviceLanguage) {
  const LanguageTypeEnum language = LanguageOf(deviceLanguage);
  const bool isOffered = IntList(Arg(GameArg::kLanguages)).Contains(static_cast<int>(language));
  return isOffered ? language : static_cast<LanguageTypeEnum>(Int(Arg(GameArg::kFallbackLanguage)));
}

void LanguageManager::SetCurrentLanguage(LanguageTypeEnum language) {
  if (language == current_) return;
  current_ = language;
  ConfigManager::Instance().SetLanguage(language);
  if (preferences_) preferences_->SetInt(kPreference, static_cast<int>(language));
  Tell(GlobalMsg::ChangeLanguage());
}

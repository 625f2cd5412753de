#pragma once
#include <string_view>

#include "base/preferences.h"
#include "base/singleton.h"
#include "config/enums/languagetypeenum.h"

// The language in which the client speaks. It follows the device until the player chooses one in the settings, which
// is then remembered. Every change goes out as GlobalMsg::ChangeLanguage, on which whoever shows texts fetches them
// anew.
class LanguageManager : public Singleton<LanguageManager> {
 public:
  // The device's language as a locale names it: "zh_TW", "en-GB"... Also reads the config tables of what this build
  // offers.
  void Init(Preferences& preferences, std::string_view deviceLanguage);

  LanguageTypeEnum currentLanguage() const { return current_; }
  void SetCurrentLanguage(LanguageTypeEnum language);

 private:
  static LanguageTypeEnum Choose(std::string_view deviceLanguage);

  Preferences* preferences_ = nullptr;
  LanguageTypeEnum current_ = LanguageTypeEnum::CN;
};

#include "core/common/app_setting.h"

#include "base/text.h"

bool AppSetting::IsSwitchOpen(SwitchHandle handle) const {
  const auto place = static_cast<std::size_t>(handle);
  return place < switches_.size() && switches_[place];
}

void AppSetting::InitFromStr(std::string_view switches) {
  std::size_t place = 0;
  for (const std::string_view value : Split(switches, ':')) {
    if (place == switches_.size()) switches_.push_back(false);
    switches_[place++] = ToInt(value) != 0;
  }
}

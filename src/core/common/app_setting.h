#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

#include "base/singleton.h"
#include "config/enums/maskbit.h"
#include "config/enums/switchhandle.h"

// What the server list switches on and off while the client is in the players' hands.
class AppSetting : public Singleton<AppSetting> {
 public:
  bool IsSwitchOpen(SwitchHandle handle) const;
  bool IsMaskOpen(MaskBit bit) const { return mask >> (static_cast<int>(bit) & 31) & 1; }

  // "1:0:1" sets the first three switches and leaves the others as they are.
  void InitFromStr(std::string_view switches);

  std::uint32_t mask = 0;
  std::vector<std::int32_t> loginShowType;  // the ways to log in that the login screen offers

 private:
  std::vector<bool> switches_;
};

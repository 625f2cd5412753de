#pragma once
#include <cstdint>
#include <vector>

#include "battle/setup.h"
#include "config/enums/themeracesupplytype.h"

// In a theme race players fight as one of its roles, with gear, skills, servants and talents that the data sets for it.
// On the way they take things that replace parts of that. The tutorial's first battle dresses its hero alike.

// What a player takes. Where it goes stands in the parameters: a position, for servants also the slot there.
struct ThemeRaceBagItem {
  ThemeRaceSupplyType type{};
  std::vector<std::int32_t> paramList;
  std::vector<std::int32_t> tplId;  // presets, or buffs
};

namespace ThemeRaceBuild {

// Of their own hero players keep the dresses. Presets without a row are left out, with a line in the log; a role
// without one throws.
BattlePlayerData Make(int themeRaceRole, const AvatarData& own);
void Take(BattlePlayerData& player, const ThemeRaceBagItem& item);

}  // namespace ThemeRaceBuild

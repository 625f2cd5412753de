#pragma once
#include <string_view>

#include "battle/memory.h"

class Battle;

// What a stage adds to its battle, as the cells of its row say it; each type of battle has a table of its own. Runs and
// races go from row to row, so it is asked for at each spawn.
struct StageStrength {
  std::string_view monsterAbility = {};  // quality and level of each kind of monster
  std::string_view monsterFix = {};      // more attributes for all of them
  std::string_view coopFix = {};         // the same in a team, a group for each size
  std::string_view growth = {};          // how the player's growth changes damage
  List<int> mapBuffs = {};
};

// Without a row, which is logged, monsters are as weak as can be.
StageStrength StrengthOf(const Battle& battle);

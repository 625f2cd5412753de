#pragma once
#include <string_view>

#include "battle/setup.h"

// What `--battle` names: "1001" is a map, "8:1" the row 1 in the table of battle type 8. Throws where there is no
// such stage.
BattleData TestStage(std::string_view name);

// Who fights there: a hero of the sample data with two weapons, and skills and a servant for each.
BattlePlayerData TestHero();

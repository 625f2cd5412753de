#pragma once
#include <string_view>
#include <vector>

#include "battle/setup.h"

// What `--battle` names: "1001" is a map, "8:1" the row 1 in the table of battle type 8. Throws where there is no
// such stage.
BattleData TestStage(std::string_view name);

// Who fights there: a hero of the sample data with two weapons, and skills and a servant for each. He begins with the
// weapon of that row in the table "item", if one is given; throws where it is none.
BattlePlayerData TestHero(int weapon = 0);

// Puts it into the hand, in place of the one for the same slot. False where the item is no weapon.
bool TakeWeapon(std::vector<EquipInfoData>& worn, int itemId);

#pragma once
#include <string>
#include <vector>

#include "checks/game_data.h"

// What battles are made of. All of it is read by the battle's own readers, which say what is wrong with each asset.

// The simulation reads no templates and clips, and opens no bundles: it gets the rest of the JSON as one text
// (BattleAssets). What it couldn't read is left out, and told.
std::string GatherBattleAssets(const GameData& data, std::vector<std::string>& faults);

// State graphs; documents of weapons, skills and what they are made of: fields, kinds, attributes and columns that
// don't exist, numbers that can't be; rooms in which somebody couldn't walk where the room's row leads him. Gives a
// line for each fault.
std::vector<std::string> CheckBattle(const GameData& data);

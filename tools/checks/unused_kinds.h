#pragma once
#include <string>
#include <vector>

#include "checks/game_data.h"

// The kinds of effects, buffs, bullets, muzzles, movers, monsters and goals that no sample shows to a player, a line
// for each family: "effectType: effectDelay effectRandom".
std::vector<std::string> UnusedKinds(const GameData& data);

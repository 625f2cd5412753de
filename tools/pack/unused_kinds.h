#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "config/config_manager.h"

// The kinds of effects, buffs, bullets, muzzles, movers, monsters and goals that no sample shows to a player, a line
// for each family: "effectType: effectDelay effectRandom". `battleAssets` is the text that battles read.
std::vector<std::string> UnusedKinds(std::string_view battleAssets, const ConfigManager::Source& tables);

#pragma once
#include <string>

struct BattleData;

// What the player chose to fight in. Several stages may be built from one map.
std::string StageName(const BattleData& battle);

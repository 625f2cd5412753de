#pragma once
#include <string>
#include <vector>

#include "checks/game_data.h"

// Items that no row of any table gives, items that no row takes and that have no use of their own, and items whose tip
// doesn't say how to get them: a line for each that isn't meant so. Those that are stand in item_check.cpp, each with
// its reason.
std::vector<std::string> CheckItems(const GameData& data);

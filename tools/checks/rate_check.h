#pragma once
#include <string>
#include <vector>

#include "checks/game_data.h"

// A line for each pool of the lottery whose page shows other rates than those that hold.
std::vector<std::string> CheckRates(const GameData& data);

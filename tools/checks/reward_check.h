#pragma once
#include <string>
#include <vector>

#include "checks/game_data.h"

// A line for each row whose page shows another reward than the one that the server gives.
std::vector<std::string> CheckRewards(const GameData& data);

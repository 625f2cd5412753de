#pragma once
#include <string>
#include <vector>

#include "checks/game_data.h"

// A line for each sound that can't be played.
std::vector<std::string> CheckSounds(const GameData& data);

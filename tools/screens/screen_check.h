#pragma once
#include <string>
#include <vector>

#include "checks/game_data.h"

// Makes every screen without a window, and names what the data says of screens and isn't so, a line for each mistake:
// parts that a layout places and the screen doesn't have, components and fields of templates and layouts that don't
// exist, steps of guides that lead nowhere or point at nothing. `game` is the folder of packed game data.
std::vector<std::string> CheckScreens(const GameData& data, const std::string& game);

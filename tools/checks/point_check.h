#pragma once
#include <string>
#include <vector>

#include "checks/game_data.h"

// Points of bodies at which nothing would ever be held, worn or shown, since their names are misspelt: in the body, in
// the documents that name them, and in the clips that move them. Gives a line for each.
std::vector<std::string> CheckPoints(const GameData& data);

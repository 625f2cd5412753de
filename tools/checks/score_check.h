#pragma once
#include <string>
#include <vector>

#include "checks/game_data.h"

// The hero's page adds up what the rows of his skills say in `scoreAttr`: a line for each that raises a value as long
// as he has it, and says nothing there.
std::vector<std::string> CheckScores(const GameData& data);

#pragma once
#include <string>
#include <vector>

#include "checks/game_data.h"

// What the documents name by its path or as "Sheet|sprite": a line for each asset, picture and text that isn't there,
// and for each body whose clips show somebody else.
std::vector<std::string> CheckReferences(const GameData& data);

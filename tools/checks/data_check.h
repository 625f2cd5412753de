#pragma once
#include <string>
#include <vector>

#include "checks/game_data.h"

// All that is known to be wrong with the game data, a line for each mistake: the file and its line, or the table, row
// and column, and what should stand there. Serves the packer, which says it while the data is packed, and the tests.
// Every kind of fault has a check of its own in this folder; tests/checks makes each mistake once.
std::vector<std::string> CheckData(const GameData& data);

#pragma once
#include <string>
#include <vector>

#include "checks/game_data.h"

// Reads every config table as the client does and names what is wrong with it, a line for each problem, with table, row
// and column: files that are no table, columns that don't exist, repeated ids, malformed cells, references to rows,
// pictures, sounds and other assets that are missing, texts without translation or with other placeholders in another
// language, parameters that the client reads and the data lacks.
std::vector<std::string> CheckTables(const GameData& data);

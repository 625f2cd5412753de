#pragma once
#include <string>
#include <vector>

#include "config/config_manager.h"

// Reads every config table as the client does and names what is wrong with it, a line for each problem, with table, row
// and column: texts that are no JSON, columns that don't exist, repeated ids, malformed cells, references to rows that
// are missing, texts without translation or with other placeholders in another language, parameters that the client
// reads and the data lacks. Serves the packer of the data and the tests.
std::vector<std::string> CheckConfigData(const ConfigManager::Source& source);

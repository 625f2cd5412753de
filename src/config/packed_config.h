#pragma once
#include <string>

#include "config/config_manager.h"

// The config tables of a folder of packed game data, for programs that have no asset loader: servers, tests, headless
// battles. Throws where there is no such folder. The client reads them through its assets, where a patch can replace
// them.
//
//   ConfigManager::Instance().SetSource(PackedConfig("build/release/game"));
ConfigManager::Source PackedConfig(const std::string& gameFolder);

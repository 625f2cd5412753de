#pragma once
#include <functional>
#include <string>

#include "config/config_manager.h"

// Where the config tables lie within a folder of packed game data.
inline constexpr const char* kConfigBundle = "chinese/config.asset";

// The tables of such a bundle. Its path is asked for with each table, since a patch may have brought another.
ConfigManager::Source BundledConfig(std::function<std::string()> bundle);

// The same for programs without patches: servers, tests, headless battles. Throws where there is no such folder.
//
//   ConfigManager::Instance().SetSource(PackedConfig("build/release/game"));
ConfigManager::Source PackedConfig(const std::string& gameFolder);

// Throws where the bundle is missing or a byte of it is damaged.
void CheckConfigBundle(const std::string& bundle);

#pragma once
#include <functional>
#include <string>

#include "config/config_manager.h"

// Where the config tables lie within a folder of packed game data.
inline constexpr const char* kConfigBundle = "chinese/config.asset";

// The tables of such a bundle. Its path is asked for with each table, since a patch may have brought another. What that
// one lacks or can't be read there comes from the bundle that the client was installed with.
ConfigManager::Source PatchedConfig(std::function<std::string()> bundle, std::string installed);

// The same for programs without patches: servers, tests, headless battles. Throws where there is no such folder.
//
//   ConfigManager::Instance().SetSource(PackedConfig("build/release/game"));
ConfigManager::Source PackedConfig(const std::string& gameFolder);

// Throws where the bundle is missing or a byte of it is damaged.
void CheckConfigBundle(const std::string& bundle);

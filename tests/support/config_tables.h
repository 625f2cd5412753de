#pragma once
#include <map>
#include <string>

#include "config/black_tortoise.h"
#include "config/config_manager.h"

// The config tables of a test, by file name: {{"gameArg", R"({"dataList":[{"id":17,"arg":"50"}]})"}}. All others come
// from `rest`, or are missing.
inline void UseTables(const std::map<std::string, std::string, std::less<>>& files, ConfigManager::Source rest = {}) {
  ConfigManager::Instance().SetSource([files, rest](std::string_view path) -> std::optional<std::string> {
    const auto file = files.find(path.substr(path.rfind('/') + 1));
    if (file == files.end()) return rest ? rest(path) : std::nullopt;
    return BlackTortoise::StrEncryptToBytes(file->second);
  });
}

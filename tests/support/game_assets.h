#pragma once
#include <map>
#include <string>

#include "base/zip.h"
#include "battle/assets.h"
#include "config/black_tortoise.h"
#include "config/config_manager.h"
#include "config/packed_config.h"

// What battles need to know of the packed sample data, and its tables, some of which a test may replace by file name.
inline const BattleAssets& GameAssets(std::map<std::string, std::string, std::less<>> tables = {}) {
  static const BattleAssets assets = [] {
    BattleAssets read;
    read.Read(ZipReader(std::string(GAME_DATA) + "/common/battle.asset").Read("Assets").value());
    return read;
  }();
  ConfigManager::Instance().SetSource([tables = std::move(tables), game = PackedConfig(GAME_DATA)](
                                          std::string_view path) -> std::optional<std::string> {
    const auto table = tables.find(path.substr(path.rfind('/') + 1));
    return table == tables.end() ? game(path) : BlackTortoise::StrEncryptToBytes(table->second);
  });
  return assets;
}

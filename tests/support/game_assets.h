#pragma once
#include <string>

#include "base/zip.h"
#include "battle/assets.h"
#include "config/config_manager.h"
#include "config/packed_config.h"

// What battles need to know of the packed sample data, and its tables.
inline const BattleAssets& GameAssets() {
  static const BattleAssets assets = [] {
    BattleAssets read;
    read.Read(ZipReader(std::string(GAME_DATA) + "/common/battle.asset").Read("Assets").value());
    return read;
  }();
  ConfigManager::Instance().SetSource(PackedConfig(GAME_DATA));
  return assets;
}

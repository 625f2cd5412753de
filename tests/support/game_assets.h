#pragma once
#include <map>
#include <string>

#include "base/zip.h"
#include "battle/assets.h"
#include "config/arguments.h"
#include "config/black_tortoise.h"
#include "config/cells.h"
#include "config/config_manager.h"
#include "config/packed_config.h"
#include "config/tables/map.h"

// What battles need to know of the packed sample data, and its tables, some of which a test may replace by file name.
inline const BattleAssets& GameAssets(std::map<std::string, std::string, std::less<>> tables = {}) {
  static const BattleAssets assets = [] {
    BattleAssets read;
    read.Read(ZipReader(GAME_DATA "/common/battle.asset").Read("Assets").value());
    return read;
  }();
  ConfigManager::Instance().SetSource([tables = std::move(tables), game = PackedConfig(GAME_DATA)](
                                          std::string_view path) -> std::optional<std::string> {
    const auto table = tables.find(path.substr(path.rfind('/') + 1));
    return table == tables.end() ? game(path) : BlackTortoise::StrEncryptToBytes(table->second);
  });
  return assets;
}

// Whether rooms lead to a boss there: not in the single rooms of runs, nor in the first battle, which the guide ends.
inline bool LeadsToBoss(const MapData& map) {
  constexpr int kSingleRoom = 3;
  std::string_view guideBattle = Arg(GameArg::kGuideBattle);
  return map.mapType != kSingleRoom && map.id != Int(NextPart(guideBattle, '|'));
}

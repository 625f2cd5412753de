#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "battle/setup.h"
#include "player/item.h"
#include "player/models/race_season.h"

// How a fight went and what it brought. BattleManager::result holds that of the last one and outlives the battle, so
// that result screens need nothing else; what sweeps a stage without a battle fills it by itself.
struct BattleResult : BattleWinResultData {
  std::int32_t fightSeconds = 0;
  std::int32_t hitCount = 0;  // taken by the player

  // What the server granted.
  std::vector<Item> winItems = {};
  std::vector<std::uint32_t> winBuffIds = {};  // of mapBuff; the player may choose one

  // Of a theme race.
  std::int32_t themeRaceScore = 0;
  std::int32_t themeRaceRank = 0;
  bool isNewRecord = false;
  std::vector<ThemeRaceInfo::ThemeRaceLevelInfo> themeRaceLevelInfos = {};

  std::optional<FightRaceInfo::Fight> arenaRecord = {};  // of an attack

  // Of a guild's action, whose fights wear down one number together.
  struct GuildFight {
    std::int32_t before = 0, after = 0, total = 0;
    std::int32_t gainPoint = 0;
  };
  std::optional<GuildFight> guild = {};
};

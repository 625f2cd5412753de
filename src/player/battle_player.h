#pragma once
#include <vector>

#include "battle/setup.h"

struct PlayerInfo;

// A hero of the player, by his id; the one in use where there is no such.
AvatarData& OwnHero(int id);

// The player who is logged in, as they go into a battle with one of their heroes: the hero with its gear, and what else
// of the player's records counts there.
BattlePlayerData BattlePlayerOf(const AvatarData& hero);
BattlePlayerData OwnBattlePlayer(std::vector<std::int32_t> buffIds = {});  // with the hero that fights

// What a hero takes along beside its build: servants, weapon parts and runes that are set on it, and the hostels'
// levels.
void SetupBelongings(BattlePlayerData& battlePlayer, const PlayerInfo& player);

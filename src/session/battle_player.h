#pragma once
#include <vector>

#include "battle/setup.h"

struct PlayerInfo;

// The player who is logged in, as they go into a battle: the hero with its gear, and what else of the player's records
// counts there. It is made anew for each battle.
BattlePlayerData OwnBattlePlayer(std::vector<std::int32_t> buffIds = {});

// What a hero takes along beside its build: servants, weapon parts and runes that are set on it, and the hostels'
// levels.
void SetupBelongings(BattlePlayerData& battlePlayer, const PlayerInfo& player);

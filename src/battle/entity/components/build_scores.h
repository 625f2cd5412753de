#pragma once
#include <span>

#include "battle/setup.h"

class AttrMgr;

// Scores of a build, for weapon slot 1 or 2. They are asked of the build's attributes, outside a battle, with the
// slot's weapon active and with what the servants on the weapon and all skills add. Of the player only servants and
// weapon parts count.
namespace BuildScores {

void AddServants(AttrMgr& attrs, const EquipInfoData& weapon, std::span<const BattleServantData> servants);
void AddSkills(AttrMgr& attrs, int slot, const BattlePlayerData& player);

int Attack(const AttrMgr& attrs, int slot, const BattlePlayerData& player);
int Defence(const AttrMgr& attrs, int slot, const BattlePlayerData& player);

}  // namespace BuildScores

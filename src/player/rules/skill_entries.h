#pragma once
#include <array>
#include <vector>

struct BattlePlayerData;

// A skill that grows with all that has it: gear, servants, runes... each give levels of it.
struct SkillEntry {
  enum Source { kWeapon, kGear, kSuit, kServant, kTalent, kRune, kSources };

  int groupId = 0;
  int level = 0;  // of all sources together, at most the group's highest
  std::array<int, kSources> from{};
};

// What a hero has with the weapon of that position, in the order in which the sources first name them.
std::vector<SkillEntry> SkillEntriesOf(const BattlePlayerData& player, int weaponPos);

void SortByWorth(std::vector<SkillEntry>& entries);  // the best skills first, then the highest levels

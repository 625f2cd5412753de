#pragma once
#include <cstdint>

class Item;
struct AvatarData;
struct BattlePlayerData;

// What a hero is worth in a fight: one number that players see and try to raise. It sums up all that the hero takes
// into a battle.
struct FightValue {
  std::int64_t hero = 0, gear = 0, servants = 0, talents = 0, parts = 0, runes = 0;
  std::int64_t Total() const { return hero + gear + servants + talents + parts + runes; }
};
FightValue FightValueOf(const BattlePlayerData& player);  // see BattlePlayerOf; screens show one term or the total
std::int64_t OwnFightValue();                             // of the hero in use; 0 without one

std::int64_t SkillBookValue(const BattlePlayerData& player);  // of the first weapon's books; the total has it in `gear`
std::int64_t SingleEquipValue(const Item& equip);             // of a piece by itself, for the hero in use

// What the hero would gain or lose by wearing a piece from the bag, in place of what it wears there.
std::int64_t FightValueChange(const BattlePlayerData& player, const Item& equip);
std::int64_t AttackScoreChange(const BattlePlayerData& player, const Item& equip);
std::int64_t DefenseScoreChange(const BattlePlayerData& player, const Item& equip);

// The hero's scores with the weapon at that position, and of both positions together.
std::int64_t AttackScore(const BattlePlayerData& player, int weaponPos);
std::int64_t DefenseScore(const BattlePlayerData& player, int weaponPos);
std::int64_t TotalAttackScore(const BattlePlayerData& player);

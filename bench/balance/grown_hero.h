/*
 * Derives from a single level what a player brings to battle: gear in up to eight slots, skill
 * data and, from level 3, a servant. GrownHero walks a table of pieces and leaves in each slot the
 * last one that the level allows. AbilityOf computes the growth number for a level by formula
 * alone, without looking at what GrownHero built.
 */
#pragma once
#include <algorithm>
#include <iterator>

#include "battle/setup.h"
#include "player/hero_build.h"
#include "player/rules/fight_value.h"
#include "player/user_info_manager.h"

// What a player who spends what he wins has when the slots of his gear are at this level, 1 to 60.
constexpr int kHighestLevel = 60;

inline BattlePlayerData GrownHero(int level) {
  struct Piece {
    int from;  // level
    EquipPos slot;
    int item;
  };
  using enum EquipPos;
  // Rows of one slot must rise in level, because a later row that fits replaces the earlier one.
  // At level 25 Weapon1 goes through 101010000 and 101012001 and ends with 101014001.
  static constexpr Piece kPieces[] = {{1, Weapon1, 101010000},   {2, Weapon1, 101012001}, {20, Weapon1, 101014001},
                                      {40, Weapon1, 101015001},  {8, Weapon2, 101041001}, {25, Weapon2, 101043001},
                                      {3, Helmet, 102041001},    {28, Helmet, 102044001}, {4, Chest, 102051001},
                                      {31, Chest, 102054001},    {5, Boot, 102071001},    {34, Boot, 102074001},
                                      {6, Glove, 102061001},     {37, Glove, 102064001},  {7, Necklace, 102081001},
                                      {40, Necklace, 102084001}, {8, Ring, 102091001},    {43, Ring, 102094001}};
  constexpr int kLevelsOfGrade = 10;

  BattlePlayerData player;
  player.userId = 1;
  AvatarData& hero = player.avatarData;
  hero.tplId = 1;
  hero.level = std::uint32_t(level);
  hero.quality = 1;
  for (const Piece& piece : kPieces) {
    if (level < piece.from) continue;
    const auto slot = std::uint32_t(piece.slot);
    // The grade goes up every ten levels: 1 to 10 give 1, 11 gives 2 and 60 gives 6.
    hero.equipPosLevels[int(slot)] = {std::uint32_t((level - 1) / kLevelsOfGrade + 1), std::uint32_t(level)};
    std::erase_if(hero.equipDatas, [slot](const EquipInfoData& worn) { return worn.curPos == slot; });
    EquipInfoData& worn = hero.equipDatas.emplace_back();
    worn.equipServerId = slot;
    worn.equipId = piece.item;
    worn.equipLevel = std::uint32_t(level);
    worn.curPos = slot;
  }
  // Items and playerInfo come from User() and not from the level, so its state affects the skill
  // data.
  UserInfoManager& user = User();
  HeroBuild::UpdateAvatarBookSkillData(hero, user.items, user.playerInfo);
  constexpr int kFirstServant = 3;  // level at which he is at hand
  if (level >= kFirstServant) {
    player.servantDatas.push_back({.tplId = 1,
                                   .starLevel = 1,
                                   .stageLevel = (level - 1) / kLevelsOfGrade + 1,
                                   .servantLevel = level,
                                   .type = ServantType::Morph,
                                   .equipPos = int(Weapon1)});
  }
  return player;
}

// What the game server counts as this player's growth: eight slots and three servants.
inline int AbilityOf(int level) {
  constexpr int kSlots = 8, kServants = 3, kSlotGrade = 10, kSlotLevel = 2, kServantLevel = 5;
  // Level 11 gives 8 * (2 * 10 + 11 * 2) = 336 for the slots and 3 * 11 * 5 = 165 for the
  // servants, 501 in all.
  return kSlots * (((level - 1) / 10 + 1) * kSlotGrade + level * kSlotLevel) + kServants * level * kServantLevel;
}

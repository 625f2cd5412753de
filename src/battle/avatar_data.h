#pragma once
#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "battle/keywords.h"
#include "config/rules/weapon_talents.h"

// What a hero or monster is built from: template, level, quality and, for heroes, all that they wear. Plain data: made
// from the player's state by player/, or by whoever spawns a monster; sent as JSON to the other players of a team.

// An attribute bonus. Without a subType it applies to every weapon, else to that one type.
struct AttrData {
  std::int32_t type = 0;  // AttrType
  std::int64_t addValue = 0;
  std::int64_t addRate = 0;  // per mille
  Keywords subType = {};
};

struct EquipInfoData {
  std::uint64_t equipServerId = 0;
  std::int32_t equipId = 0;  // row of the item table
  std::uint32_t equipLevel = 0;
  std::vector<std::int32_t> attrIds;  // equipment skills
  std::uint32_t curPos = 0;           // EquipPos
  std::int32_t equipStar = 0;
  std::int32_t addQuality = 0;  // beside that of its level and of the slot's grade
  std::int32_t skinId = 0;
  std::int32_t tier = 0;
  std::vector<std::uint64_t> skillBookIds;  // 0: empty slot
};

struct HeroChipData {
  std::int32_t pos = 0;
  std::int32_t level = 0;
};

// A skill that a skill book gives to the weapon of a slot.
struct AvatarBookSkillData {
  std::int32_t tplId = 0;
  std::int32_t stage = 0;
  std::uint32_t level = 0;
  std::int32_t spellGroup = 0;
  std::vector<std::int32_t> exEffectIds;
  std::int32_t skillPos = 0;
  std::int32_t weaponPos = 0;  // 1 or 2
};

// The pieces of a suit that are worn. The two lists of skills run in parallel, an entry for each number of pieces that
// gives one: it stands in the list that holds, and the other has 0. Where gear of this level gets none, both have.
struct AttrSuitData {
  std::int32_t suitId = 0;
  std::int32_t count = 0;
  std::uint32_t totalLevel = 0;
  bool isActive = false;
  std::vector<std::int32_t> equipIds = {};
  std::vector<std::int32_t> activeSpellIds = {};
  std::vector<std::int32_t> unActiveSpellIds = {};
};

struct AvatarData {
  struct EquipPosLevelData {
    std::uint32_t grade = 0;
    std::uint32_t level = 1;
  };
  struct EquipMaxGradeData {
    std::uint32_t pos = 0;
    std::uint32_t grade = 0;
  };

  std::uint64_t uid = 0;
  std::int32_t tplId = 0;  // of the hero or monster
  std::uint32_t level = 0;
  std::uint32_t exp = 0;
  std::uint32_t star = 0;
  std::uint32_t quality = 0;
  std::vector<EquipInfoData> equipDatas;
  bool isMonster = false;
  bool isUsing = false;
  std::int32_t skinId = 0;
  std::vector<std::int32_t> skinIds;
  std::int32_t chipQualityLevel = 0;
  std::vector<HeroChipData> chipDatas;
  std::map<std::int32_t, EquipPosLevelData> equipPosLevels;  // by EquipPos; a missing slot has grade 0 and level 1
  std::vector<std::uint64_t> skillBookIds;                   // of the hero's two book slots; may be empty
  std::vector<AvatarBookSkillData> avatarBookSkillDatas;
  std::vector<WeaponTalentInfo> weaponTalentInfos;
  std::uint32_t weaponTalentTotalLv = 0;
  std::uint32_t weaponTalentTotalExp = 0;
  std::vector<std::int32_t> avatarSkins;
  std::vector<EquipMaxGradeData> equipMaxGradeDatas;
  std::string runeGridWeaponOneStr;
  std::string runeGridWeaponTwoStr;

  const WeaponTalentInfo* GetWeaponTalentInfo(int type) const;  // the last of that weapon type, or null
  std::vector<std::int32_t> GetWeaponTalentSpellIds(int weaponSubType) const;
  int GetRuneTotalExp() const;
};

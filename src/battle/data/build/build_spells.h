#pragma once
#include <cstdint>
#include <span>

#include "battle/avatar_data.h"
#include "battle/memory.h"
#include "battle/setup.h"

// The skills that the parts of a build give. Some skills belong to a group and don't act one by one: their levels are
// summed up, and the group acts as its skill of that level, or of its highest.
//   build_spells.cpp    groups and gear
//   servant_spells.cpp  servants
//   score_spells.cpp    what a score counts
// Those of weapon talents stand in config/rules/weapon_talents.h.

struct ItemData;
struct SpellData;

namespace BuildRules {

struct GroupSkillData {
  int groupId = 0;
  int level = 0;
};

// The sum of what any number of sources give. Groups stand in the order in which they first came, loose skills as often
// as they came.
struct SpellSum {
  List<GroupSkillData> groups;
  List<int> loose;

  void Add(int spellId);  // one without a row counts for nothing
  void Add(std::span<const int> spellIds) {
    for (const int id : spellIds) Add(id);
  }
  void AddLevel(int groupId, int level);
};

const SpellData* GetGroupSpellData(int groupId, int level);  // null where the group has no such level

// In the order in which they count, repeats included.
List<int> GetEquipSpells(const EquipInfoData& equip);   // affixes, then what its stars add to them
List<int> GetHeroEquipSpells(const AvatarData& build);  // of all gear but the weapons
List<AttrSuitData> GetSuitSkillIds(std::span<const EquipInfoData> equips);
List<int> GetSuitSpells(const AvatarData& build);  // of the suits that are complete enough
List<int> GetWeaponPartsSpellIds(std::span<const BattleEquipPartData> parts, int equipPos);

// What a shield servant gives to the weapon that it is bound to; some only to weapons of an element.
enum class ServantSpells {
  kBattle,
  kRogueRun,  // without the skill of its level, in whose place such runs give a buff
  kScore      // also what isn't unlocked yet, but not the extra skill
};
List<int> GetServantSpells(const BattleServantData& servant, const ItemData* weapon, ServantSpells what);
std::int64_t GetServantAttack(const BattleServantData& servant);

// The shield servants of a weapon that count, by its quality.
List<BattleServantData> GetWeaponServants(const EquipInfoData& weapon, std::span<const BattleServantData> servants);

// What a score counts for a weapon slot: the skills of gear, suits, books and servants, whatever their element.
SpellSum GetScoreSpells(const AvatarData& build, std::span<const BattleServantData> servants, int equipPos);
List<const SpellData*> RowsOf(const SpellSum& sum);

// Servants and the blessings of a run belong to series, and have one of four tags there. Those that cover all four of a
// series give a skill together. In the order in which the series first came.
struct SeriesTag {
  int series = 0;  // row of mainRogueBuffGuide
  int tag = 0;
};
struct SeriesSpell {
  int series = 0;
  int buffId = 0;  // row of otherBuffBasic
  int spellId = 0;
};
List<SeriesSpell> GetSeriesSpells(std::span<const SeriesTag> tags);

SeriesTag SeriesOfServant(int servant);                                                 // series 0: none
SeriesTag SeriesOfBlessing(int blessing);                                               // row of randomBuffBasic
List<SeriesSpell> GetServantSeriesSpells(std::span<const BattleServantData> servants);  // of the shield servants
List<SeriesSpell> GetBlessingSeriesSpells(std::span<const BattleRogueInfoData::RogueBuffData> blessings);

}  // namespace BuildRules

#include "player/rules/skill_entries.h"

#include <algorithm>
#include <functional>
#include <tuple>

#include "battle/data/build/build_spells.h"
#include "config/tables/item.h"
#include "config/tables/spellgrouplist.h"

namespace {
using Sums = std::array<BuildRules::SpellSum, SkillEntry::kSources>;

void AddWeapon(Sums& sums, const BattlePlayerData& player, const EquipInfoData& weapon) {
  sums[SkillEntry::kWeapon].Add(BuildRules::GetEquipSpells(weapon));
  const auto item = ConfigUtility::GetItemData(weapon.equipId);
  if (!item) return;
  sums[SkillEntry::kTalent].Add(player.avatarData.GetWeaponTalentSpellIds(item->weaponSubType));
  for (const BattleServantData& servant : BuildRules::GetWeaponServants(weapon, player.servantDatas)) {
    sums[SkillEntry::kServant].Add(
        BuildRules::GetServantSpells(servant, item.get(), BuildRules::ServantSpells::kBattle));
  }
}
}  // namespace

std::vector<SkillEntry> SkillEntriesOf(const BattlePlayerData& player, int weaponPos) {
  using enum SkillEntry::Source;
  const AvatarData& hero = player.avatarData;
  Sums sums;
  sums[kGear].Add(BuildRules::GetHeroEquipSpells(hero));
  sums[kSuit].Add(BuildRules::GetSuitSpells(hero));
  const auto weapon = std::ranges::find(hero.equipDatas, static_cast<std::uint32_t>(weaponPos), &EquipInfoData::curPos);
  if (weapon != hero.equipDatas.end()) AddWeapon(sums, player, *weapon);
  for (const BattleWeaponRuneData& runes : player.weaponRuneDatas) {
    if (runes.weaponPos == weaponPos) sums[kRune].Add(runes.spellIds);
  }

  std::vector<SkillEntry> entries;
  for (const SkillEntry::Source source : {kGear, kSuit, kWeapon, kTalent, kServant, kRune}) {
    for (const BuildRules::GroupSkillData& group : sums[source].groups) {
      auto entry = std::ranges::find(entries, group.groupId, &SkillEntry::groupId);
      if (entry == entries.end()) entry = entries.insert(entry, SkillEntry{.groupId = group.groupId});
      entry->level += group.level;
      entry->from[source] = group.level;
    }
  }
  for (SkillEntry& entry : entries) {
    if (const auto row = ConfigUtility::GetSpellgrouplistData(entry.groupId)) {
      entry.level = std::min(entry.level, row->Lvlimit);
    }
  }
  return entries;
}

void SortByWorth(std::vector<SkillEntry>& entries) {
  std::ranges::sort(entries, std::greater(), [](const SkillEntry& entry) {
    const auto row = ConfigUtility::GetSpellgrouplistData(entry.groupId);
    return std::tuple(row ? row->quality : 0, entry.level, -entry.groupId);
  });
}

#include <algorithm>

#include "battle/data/build/build_rules.h"
#include "battle/data/build/build_spells.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/item.h"
#include "config/tables/spell.h"

namespace BuildRules {

List<BattleServantData> GetWeaponServants(const EquipInfoData& weapon, std::span<const BattleServantData> servants) {
  List<BattleServantData> found;
  std::ranges::copy_if(servants, std::back_inserter(found), [&](const BattleServantData& servant) {
    return servant.type == ServantType::Shield && servant.equipPos == int(weapon.curPos);
  });
  const auto item = ConfigUtility::GetItemData(weapon.equipId);
  if (found.empty() || !item) return {};
  const int count = IntList(Arg(HeroicSoulArg::kActiveSoulNum)).AtOrLast(item->quality - 1);
  std::erase_if(found, [count](const BattleServantData& servant) { return servant.posIndex > count; });
  if (int(found.size()) > count) found.resize(count);
  return found;
}

SpellSum GetScoreSpells(const AvatarData& build, std::span<const BattleServantData> servants, int equipPos) {
  SpellSum sum;
  sum.Add(GetHeroEquipSpells(build));
  sum.Add(GetSuitSpells(build));
  sum.Add(GetAvatarBookSkills(build, false, equipPos));
  const auto weapon = std::find_if(build.equipDatas.begin(), build.equipDatas.end(),
                                   [&](const EquipInfoData& equip) { return int(equip.curPos) == equipPos; });
  if (weapon == build.equipDatas.end()) return sum;

  sum.Add(GetEquipSpells(*weapon));
  for (const BattleServantData& servant : GetWeaponServants(*weapon, servants)) {
    sum.Add(GetServantSpells(servant, nullptr, ServantSpells::kScore));
  }
  const auto morph = std::find_if(servants.begin(), servants.end(), [&](const BattleServantData& servant) {
    return servant.type == ServantType::Morph && servant.equipPos == equipPos;
  });
  if (morph != servants.end()) sum.Add(morph->transformSpellId());
  return sum;
}

List<const SpellData*> RowsOf(const SpellSum& sum) {
  List<const SpellData*> rows;
  for (const GroupSkillData& group : sum.groups) {
    if (const SpellData* row = GetGroupSpellData(group.groupId, group.level)) rows.push_back(row);
  }
  for (const int id : sum.loose) rows.push_back(GetConfigDic<SpellData>().Find(id).get());
  return rows;
}

}  // namespace BuildRules

#include "battle/data/build/weapon_talents.h"

#include "config/cells.h"
#include "config/tables/weapontalent.h"
#include "config/tables/weapontalentgroup.h"
#include "config/tables/weapontalentskillgroup.h"

namespace WeaponTalentUtility {

Ref<const WeapontalentskillgroupData> GetWeaponTalentSkillGroupData(int node, int level) {
  for (const WeapontalentskillgroupData& row : GetConfigDic<WeapontalentskillgroupData>()) {
    if (row.groupId == node && row.level == level) return &row;
  }
  return nullptr;
}

int TalentBeforeStageAllPoint(const WeaponTalentInfo& talent, int stage) {
  int points = 0;
  for (const auto& [node, level] : talent.talentNodeLvDic) {
    const auto row = GetConfigDic<WeapontalentgroupData>().Find(node);
    if (!row || row->stage >= stage) continue;
    if (const auto skill = GetWeaponTalentSkillGroupData(node, level)) points += skill->totalCost;
  }
  return points;
}

int GetTalentStageNeedPoint(const WeaponTalentInfo& talent, int stage) {
  const auto tree = GetConfigDic<WeapontalentData>().Find(talent.talentTplId);
  if (!tree) return 0;
  for (const auto& [number, points] : PairList(tree->stageArg)) {
    if (number == stage) return points;
  }
  return 0;
}

bool TalentStageIsLock(const WeaponTalentInfo& talent, int stage) {
  for (int s = 1; s <= stage; ++s) {
    if (TalentBeforeStageAllPoint(talent, s) < GetTalentStageNeedPoint(talent, s)) return true;
  }
  return false;
}

std::vector<std::int32_t> GetSkillTplIds(const WeaponTalentInfo& talent) {
  std::vector<std::int32_t> spells;
  const auto tree = GetConfigDic<WeapontalentData>().Find(talent.talentTplId);
  if (!tree) return spells;
  const int stages = PairList(tree->stageArg).size();
  int reached = 1;
  while (reached < stages && !TalentStageIsLock(talent, reached)) ++reached;
  for (const auto& [node, level] : talent.talentNodeLvDic) {
    const auto row = level != 0 ? GetConfigDic<WeapontalentgroupData>().Find(node) : nullptr;
    if (!row || row->stage > reached) continue;
    if (const auto skill = GetWeaponTalentSkillGroupData(node, level)) spells.push_back(skill->skillId);
  }
  return spells;
}

}  // namespace WeaponTalentUtility

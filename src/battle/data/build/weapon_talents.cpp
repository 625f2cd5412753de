#include "battle/data/build/weapon_talents.h"

#include <algorithm>

#include "config/cells.h"
#include "config/tables/weapontalent.h"
#include "config/tables/weapontalentgroup.h"
#include "config/tables/weapontalentlevel.h"
#include "config/tables/weapontalentskillgroup.h"
#include "config/text_reference.h"

namespace WeaponTalentUtility {

Ref<const WeapontalentskillgroupData> GetWeaponTalentSkillGroupData(int node, int level) {
  for (const WeapontalentskillgroupData& row : GetConfigDic<WeapontalentskillgroupData>()) {
    if (row.groupId == node && row.level == level) return &row;
  }
  return nullptr;
}

int GetTalentSkillMaxLv(int node) {
  int highest = 0;
  for (const WeapontalentskillgroupData& row : GetConfigDic<WeapontalentskillgroupData>()) {
    if (row.groupId == node) highest = std::max(highest, row.level);
  }
  return highest;
}

std::vector<const WeapontalentgroupData*> GetTalentStageNodes(int tree, int stage) {
  std::vector<const WeapontalentgroupData*> nodes;
  for (const WeapontalentgroupData& row : GetConfigDic<WeapontalentgroupData>()) {
    if (row.groupId == tree && row.stage == stage) nodes.push_back(&row);
  }
  return nodes;
}

Ref<const WeapontalentgroupData> GetTalentStageNode(int tree, int stage, int sort) {
  for (const WeapontalentgroupData* node : GetTalentStageNodes(tree, stage)) {
    if (node->sort == sort) return node;
  }
  return nullptr;
}

int GetTalentCostPoint(const WeaponTalentInfo& talent) {
  int points = 0;
  for (const auto& [node, level] : talent.talentNodeLvDic) {
    if (const auto skill = GetWeaponTalentSkillGroupData(node, level)) points += skill->totalCost;
  }
  return points;
}

int GetLeftTalentPoint(const WeaponTalentInfo& talent) {
  const auto level = GetConfigDic<WeapontalentlevelData>().Find(static_cast<int>(talent.talentLv));
  return (level ? level->totalPoint : 0) - GetTalentCostPoint(talent);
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

StageLock TalentStageIsLock(const WeaponTalentInfo& talent, int stage) {
  for (int s = 1; s <= stage; ++s) {
    if (TalentBeforeStageAllPoint(talent, s) >= GetTalentStageNeedPoint(talent, s)) continue;
    return s < stage ? StageLock::kEarlierLocked : StageLock::kLocked;
  }
  return StageLock::kOpen;
}

std::string_view GetTalentStageName(const WeaponTalentInfo& talent, int stage) {
  const auto tree = GetConfigDic<WeapontalentData>().Find(talent.talentTplId);
  return tree ? Utility::GetLangValueByLine(TextList(tree->stageName)[stage - 1]) : std::string_view();
}

std::vector<std::int32_t> GetSkillTplIds(const WeaponTalentInfo& talent) {
  std::vector<std::int32_t> spells;
  const auto tree = GetConfigDic<WeapontalentData>().Find(talent.talentTplId);
  if (!tree) return spells;
  const int stages = PairList(tree->stageArg).size();
  int reached = 1;
  while (reached < stages && TalentStageIsLock(talent, reached) == StageLock::kOpen) ++reached;
  for (const auto& [node, level] : talent.talentNodeLvDic) {
    const auto row = level != 0 ? GetConfigDic<WeapontalentgroupData>().Find(node) : nullptr;
    if (!row || row->stage > reached) continue;
    if (const auto skill = GetWeaponTalentSkillGroupData(node, level)) spells.push_back(skill->skillId);
  }
  return spells;
}

}  // namespace WeaponTalentUtility

#include "config/rules/weapon_talents.h"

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

int GetNodeLevel(const WeaponTalentInfo& talent, int node) {
  const auto level = talent.talentNodeLvDic.find(node);
  return level == talent.talentNodeLvDic.end() ? 0 : level->second;
}

NodeState GetNodeState(const WeaponTalentInfo& talent, const WeapontalentgroupData& node) {
  if (TalentStageIsLock(talent, node.stage) != StageLock::kOpen) return {NodeState::kStageLocked};
  const int level = GetNodeLevel(talent, node.id);
  if (level > 0) return {level >= GetTalentSkillMaxLv(node.id) ? NodeState::kFull : NodeState::kLearned};
  int excluding = 0;
  for (const int other : IntList(node.mutexId)) {
    if (GetNodeLevel(talent, other) > 0) excluding = other;
  }
  if (excluding != 0) return {NodeState::kExcluded, excluding};
  const IntList conditions(node.addCondition);
  const bool isReached = conditions.empty() || std::any_of(conditions.begin(), conditions.end(),
                                                           [&](int other) { return GetNodeLevel(talent, other) > 0; });
  return isReached ? NodeState{NodeState::kCanLearn} : NodeState{NodeState::kNeedsOther, conditions[0]};
}

bool CanLearnAny(const WeaponTalentInfo& talent) {
  const int left = GetLeftTalentPoint(talent);
  const auto& nodes = GetConfigDic<WeapontalentgroupData>();
  return left > 0 && std::any_of(nodes.begin(), nodes.end(), [&](const WeapontalentgroupData& node) {
           if (node.groupId != talent.talentTplId) return false;
           const auto kind = GetNodeState(talent, node).kind;
           const auto row = GetWeaponTalentSkillGroupData(node.id, GetNodeLevel(talent, node.id));
           return (kind == NodeState::kCanLearn || kind == NodeState::kLearned) && row && row->costPoint <= left;
         });
}

void LowerNode(WeaponTalentInfo& talent, int node) {
  const auto row = GetConfigDic<WeapontalentgroupData>().Find(node);
  const int level = GetNodeLevel(talent, node);
  if (!row || level < 1) return;
  talent.talentNodeLvDic[node] = level - 1;
  if (level > 1) return;
  std::vector<const WeapontalentgroupData*> others = GetTalentStageNodes(row->groupId, row->stage);
  std::ranges::stable_sort(others, {}, &WeapontalentgroupData::sort);
  for (const WeapontalentgroupData* other : others) {
    const IntList conditions(other->addCondition);
    const bool isLost = !conditions.empty() && std::none_of(conditions.begin(), conditions.end(), [&](int condition) {
      return GetNodeLevel(talent, condition) > 0;
    });
    if (isLost && GetNodeLevel(talent, other->id) > 0) talent.talentNodeLvDic[other->id] = 0;
  }
}

std::vector<const WeapontalentgroupData*> GetTalentStageNodes(int tree, int stage) {
  std::vector<const WeapontalentgroupData*> nodes;
  for (const WeapontalentgroupData& row : GetConfigDic<WeapontalentgroupData>()) {
    if (row.groupId == tree && row.stage == stage) nodes.push_back(&row);
  }
  return nodes;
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

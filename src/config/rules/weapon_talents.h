#pragma once
#include <cstdint>
#include <map>
#include <string_view>
#include <vector>

#include "base/ref.h"

// The talent tree of a weapon type. Its nodes are learned with points and stand in stages; a stage opens once enough
// points were spent in those before it.

struct WeapontalentgroupData;
struct WeapontalentskillgroupData;

struct WeaponTalentInfo {
  struct TalentSkill {
    std::int32_t talentSignLv = 0;
    std::uint64_t contentId = 0;
    std::vector<std::int32_t> spellIds;
  };
  std::uint32_t talentGrade = 0;
  std::int32_t talentTplId = 0;  // weapon type
  std::uint32_t talentLv = 0;
  std::vector<TalentSkill> talentSkills = {};
  std::map<std::int32_t, std::int32_t> talentNodeLvDic = {};
};

namespace WeaponTalentUtility {

// --- Points
int GetTalentCostPoint(const WeaponTalentInfo& talent);  // spent
int GetLeftTalentPoint(const WeaponTalentInfo& talent);  // below 0 where the level gives fewer than were spent

// --- Stages
enum class StageLock { kOpen, kLocked, kEarlierLocked };
StageLock TalentStageIsLock(const WeaponTalentInfo& talent, int stage);
int TalentBeforeStageAllPoint(const WeaponTalentInfo& talent, int stage);  // spent in earlier stages
int GetTalentStageNeedPoint(const WeaponTalentInfo& talent, int stage);
std::string_view GetTalentStageName(const WeaponTalentInfo& talent, int stage);

// --- Nodes
std::vector<const WeapontalentgroupData*> GetTalentStageNodes(int tree, int stage);
Ref<const WeapontalentskillgroupData> GetWeaponTalentSkillGroupData(int node, int level);
int GetTalentSkillMaxLv(int node);
int GetNodeLevel(const WeaponTalentInfo& talent, int node);

struct NodeState {
  enum Kind { kStageLocked, kExcluded, kNeedsOther, kCanLearn, kLearned, kFull } kind;
  int other = 0;  // the learned node that excludes it, or the one that it needs

  bool IsLearned() const { return kind >= kLearned; }
};
NodeState GetNodeState(const WeaponTalentInfo& talent, const WeapontalentgroupData& node);

// Whether the points that are left pay for a node, or for the next level of one.
bool CanLearnAny(const WeaponTalentInfo& talent);

// Takes a level back. What needed the node, and has no other that leads to it, is forgotten with it in that stage.
void LowerNode(WeaponTalentInfo& talent, int node);

// The skills of the learned nodes, up to the first stage that is locked.
std::vector<std::int32_t> GetSkillTplIds(const WeaponTalentInfo& talent);

}  // namespace WeaponTalentUtility

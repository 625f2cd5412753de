#pragma once
#include "base/ref.h"
#include "battle/data/build/avatar_data.h"

// The talent tree of a weapon type. Its nodes are learned with points and stand in stages; a stage opens once enough
// points were spent in those before it.

struct WeapontalentskillgroupData;

namespace WeaponTalentUtility {

int TalentBeforeStageAllPoint(const WeaponTalentInfo& talent, int stage);  // points spent in earlier stages
int GetTalentStageNeedPoint(const WeaponTalentInfo& talent, int stage);
bool TalentStageIsLock(const WeaponTalentInfo& talent, int stage);
Ref<const WeapontalentskillgroupData> GetWeaponTalentSkillGroupData(int node, int level);

// The skills of the learned nodes, up to the first stage that is locked.
std::vector<std::int32_t> GetSkillTplIds(const WeaponTalentInfo& talent);

}  // namespace WeaponTalentUtility

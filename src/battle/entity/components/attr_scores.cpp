#include "battle/entity/components/attr_mgr.h"

void AttrMgr::SetupSkillAttrs(int) {}
void AttrMgr::SetupSoulHostelAttrs(std::span<const BattleSoulHostelData>) {}
void AttrMgr::ActiveEquipEffects() {}
int AttrMgr::GetAtkScoreValue(int) const { return {}; }
int AttrMgr::GetDefScoreValue(int) const { return {}; }

#include "battle/entity/components/health_mgr.h"

#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/bullet/base_surrounder.h"
#include "battle/data/param_modify.h"
#include "battle/data/skill/base_skill.h"
#include "battle/data/weapon/weapon.h"
#include "battle/effect/base_effect.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/bullet_bank_mgr.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/components/element_effect_mgr.h"
#include "battle/entity/components/focus_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/surrounder_mgr.h"
#include "battle/entity/components/warning_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/monster.h"
#include "battle/entity/player_ctrl.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/path/path_finder_mgr.h"

HealthMgr::HealthMgr(Avatar& owner) : owner_(owner) {}
bool HealthMgr::UpdateHp(std::int64_t, bool) { return {}; }
void HealthMgr::Update() {}
int HealthMgr::GetHpRate() const { return {}; }
void HealthMgr::Reset() {}
void HealthMgr::SetupHpByRate(int) {}
void HealthMgr::SetupHpByRateExt(int) {}
void HealthMgr::EnterDead() {}
void HealthMgr::ClearHp() {}
void HealthMgr::SetupShieldState(const Shield&) {}
void HealthMgr::ResetShieldStateData(int, int) {}
void HealthMgr::SetupInShieldState(bool) {}
void HealthMgr::SetupShieldEventState(bool) {}
void HealthMgr::ResetShileState() {}
void HealthMgr::UpdateShieldHp(std::int64_t) {}
void HealthMgr::ServantModelChange(const BattleServantData&) {}
void HealthMgr::ClearServantState() {}
bool HealthMgr::UpdateHealHp(std::int64_t) { return {}; }
void HealthMgr::UpdateHpRate() {}

#include "battle/entity/components/spell_mgr.h"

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

SpellMgr::SpellMgr(Avatar& owner) : owner_(owner) {}
SpellMgr::~SpellMgr() = default;
void SpellMgr::Init() {}
void SpellMgr::SetupOtherSpells(std::span<const int>, bool, bool) {}
void SpellMgr::SetupGroupSkillDatas(std::span<const BattleServantData>, std::span<const int>) {}
void SpellMgr::SetupGroupSpell() {}
void SpellMgr::InitSpellsWithIds(std::span<const int>) {}
void SpellMgr::SetupHeroSkills(std::span<const int>) {}
BaseSkill* SpellMgr::AddSpellToList(int, bool) { return {}; }
BaseSkill* SpellMgr::AddSpellByUnitData(const SkillUnitData&) { return {}; }
void SpellMgr::UpdateGroupSpellDatas(std::span<const int>) {}
void SpellMgr::ReloadGroupSpells() {}
void SpellMgr::ResetHeroSkills() {}
void SpellMgr::ActiveNotGroupSpells(std::span<const int>) {}
void SpellMgr::ActiveWeaponTalentSkills(std::span<const int>) {}
void SpellMgr::CancelWeaponTalentSkills(std::span<const int>, bool) {}
void SpellMgr::SetupWeaponBigTypeSpells(bool) {}
Counted<BaseSkill> SpellMgr::CanelSpecifySpell(int, bool, bool) { return {}; }
void SpellMgr::TriggerSpell(int, Vec2, bool, bool, bool) {}
BaseSkill* SpellMgr::GetSkillById(int) const { return {}; }
BaseSkill* SpellMgr::GetSkillByUid(int) const { return {}; }
bool SpellMgr::IsSpellReady(int) const { return {}; }
bool SpellMgr::IsCurSpellEnd(int) const { return {}; }
bool SpellMgr::HasReadySpell() const { return {}; }
int SpellMgr::GetSpecifySpellAtkRange(int) const { return {}; }
void SpellMgr::AddSpellEnergy(int) {}
void SpellMgr::AddSpellStorageTimes(int) {}
void SpellMgr::ForceSetCastTime() {}
void SpellMgr::ResetSpellCD() {}
void SpellMgr::Update() {}
void SpellMgr::PlayPassiveSkills() {}
void SpellMgr::EnterDead() {}
void SpellMgr::CancelSpells() {}
void SpellMgr::ClearAllSpells() {}
void SpellMgr::Dispose() {}

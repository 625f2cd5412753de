#include "battle/entity/components/attr_mgr.h"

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

AttrMgr::AttrMgr(const AvatarData& build) : build_(build) {}
AttrMgr::AttrMgr(Avatar& owner, const AvatarData& build) : owner_(&owner), build_(build) {}
int AttrMgr::GetElementType() const { return {}; }
void AttrMgr::AddBaseAttrs(AttrType, std::int64_t, std::int64_t) {}
void AttrMgr::CleanBaseAttrs() {}
void AttrMgr::SetTmpAttrDatas(std::span<const AttrData>, bool) {}
void AttrMgr::SetupFixAttrDatas(std::string_view) {}
void AttrMgr::SetupActiveWeapon(bool, const EquipInfoData&) {}
void AttrMgr::SetupSkillAttrs(int) {}
void AttrMgr::SetupSoulHostelAttrs(std::span<const BattleSoulHostelData>) {}
void AttrMgr::ActiveEquipEffects() {}
std::int64_t AttrMgr::GetFinalAtkValue(std::int64_t, int) const { return {}; }
int AttrMgr::GetCritRate(const Avatar&) const { return {}; }
int AttrMgr::GetCritDmg(const Avatar&) const { return {}; }
int AttrMgr::GetGarrisonParam(int) const { return {}; }
int AttrMgr::GetArmorReduceRate(const Avatar&) const { return {}; }
int AttrMgr::GetParRate(const Avatar&) const { return {}; }
int AttrMgr::GetRestraintDmgRate(const Avatar&, bool&) const { return {}; }
int AttrMgr::GetMagicDamageRate(int, const Avatar*, int, std::string_view) const { return {}; }
int AttrMgr::GetElementResRate(int, const Avatar&, int, std::string_view) const { return {}; }
int AttrMgr::GetDamageRate(const Avatar&, const DamageRateAsk&, bool&) const { return {}; }
int AttrMgr::GetDamageRateNoTarget(const DamageRateAsk&, bool&) const { return {}; }
std::int64_t AttrMgr::GetExtDmgValue(int, const Avatar&, bool, std::string_view) const { return {}; }
int AttrMgr::GetShieldHpRate(const Avatar&, const Avatar&, int, int) const { return {}; }
int AttrMgr::GetElementResRate(const Battle&, int, int) { return {}; }
int AttrMgr::GetPointedElementRate(const Battle&, int, int) { return {}; }
std::int64_t AttrMgr::GetAtkScoreValue(int) const { return {}; }
std::int64_t AttrMgr::GetDefScoreValue(int) const { return {}; }
void AttrMgr::InitConfigs() {}
void AttrMgr::SetupEquipAttrs(const EquipInfoData&, bool) {}

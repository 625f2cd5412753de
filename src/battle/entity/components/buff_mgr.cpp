#include "battle/entity/components/buff_mgr.h"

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

BuffMgr::BuffMgr(IEntity& owner) : owner_(owner) {}
BuffMgr::~BuffMgr() = default;
int BuffMgr::SetupBuff(IEntity*, std::string_view, ILogicBase*) { return {}; }
int BuffMgr::SetupBuffWithData(IEntity*, const BehaviourData&, ILogicBase*) { return {}; }
void BuffMgr::Update() {}
void BuffMgr::RemoveBuffByUid(int) {}
void BuffMgr::RemoveBuffByUids(std::span<const int>) {}
void BuffMgr::RemoveByKeyword(std::string_view, std::string_view) {}
void BuffMgr::RemoveStackTimesByKeyword(std::string_view, std::string_view, int) {}
void BuffMgr::RemoveStackTimesByUids(std::span<const int>, int) {}
void BuffMgr::RemoveInBattleBuffs(const ILogicBase&, bool) {}
void BuffMgr::RemoveServantBuffs(bool) {}
void BuffMgr::RemoveFromSourceId(int, bool, bool) {}
void BuffMgr::RemoveFromSrcUid(int, bool) {}
void BuffMgr::CleanModifyBuffs() {}
void BuffMgr::Dispose(bool) {}
BaseBehaviour* BuffMgr::GetBuffByUid(int) const { return {}; }
BaseBehaviour* BuffMgr::GetBuffByName(std::string_view, BehaviourKind) const { return {}; }
BaseBehaviour* BuffMgr::GetBuffByKeyword(std::string_view) const { return {}; }
void BuffMgr::GetBuffsByType(BehaviourKind, List<BaseBehaviour*>&) const {}
bool BuffMgr::HasBuffType(BehaviourKind) const { return {}; }
bool BuffMgr::HasFunctionType(ResistanceStateType) const { return {}; }
bool BuffMgr::IsImmuneState(ResistanceStateType) const { return {}; }
std::int64_t BuffMgr::ConvertDmg(std::int64_t damage, IEntity&, const BuffFilterDmgTypeData&) { return damage; }
std::int64_t BuffMgr::FilterDmg(std::int64_t damage, IEntity&, const BuffFilterDmgTypeData&) { return damage; }
bool BuffMgr::IsDamageImmune(const DamageTypeData&) { return {}; }
std::int64_t BuffMgr::IsInFatalDmgState() { return {}; }
std::int64_t BuffMgr::GetShieldIncDmDatas(const DamageTypeData&, int) { return {}; }
std::int64_t BuffMgr::ConvertAfterDmgData(const DamageTypeData&, int) { return {}; }
std::int64_t BuffMgr::GetDamageExtraDmgData(std::int64_t, std::string_view, bool) { return {}; }
Fixed BuffMgr::GetAngleBundle() const { return {}; }

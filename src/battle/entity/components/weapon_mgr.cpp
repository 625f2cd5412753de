#include "battle/entity/components/weapon_mgr.h"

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

WeaponMgr::WeaponMgr(Avatar& owner) : owner_(owner) {}
WeaponMgr::~WeaponMgr() = default;
void WeaponMgr::Init(const AvatarData&) {}
void WeaponMgr::SetupMonsterWeapon(std::string_view) {}
Weapon* WeaponMgr::GetWeaponByServerId(std::uint64_t) const { return {}; }
Weapon* WeaponMgr::GetWeaponByItemId(int) const { return {}; }
int WeaponMgr::GetCurWeaponId() const { return {}; }
Weapon* WeaponMgr::ChangeWeapon(std::uint64_t) { return {}; }
void WeaponMgr::SetupCurWeapon() {}
void WeaponMgr::ChangeToDefaultWeapon() {}
void WeaponMgr::SetupServantDatas(std::span<const BattleServantData>) {}
void WeaponMgr::SetupWeaponPartDatas(std::span<const BattleEquipPartData>) {}
void WeaponMgr::SetupWeaponRuneDatas(std::span<const BattleWeaponRuneData>) {}
void WeaponMgr::ReloadActiveWeaponSpells() {}
void WeaponMgr::SetupWeaponServantBigSpell() {}
void WeaponMgr::SetupAnyActiveSpells() {}
bool WeaponMgr::ClickTrigger() { return {}; }
bool WeaponMgr::Trigger() { return {}; }
void WeaponMgr::AutoTrigger() {}
void WeaponMgr::ResumeAction() {}
void WeaponMgr::Reload() {}
void WeaponMgr::ForceReload() {}
void WeaponMgr::ForceResetWeaponBullets() {}
void WeaponMgr::EnterDodgeState() {}
void WeaponMgr::Update() {}
void WeaponMgr::EnterDead() {}
void WeaponMgr::Dispose() {}

#include "battle/entity/hero.h"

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
#include "battle/entity/player_ctrl.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/path/path_finder_mgr.h"

Hero::Hero(Battle& battle)
    : Avatar(battle, EntityType::ET_PLAYER, {EntityType::ET_PLAYER, EntityType::ET_NPC, EntityType::ET_PLAYER_NPC}) {}
Hero::~Hero() = default;
void Hero::Update() {}
int Hero::GetSpeed() const { return {}; }
bool Hero::IsInJoyControlState() const { return {}; }
void Hero::RunDeadLogic() {}
void Hero::Dispose() {}
void Hero::DodgeAction(Vec2) {}
void Hero::EndDodgeAction() {}
int Hero::GetDodgeChargeMaxTimes() const { return {}; }
int Hero::GetDodgeChargeTime() const { return {}; }
void Hero::ChangeDodgeAttrs(int, int, int) {}
void Hero::SetupRevDmgTime() {}
Fixed Hero::GetInvisbleTime() const { return {}; }
void Hero::ClickDown() {}
void Hero::ClickUp() {}
void Hero::ServantTransformModel() {}
void Hero::ResumeServantModel(const BattleServantData&) {}
bool Hero::IsInServantState() const { return {}; }
void Hero::AddServantEnergy(int, int) {}
void Hero::ClearServantEnergy(int) {}
int Hero::GetServantEnergy(int) const { return {}; }
bool Hero::IsServantEnergyFull(int) const { return {}; }
void Hero::AddSpellEnergy(int, int) {}
void Hero::AddSpellAttrData(int, int, int, bool) {}
void Hero::AddTransferEnergyData(int, int, bool) {}
void Hero::AddElementEnergyData(int, int, bool) {}
void Hero::InitComponents() {}
void Hero::RemoveRefences() {}
void Hero::RevDmgFixed(DamageTypeData&) {}
void Hero::PlayHitAction(bool) {}
int Hero::EnergyRate::Rate() const { return {}; }
void Hero::EnergyRate::Change(int, int, bool) {}
void Hero::UpdateDodgeCharge() {}
void Hero::UpdateRush() {}
void Hero::UpdateInvisble() {}

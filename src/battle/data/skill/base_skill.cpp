#include "battle/data/skill/base_skill.h"

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/entity/avatar.h"

BaseSkill::BaseSkill(Battle& battle, Avatar& owner) : ILogicBase(battle, &owner), uid_(battle.NextSkillId()) {}
BaseSkill::~BaseSkill() = default;
bool BaseSkill::Init(int) { return {}; }
bool BaseSkill::InitByUnitData(int, const SkillUnitData&) { return {}; }
void BaseSkill::Dispose() {}
void BaseSkill::Trigger(Vec2, bool, bool) {}
void BaseSkill::TriggerAuto(Vec2, bool, bool) {}
void BaseSkill::Update() {}
void BaseSkill::ForceEnd(bool, bool) {}
void BaseSkill::EnterDead() {}
void BaseSkill::RemoveAllSkillEffect() {}
bool BaseSkill::IsPassive() const { return {}; }
bool BaseSkill::IsReady() const { return {}; }
bool BaseSkill::IsMultipleSpellReady() const { return {}; }
bool BaseSkill::IsInCastCd() const { return {}; }
int BaseSkill::GetStorageTimes() const { return {}; }
int BaseSkill::GetCastCoolDown() const { return {}; }
void BaseSkill::ForceSetCastTime(bool) {}
void BaseSkill::AddSpellStorageTimes(int) {}
void BaseSkill::ClearCd() {}
int BaseSkill::GetCostEnergy() const { return {}; }
bool BaseSkill::IsCostEnergyEnough() const { return {}; }
bool BaseSkill::IsSpellEnergyFull() const { return {}; }
void BaseSkill::AddSpellEnergy(int) {}
DamageAnswer BaseSkill::GetDmgRate(IEntity&, const DamageRequest&) { return {}; }
std::int64_t BaseSkill::GetWeaponAtkValue(std::int64_t) { return {}; }
int BaseSkill::GetLogicElementType() const { return {}; }
int BaseSkill::GetBaseLogicId() const { return {}; }
ConfigRow BaseSkill::GetConfigRow() const { return {}; }
Vec2 BaseSkill::GetBaseDir(Vec2) const { return {}; }
bool BaseSkill::SetupMuzzleEffect(std::string_view) { return {}; }
void BaseSkill::SetState(State) {}
void BaseSkill::NormalTrigger(Vec2, bool, bool) {}

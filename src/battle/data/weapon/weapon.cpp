#include "battle/data/weapon/weapon.h"

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/entity/avatar.h"

Weapon::Weapon(Battle& battle, Avatar& owner) : ILogicBase(battle, &owner) {}
Weapon::~Weapon() = default;
bool Weapon::Init(const EquipInfoData&) { return {}; }
bool Weapon::Init(std::string_view) { return {}; }
void Weapon::Dispose() {}
bool Weapon::ClickTrigger() { return {}; }
void Weapon::Trigger(Vec2, bool, bool) {}
void Weapon::Update() {}
bool Weapon::IsReady() const { return {}; }
bool Weapon::IsMultiMuzzle() const { return {}; }
void Weapon::ResumeWeaponAnimation(bool) {}
void Weapon::EnterDodgeState() {}
void Weapon::GetOtherMuzzles(List<Counted<BaseMuzzle>>&) {}
int Weapon::UseBulletCount(int) { return {}; }
void Weapon::Reload() {}
void Weapon::ForceReload() {}
void Weapon::AutoReload() {}
bool Weapon::IsReloadTimeZero() const { return {}; }
bool Weapon::IsBulletEmpty(int) const { return {}; }
bool Weapon::IsBulletFull() const { return {}; }
int Weapon::AutoAddBulletCount(int, int, int, bool) { return {}; }
int Weapon::ManualAddBulletCount(int, int, int, bool) { return {}; }
BulletColorType Weapon::GetColorType() const { return {}; }
void Weapon::SwitchIn() {}
void Weapon::SwitchOut() {}
void Weapon::ReloadWeaponSpells() {}
void Weapon::ActiveAnyWeaponSkills() {}
DamageAnswer Weapon::GetDmgRate(IEntity&, const DamageRequest&) { return {}; }
std::int64_t Weapon::GetWeaponAtkValue(std::int64_t) { return {}; }
int Weapon::GetFinalDmgType() const { return {}; }
int Weapon::GetLogicElementType() const { return {}; }
int Weapon::GetWeaponPosition() const { return {}; }
Fixed Weapon::GetBackForce() const { return {}; }
void Weapon::OnBulletCollision(BaseBullet&, const PCollision2DData&) {}
void Weapon::SetupExtraAttrs(bool, std::span<const AttrData>) {}
std::string_view Weapon::GetWeaponType() const { return {}; }
ConfigRow Weapon::GetConfigRow() const { return {}; }
bool Weapon::IsSteadyBuff(int) const { return {}; }
Fixed Weapon::GetInterval() const { return {}; }
bool Weapon::IsInReload() const { return {}; }
Vec2 Weapon::GetBaseDir(Vec2) const { return {}; }
void Weapon::PlayAnimation(std::string_view) {}
void Weapon::TriggerAnimationParam(std::string_view) {}
bool Weapon::SetupMuzzleEffect(std::string_view) { return {}; }
int Weapon::GetRandomDirValue() { return {}; }
bool Weapon::ParseUnitData(std::string_view) { return {}; }
void Weapon::SendShotMsg() {}

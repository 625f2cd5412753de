#include "battle/bullet/base_surrounder.h"

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"

BaseSurrounder::BaseSurrounder(Battle& battle) : IEntity(battle, EntityType::ET_SURROUNDER) {}
BaseSurrounder::~BaseSurrounder() = default;
void BaseSurrounder::Init(IEntity&, const SurrounderUnitData&, ILogicBase*) {}
void BaseSurrounder::SetupStartAngle(Fixed, Vec2, Vec2) {}
Avatar* BaseSurrounder::GetLogicOwner() const { return {}; }
Vec2 BaseSurrounder::GetForward() const { return {}; }
void BaseSurrounder::Update() {}
void BaseSurrounder::RunDeadLogic() {}
void BaseSurrounder::Dispose() {}
bool BaseSurrounder::RevDmg(DamageTypeData&, Vec2) { return {}; }
IEntity* BaseSurrounder::GetTarget() { return {}; }
void BaseSurrounder::OnCollisionOccur(PCollision2DData&) {}
bool BaseSurrounder::IsCollisionEffect(const IEntity&) const { return {}; }
void BaseSurrounder::Follow() {}
void BaseSurrounder::OnDestroySwitchWeapon(const UpdateWeaponMsg&) {}

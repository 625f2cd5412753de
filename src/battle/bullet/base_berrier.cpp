/*
 * An entity of the barrier type that does nothing: its methods have empty bodies or return null,
 * false or 0. Setup stores nothing, and damage and contacts leave no trace.
 */
#include "battle/bullet/base_berrier.h"

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"

// Passes the same entity type as BaseBarrier, so that type alone doesn't tell the two apart.
BaseBerrier::BaseBerrier(Battle& battle) : IEntity(battle, EntityType::ET_BARRIER) {}
BaseBerrier::~BaseBerrier() = default;
void BaseBerrier::Init(IEntity&, const BerrierUnitData&, ILogicBase*) {}
void BaseBerrier::SetupStartRotation(Vec2) {}
Avatar* BaseBerrier::GetLogicOwner() const { return {}; }
bool BaseBerrier::IsInDestroyState(EntityType, EntityType) const { return {}; }
ParamModifyMgr* BaseBerrier::GetParamModifyMgr() { return {}; }
void BaseBerrier::Update() {}
void BaseBerrier::RunDeadLogic() {}
void BaseBerrier::Dispose() {}
// False on every hit, whereas BaseBarrier returns true while it lives.
bool BaseBerrier::RevDmg(DamageTypeData&, Vec2) { return {}; }
int BaseBerrier::GetElementType() const { return {}; }
void BaseBerrier::OnCollisionOccur(PCollision2DData&) {}
bool BaseBerrier::IsCollisionEffect(const IEntity&) const { return {}; }
void BaseBerrier::Follow() {}
void BaseBerrier::OnAvatarDeadMsg(const AvatarDeadMsg&) {}

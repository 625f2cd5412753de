#include "battle/bullet/base_bullet.h"

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"

BaseBullet::BaseBullet(Battle& battle) : IEntity(battle, EntityType::ET_BULLET) {}
BaseBullet::~BaseBullet() = default;
void BaseBullet::Init(IEntity&, const BulletUnitData&, ILogicBase*) {}
void BaseBullet::SetupCallBack(BaseMuzzle*) {}
void BaseBullet::SetupOriginDirection(Vec2) {}
void BaseBullet::SetupTarget(Avatar*) {}
void BaseBullet::Trigger() {}
void BaseBullet::Update() {}
void BaseBullet::SetState(State) {}
void BaseBullet::SetupEndState() {}
void BaseBullet::ForceToDead() {}
bool BaseBullet::IsDead() const { return {}; }
void BaseBullet::RunDeadLogic() {}
void BaseBullet::Dispose() {}
void BaseBullet::ForceMove(Vec2, Fixed) {}
int BaseBullet::GetSpeed() const { return {}; }
std::unique_ptr<BaseMover> BaseBullet::ChangeMover(std::unique_ptr<BaseMover>) { return {}; }
EntityType BaseBullet::logicEntityType() const { return {}; }
ParamModifyMgr* BaseBullet::GetParamModifyMgr() { return {}; }
Avatar* BaseBullet::realOwnerAvatar() const { return {}; }
IEntity* BaseBullet::GetTarget() { return {}; }
void BaseBullet::ChangeCampTypes(CampSet, IEntity*, ILogicBase*, EntityType) {}
void BaseBullet::SetupExtraAttributes(std::span<const AttrData>) {}
bool BaseBullet::CollisionAddEnergy() const { return {}; }
void BaseBullet::OnCollisionOccur(PCollision2DData&) {}
void BaseBullet::OnCollisionEnter(PCollision2DData&) {}
bool BaseBullet::IsCollisionEffect(const IEntity&) const { return {}; }
void BaseBullet::SetupWallPos() {}
void BaseBullet::OnStart() {}
void BaseBullet::InRun() {}
void BaseBullet::OnMove() {}
void BaseBullet::OnEnd() {}
bool BaseBullet::IsRunBulletEnd() { return {}; }
bool BaseBullet::IsBulletEnd() { return {}; }
void BaseBullet::TakeEffect() {}
void BaseBullet::CheckCollisionDestroyState(PCollision2DData&) {}
void BaseBullet::SetupEffects(const EffectUnitData*, Records<EffectUnitData>, std::string_view, IEntity&,
                              const EffectOtherParam&) {}
void BaseBullet::SetupMovers() {}
void BaseBullet::OnUpdateWeaponMsg(const UpdateWeaponMsg&) {}
void BaseBullet::OnAvatarDeadMsg(const AvatarDeadMsg&) {}
Counted<BaseBullet> MakeBullet(Battle&, BulletKind) { return {}; }

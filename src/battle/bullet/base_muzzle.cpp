#include "battle/bullet/base_muzzle.h"

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"

BaseMuzzle::BaseMuzzle(Battle& battle, ILogicBase* logic) : battle_(battle), logic_(logic) {}
BaseMuzzle::~BaseMuzzle() = default;
void BaseMuzzle::Init(IEntity&, const AbilityData&, bool) {}
int BaseMuzzle::StartTrigger() { return {}; }
void BaseMuzzle::Update() {}
void BaseMuzzle::Dispose(bool) {}
Vec2 BaseMuzzle::GetOriginPos() { return {}; }
Vec2 BaseMuzzle::GetOriginQuaternion(Vec2) { return {}; }
void BaseMuzzle::BulletCollision(BaseBullet&, const PCollision2DData&) {}
void BaseMuzzle::BulletEnd(BaseBullet&) {}
void BaseMuzzle::OnStart() {}
void BaseMuzzle::InStart() {}
void BaseMuzzle::OnRun() {}
void BaseMuzzle::OnEnd() {}
void BaseMuzzle::TakeEffect() {}
void BaseMuzzle::SetState(State) {}
BaseBullet* BaseMuzzle::SendBulletEntities(Vec2, Vec2) { return {}; }
void BaseMuzzle::SetupBehaviours() {}
void BaseMuzzle::SetupEffects() {}
int BaseMuzzle::UseBulletCount(int) { return {}; }
Counted<BaseMuzzle> MakeMuzzle(Battle&, ILogicBase*, IEntity&, const AbilityData&, bool) { return {}; }
Counted<BaseMuzzle> MakeMuzzle(Battle&, ILogicBase*, IEntity&, std::string_view, bool) { return {}; }

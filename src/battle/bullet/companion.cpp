#include "battle/bullet/companion.h"

#include "battle/battle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"

Companion::Companion(Battle& battle, EntityType type) : IEntity(battle, type) {}
Companion::~Companion() = default;

void Companion::Setup(IEntity& sender, ILogicBase* logic, std::string_view rotateSpeeds) {
  sender_ = &sender;
  logic_ = logic;
  buffMgr = std::make_unique<BuffMgr>(*this);
  effectMgr = std::make_unique<EffectMgr>(*this);
  createTime_ = battle.frameCount();
  orbit_.Setup(rotateSpeeds, createTime_);
}

IEntity* Companion::GetLogicOwner() const {
  if (logic_) return logic_->GetOwner();
  return sender_;
}

void Companion::Update() {
  effectMgr->Update();
  buffMgr->Update();
  const int limit = LifeTime();
  if (limit >= 1 && !isDead_ && battle.frameCount() - createTime_ >= limit) RunDeadLogic();
  if (const Avatar* creator = Creator()) Follow(*creator);
}

bool Companion::TakeHit(int hits) {
  const int left = hits - ++hitsTaken_;
  body.SetupAnimatorParam("hpState", Fixed(left * 1000 / hits) / 1000);
  if (left <= 0) RunDeadLogic();
  return true;
}

void Companion::RunDeadLogic() {
  if (isDead_) return;
  isDead_ = true;
  body.EnterDead();
  subscriptions_.clear();
}

void Companion::Dispose() {
  buffMgr->Dispose(true);
  effectMgr->Dispose();
  subscriptions_.clear();
}

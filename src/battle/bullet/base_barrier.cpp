/*
 * Runs a barrier from its record: where it stands, which bullets it stops, what it can endure and
 * what its contacts set off. Init prepares the blocking rules and hit points that Stops and RevDmg
 * use later. Contacts take a separate path: OnCollisionOccur notes who touched the barrier, then
 * starts the effects whose target rule fits.
 */
#include "battle/bullet/base_barrier.h"

#include <algorithm>

#include "base/integer.h"
#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/effect/effect_starter.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/shared_reader.h"

BaseBarrier::BaseBarrier(Battle& battle) : Companion(battle, EntityType::ET_BARRIER) {}
BaseBarrier::~BaseBarrier() = default;

void BaseBarrier::Init(IEntity& sender, const BarrierUnitData& record, ILogicBase* logic) {
  // The reader comes first, since Setup and everything after it take their values from it.
  data_ = GetSharedReader(&sender, record, logic);
  Setup(sender, logic, data_->barrierRotateSpeed());

  const auto block = [&](const EffectUnitData* rule) {
    // Rules that give no usable search are dropped here, so Stops can ask each stored one without
    // a test.
    if (TargetSearch search(rule, {*this, sender_, logic_}); search) blocking_.push_back(search);
  };
  block(data_->barrierObstruct());
  for (const EffectUnitData* rule : data_->barrierCollisionDestroy_Array()) block(rule);

  if (const Avatar* creator = Creator()) {
    // A share in thousandths of the creator's health at this moment: 300 of 20000 gives 6000.
    // Later changes to the creator don't reach it.
    hp_ = maxHp_ = data_->barrierHp_Percent() * creator->attrMgr->GetAttrValue(AttrType::AT_HP) / 1000;
  }
  if (data_->barrierHp_Follow_Creator() == 1) {
    subscriptions_.push_back(battle.bus.Listen(this, &BaseBarrier::OnAvatarDeadMsg));
  }
}

void BaseBarrier::SetupStartRotation(Vec2 right) {
  if (data_->barrierFaceLock() == 0) SetupRotation(right);
}

// Copies from the sender on each call, so callers see the sender's present values. With no sender,
// or none to copy, the barrier's own manager is returned as it is.
ParamModifyMgr* BaseBarrier::GetParamModifyMgr() {
  if (const ParamModifyMgr* theirs = sender_ ? sender_->GetParamModifyMgr() : nullptr) {
    paramModifyMgr_.CopyFromOtherMgr(*theirs);
  }
  return &paramModifyMgr_;
}

// A recorded 0 takes the element of the logic, while 7 stands for no element and comes out as 0.
int BaseBarrier::GetElementType() const {
  constexpr int kNone = 7;
  const int element = data_->barrierElement();
  if (element == 0) return logic_ ? logic_->GetLogicElementType() : 0;
  return element == kNone ? 0 : element;
}

// It stays before its creator and turns with him, or goes round him.
void BaseBarrier::Follow(const Avatar& creator) {
  if (!data_->barrierFollow()) return;
  const Vec2 center = creator.GetPosition();
  // The negative radius marks the first call, which keeps the distance and direction from the
  // creator. A barrier that starts 3 away stays 3 away.
  if (followRadius_ < 0) {
    startDir_ = GetPosition() - center;
    followRadius_ = startDir_.Magnitude();
  }
  Vec2 direction = startDir_;
  if (data_->barrierFaceLock() != 1) {
    // The orbit turns the starting direction; when it makes no step, the creator's facing is used.
    // A locked barrier skips this and keeps its first offset.
    direction = orbit_.Step(battle.frameCount()) ? startDir_.Turned(orbit_.angle()) : creator.GetForward();
    SetupRotation(direction.Normalized());
  }
  SetupPosition(center + direction.Normalized() * followRadius_);
}

bool BaseBarrier::RevDmg(DamageTypeData& damage, Vec2 hitPos) {
  if (IsDead()) return false;
  // With a number of hits in the record, the size of the damage doesn't matter and hp_ stays
  // untouched.
  if (const int hits = data_->barrierHp_Times(); hits >= 1) return TakeHit(hits);
  // Stopping at 0 lets the test for death below be an exact comparison.
  hp_ = std::max<std::int64_t>(hp_ - damage.revDmg, 0);
  body.ShowGuiNum(damage, hitPos, -1);
  // The animator gets the share that is left: 750 of 3000 gives 250, then 0.25.
  body.SetupAnimatorParam("hpState", Fixed(Div(hp_ * 1000, maxHp_)) / 1000);
  if (hp_ == 0) RunDeadLogic();
  return true;
}

void BaseBarrier::Dispose() {
  Companion::Dispose();
  lastContact_ = nullptr;
}

void BaseBarrier::OnAvatarDeadMsg(const AvatarDeadMsg& message) {
  // The first test matters when there is no creator: an empty message would otherwise match it.
  if (message.entity && message.entity == Creator()) RunDeadLogic();
}

// ----- Contacts -----

bool BaseBarrier::Stops(EntityType type, EntityType camp) const {
  return std::any_of(blocking_.begin(), blocking_.end(),
                     [&](const TargetSearch& rule) { return rule.IsMatchTarget(type, camp); });
}

void BaseBarrier::OnCollisionOccur(PCollision2DData& data) {
  if (IsDead() || !data.avatar) return;
  if (data.collisionType == EntityType::ET_BULLET) {
    const auto* bullet = dynamic_cast<const BaseBullet*>(data.avatar);
    // Bullets that can't be attacked, or whose real owner is the sender, set nothing off.
    if (!bullet || !bullet->canBeAtk() || bullet->realOwnerAvatar() == sender_) return;
  }
  // Set before any effects start, because their filter compares this type too.
  data.realCollisionType = data.avatar->logicEntityType();
  lastContact_ = data.avatar;
  StartCollisionEffects(data_->barrierCollisionEffect(), data);
  for (const BarrierCollisionData* record : data_->barrierCollisionEffect_Array()) {
    StartCollisionEffects(data_->Nested(record), data);
  }
}

void BaseBarrier::StartCollisionEffects(const BarrierCollisionDataReader* rule, const PCollision2DData& data) {
  if (!rule) return;
  const TargetSearch filter(rule->barrierCollisionEffect_Target(), {*this, sender_, logic_});
  if (!filter || !filter.IsMatchTarget(data.collisionType, data.realCollisionType)) return;
  const EffectOtherParam params{.dir = kRight2, .hitPos = data.collisionPos};
  // Holds a pointer to params, which therefore has to outlive it in this scope.
  const EffectStarter effects{this, logic_, &params};
  effects.Start(*data.avatar, rule->effects());
}

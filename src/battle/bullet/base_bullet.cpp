#include "battle/bullet/base_bullet.h"

#include <algorithm>

#include "battle/battle.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/data/unit_data.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/shared_reader.h"
#include "battle/flow/collision/collision_manager.h"

BaseBullet::BaseBullet(Battle& battle) : IEntity(battle, EntityType::ET_BULLET) {}
BaseBullet::~BaseBullet() = default;

void BaseBullet::Init(IEntity& sender, const BulletUnitData& record, ILogicBase* logic) {
  owner_ = &sender;
  logic_ = logic;
  data_ = GetSharedReader(&sender, record, logic);
  buffMgr = std::make_unique<BuffMgr>(*this);
  effectMgr = std::make_unique<EffectMgr>(*this);
  // The effects that the bullet sends find its reader here.
  paramModifyMgr_.ModifyDatas(data_.get(), logic ? logic->GetWeaponType() : Keywords());
  battle.collisions->RegisterBulletEntity(*this);
  SetupCollisionRules();
  if (record.bulletDestroySwitchWeapon == 1) {
    subscriptions_.push_back(battle.bus.Listen(this, &BaseBullet::OnUpdateWeaponMsg));
  }
  if (record.bulletDestroyOwnerDead == 1) {
    subscriptions_.push_back(battle.bus.Listen(this, &BaseBullet::OnAvatarDeadMsg));
  }
}

void BaseBullet::SetupCallBack(BaseMuzzle* muzzle) { muzzle_ = muzzle; }

void BaseBullet::SetupOriginDirection(Vec2 direction) {
  dir_ = direction;
  SetupRotation(data_->bulletRotation() == 1 ? kRight2 : direction.Normalized());
}

void BaseBullet::SetupTarget(Avatar* target) {
  for (const auto& mover : movers_) mover->SetupTarget(target);
  target_ = target;
}

void BaseBullet::Trigger() {
  if (phase_ != Phase::kNone) return;
  phase_ = Phase::kBegun;
  SetupMovers();
  SetupStartTime();
  Begin();
}

// ----- Life -----

void BaseBullet::Update() {
  TrimContacts();  // before it moves: whom it passes now is found after this step, and is hit once
  if (phase_ == Phase::kBegun) {
    phase_ = Phase::kRunning;
    startMoveTime_ = battle.frameCount();
  } else if (phase_ == Phase::kRunning && !isSpent_) {
    Frame();
  } else if (phase_ == Phase::kRunning && !inCollisionTrigger_) {
    Finish();
  }
  effectMgr->Update();
  buffMgr->Update();
}

void BaseBullet::SetupStartTime() {
  startTime_ = battle.frameCount();
  originPosition_ = GetPosition();
}

void BaseBullet::Frame() {
  isSpent_ = MeetsEndRules(kHalf);
  if (isSpent_) return;
  OnMove();
  StartEffects();
}

void BaseBullet::Finish(bool atOnce) {
  if (HasEnded() && (!atOnce || IsDead())) return;
  phase_ = Phase::kOver;
  const int wait = atOnce ? 0 : std::max(data_->bulletWaitEndTime(), 0);
  body.EnterDead();
  buffMgr->Dispose(wait == 0);
  if (wait == 0) effectMgr->Dispose();
  leaveTime_ = battle.frameCount() + wait;
  if (canBeAtk()) battle.collisions->RemoveDeadAvatar(*this);
  End();
  if (muzzle_) muzzle_->BulletEnd(*this);
}

bool BaseBullet::IsDead() const { return battle.frameCount() >= leaveTime_; }

void BaseBullet::Dispose() {
  buffMgr->Dispose(true);
  effectMgr->Dispose();
  subscriptions_.clear();
  if (muzzle_ && !HasEnded()) muzzle_->BulletEnd(*this);  // the whole battle may end before it
}

void BaseBullet::OnUpdateWeaponMsg(const UpdateWeaponMsg& message) {
  if (message.entity && message.entity == realOwnerAvatar()) Finish();
}

void BaseBullet::OnAvatarDeadMsg(const AvatarDeadMsg& message) {
  if (message.entity && message.entity == realOwnerAvatar()) Finish();
}

// ----- Flight -----

void BaseBullet::SetupMovers() {
  const auto add = [&](const MoverUnitData& record) { movers_.push_back(MakeMover(record, *this)); };
  battle.unitData->ForEach(data_->movers(), add);
  if (movers_.empty()) add(kEmpty<MoverUnitData>);
}

BaseBullet::Steering BaseBullet::AskMovers(Vec2& direction) {
  Steering steering{data_->bulletSpeed(), false};
  const Fixed moveTime = battle.frameCount() - startMoveTime_;
  for (const auto& mover : movers_) {
    direction = mover->Update(direction, dir_);
    steering.speed = mover->ModifySpeed(steering.speed, moveTime);
    steering.turns = steering.turns || mover->IsUpdateDirection();
  }
  return steering;
}

void BaseBullet::OnMove() {
  Vec2 direction = GetPosition();
  const Steering steering = AskMovers(direction);
  if (steering.turns) dir_ = direction;
  direction = heading_.Normalized(direction);
  if (data_->bulletRotation() == 0) SetupRotation(direction);
  Move(StopAtDestroyDistance(direction * (steering.speed / kOneAFrame)));
}

// The last step is cut so that it ends on the distance, and what that starts, starts now. It starts again a frame
// later, when the end rule finds the bullet there; data counts on both.
Vec2 BaseBullet::StopAtDestroyDistance(Vec2 step) {
  const BUDestroyRuleDataReader* rule = data_->bulletDestroy();
  const int limit = rule ? rule->bulletDestroy_Distance() : 0;
  if (limit <= 0) return step;
  const Fixed left = limit - Distance(originPosition_, GetPosition() + step) * 1000;
  if (left > kHalf) return step;
  if (left < 0) step = dir_.Normalized() * ((limit - Distance(originPosition_, GetPosition()) * 1000) / 1000);
  StartDistanceEffects();
  return step;
}

int BaseBullet::GetSpeed() const {
  const int speed = data_->bulletSpeed();
  return speed < 1 ? 10000 : speed;
}

void BaseBullet::ChangeMover(std::unique_ptr<BaseMover> mover) {
  for (std::size_t i = movers_.size(); i-- > 0 && !mover->replaced_;) {
    if (movers_[i]->moverTypeName() != mover->moverTypeName()) continue;
    mover->replaced_ = std::move(movers_[i]);
    movers_.erase(movers_.begin() + std::ptrdiff_t(i));
  }
  movers_.push_back(std::move(mover));
}

void BaseBullet::RemoveMover(const BaseMover& mover) {
  for (std::size_t i = 0; i < movers_.size(); ++i) {
    std::unique_ptr<BaseMover>* place = &movers_[i];
    while (*place && place->get() != &mover) place = &(*place)->replaced_;
    if (!*place) continue;
    std::unique_ptr<BaseMover> replaced = std::move((*place)->replaced_);
    if (place != &movers_[i]) {  // replaced in its turn: who did so leaves the place to the one before
      *place = std::move(replaced);
      return;
    }
    movers_.erase(movers_.begin() + std::ptrdiff_t(i));
    if (replaced) movers_.push_back(std::move(replaced));
    return;
  }
}

// ----- Effects and end rules -----

void BaseBullet::StartEffects() {
  const BUEffectDataReader* effects = data_->bulletEffect();
  if (!effects) return;
  if (const auto* at = isDistanceTake_ ? nullptr : effects->bulletEffect_Distance();
      at && Distance(originPosition_, GetPosition()) * 1000 >= at->bulletEffect_Distance_Value()) {
    isDistanceTake_ = true;
    Start(at->effects(), *this, ParamsAt({}));
  }
  if (const auto* at = isTimeTake_ ? nullptr : effects->bulletEffect_Time();
      at && battle.frameCount() - startTime_ >= at->bulletEffect_Time_Value()) {
    TakeTimeEffects();
  }
}

int BaseBullet::TakeTimeEffects() {
  isTimeTake_ = true;
  const auto& at = *data_->bulletEffect()->bulletEffect_Time();
  return Start(at.effects(), *this, ParamsAt({}));
}

// Both rules are asked each time, so both may start their effects in one frame.
bool BaseBullet::MeetsEndRules(Fixed tolerance) {
  const bool isFar = IsAtDestroyDistance(tolerance), isOld = IsAtDestroyTime();
  if (isFar) StartDistanceEffects();
  if (isOld) StartTimeEffects();
  return isFar || isOld;
}

bool BaseBullet::IsAtDestroyDistance(Fixed tolerance) const {
  const BUDestroyRuleDataReader* rule = data_->bulletDestroy();
  const int limit = rule ? rule->bulletDestroy_Distance() : 0;
  return limit > 0 && limit - Distance(originPosition_, GetPosition()) * 1000 <= tolerance;
}

bool BaseBullet::IsAtDestroyTime() const {
  const BUDestroyRuleDataReader* rule = data_->bulletDestroy();
  const int limit = rule ? rule->bulletDestroy_Time() : 0;
  return limit > 0 && battle.frameCount() - startTime_ >= limit;
}

void BaseBullet::StartDistanceEffects() {
  const auto& rule = *data_->bulletDestroy();
  if (owner_) {
    Start(rule.distanceEffects(), *owner_, ParamsAt({}));
  }
}

void BaseBullet::StartTimeEffects() {
  const auto& rule = *data_->bulletDestroy();
  if (owner_) {
    Start(rule.timeEffects(), *owner_, ParamsAt({}));
  }
}

int BaseBullet::Start(const Named<EffectUnitData>& effects, IEntity& target, const EffectOtherParam& params) {
  int last = -1;
  if (!target.effectMgr) return last;
  const auto start = [&](const EffectUnitData& effect) {
    last = target.effectMgr->SetupEffectWithData(this, effect, logic_, &params);
  };
  battle.unitData->ForEach(effects.Inline(), [&](const EffectUnitData& effect) {
    if (effect.kind != EffectKind::effectBounce) start(effect);
  });
  battle.unitData->ForEach(effects.Documents(), start);
  return last;
}

// ----- Whose it is -----

EntityType BaseBullet::logicEntityType() const {
  const Avatar* avatar = realOwnerAvatar();
  return avatar ? avatar->logicEntityType() : IEntity::logicEntityType();
}

Avatar* BaseBullet::realOwnerAvatar() const { return logic_ ? logic_->GetOwner() : nullptr; }

ParamModifyMgr* BaseBullet::GetParamModifyMgr() {
  Avatar* avatar = realOwnerAvatar();
  if (const ParamModifyMgr* theirs = avatar ? avatar->GetParamModifyMgr() : nullptr) {
    paramModifyMgr_.CopyFromOtherMgr(*theirs);
  }
  return &paramModifyMgr_;
}

IEntity* BaseBullet::GetTarget() {
  if (target_) return target_;
  return owner_ ? owner_->GetTarget() : nullptr;
}

void BaseBullet::ChangeCampTypes(CampSet camps, IEntity* entity, ILogicBase* logic, EntityType) {
  if (data_->bulletCanBeChangeCamp() == 1) return;
  owner_ = entity;
  logic_ = logic;
  SetupSameCamps(camps);
  SetupCollisionRules();
  SetupStartTime();
}

void BaseBullet::SetupExtraAttributes(std::span<const AttrData> attrs) {
  extraAttrs_.insert(extraAttrs_.end(), attrs.begin(), attrs.end());
}

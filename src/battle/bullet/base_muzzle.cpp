#include "battle/bullet/base_muzzle.h"

#include <utility>

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/data/unit_data.h"
#include "battle/effect/effect_starter.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/shared_reader.h"

BaseMuzzle::BaseMuzzle(Battle& battle, ILogicBase* logic) : battle_(battle), logic_(logic) {}
BaseMuzzle::~BaseMuzzle() = default;

void BaseMuzzle::Init(IEntity& owner, const AbilityData& record, bool hasCallBack) {
  owner_ = &owner;
  hasCallBack_ = hasCallBack && logic_;
  data_ = GetSharedReader(&owner, record, logic_);
}

int BaseMuzzle::StartTrigger() {
  if (state_ == State::START || state_ == State::RUN) return 0;
  SetupParams();
  SetState(State::START);
  return 1;
}

// Each step belongs to the state in which the frame began: what changes the state leaves the rest to the next frame.
void BaseMuzzle::Update() {
  const Counted<BaseMuzzle> kept = this;  // what it starts may make its owner drop it
  switch (state_) {
    case State::START:
      return InStart();
    case State::RUN:
      return OnRun();
    case State::END:
      return InEnd();
    default:
      return;
  }
}

void BaseMuzzle::SetState(State state) {
  if (state == state_) return;
  state_ = state;
  if (state == State::START) {
    OnStart();
  } else if (state == State::RUN) {
    PreRun();
  } else if (state == State::END) {
    OnEnd();
  }
}

void BaseMuzzle::OnStart() {
  positionEffect_ = {};
  buildIndex_ = buildTime_ = 0;
  hangingBullets_.clear();
  positions_.clear();
  circle_.clear();
  originFirePos_ = GetOriginPos();
  if (hasCallBack_) logic_->SetupMuzzleEffect(data_->abilityMuzzleEffect());
  if (const auto* position = data_->abilityBulletPosition()) ShowPositionEffect(*position);
  if (logic_ && !data_->abilityShotAnimator().empty()) logic_->PlayAnimation(data_->abilityShotAnimator());
}

void BaseMuzzle::InStart() {
  if (const auto* position = data_->abilityBulletPosition()) {
    SendPositionBullets(*position);
  } else if (const auto* circle = data_->abilityBulletCircleData()) {
    SendCirclePosBullets(*circle);
  } else {
    SetState(State::RUN);
  }
}

void BaseMuzzle::PreRun() {
  SetupEffects();
  SetupBehaviours();
  buildIndex_ = waveFireTime_ = waveIndex_ = 0;
  fireTime_ = battle_.frameCount();
  UseBulletCount(data_->abilityBulletConsumption());
  if (!hangingBullets_.empty()) {
    keptEffects_.push_back({std::exchange(positionEffect_.uid, -1), std::exchange(hangingBullets_, {})});
  }
  originFireDir_ = GetFireDirection(originFirePos_, false);
}

void BaseMuzzle::SetupEffects() {
  const EffectOtherParam blow;  // that no bullet brings: it shows its sparks, and pushes nobody
  EffectStarter{owner_, logic_, &blow}.Start(*owner_, data_->effects());
}

void BaseMuzzle::SetupBehaviours() {
  BuffMgr* buffs = owner_->buffMgr.get();
  if (!buffs) return;
  battle_.unitData->ForEach(data_->buffs(),
                            [&](const BehaviourData& record) { buffs->SetupBuffWithData(owner_, record, logic_); });
}

int BaseMuzzle::UseBulletCount(int count) { return hasCallBack_ ? logic_->UseBulletCount(count) : 0; }

void BaseMuzzle::OnRun() {
  const auto* shot = data_->abilityBulletSingleShot();
  if (!shot || shot->abilityBulletSingleShot_ShotDelayTime() <= 0) originFirePos_ = GetOriginPos();
  if (const auto* position = data_->abilityBulletPosition()) {
    TriggerPositionBullets(*position);
  } else if (shot) {
    SendShotModeBullets();
  } else if (const auto* circle = data_->abilityBulletCircleData()) {
    TriggerCircleBullet(*circle);
  } else {
    SendPlainShot();
  }
}

void BaseMuzzle::SendPlainShot() {
  SendBulletEntities(originFirePos_, GetFireDirection(originFirePos_, true));
  StartBullets();
  SetState(State::END);
}

void BaseMuzzle::StartBullets() {
  for (std::size_t i = 0; i < bullets_.size(); ++i) bullets_[i]->Trigger();  // one may end the muzzle
}

void BaseMuzzle::OnEnd() {
  owner_->body.DisableEffectByID(positionEffect_.uid);
  ReleaseBullets();
  circle_.clear();
  if (hasCallBack_) logic_->OnMuzzleEnd();
  battle_.bus.Send(SkillReleaseEndMsg{logic_, owner_});
}

void BaseMuzzle::ReleaseBullets() {
  for (const auto& bullet : bullets_) {
    if (!bullet->HasStarted()) bullet->End();
  }
  bullets_.clear();
  wholeBullets_.clear();
  positions_.clear();
}

void BaseMuzzle::Dispose(bool isDispose) {
  if (!isDispose && state_ == State::START) return SetState(State::RUN);
  if (!isDispose && state_ != State::RUN) return;
  ClearBullets();
  if (state_ != State::INVALID) SetState(State::END);
}

void BaseMuzzle::ClearBullets() {
  for (const auto& bullet : bullets_) bullet->End();
  for (const auto& bullet : wholeBullets_) bullet->End();
  bullets_.clear();
  wholeBullets_.clear();
}

// ----- Bullets -----

BaseBullet* BaseMuzzle::SendBulletEntities(Vec2 position, Vec2 direction) {
  List<BaseBullet*> made;
  battle_.unitData->ForEach(data_->bullets(), [&](const BulletUnitData& record) {
    BaseBullet* bullet = battle_.entities->CreateBulletEntity(*owner_, logic_, {}, &record);
    if (!bullet) return;
    bullet->SetupCallBack(this);
    bullet->SetLogicEntityType(owner_->entityType);
    bullet->SetupOriginDirection(direction);
    bullet->SetupPosition(position, true);
    bullets_.push_back(bullet);
    made.push_back(bullet);
  });
  battle_.bus.Send(SendBulletEntityMsg{owner_->entityId, made, logic_});
  return made.empty() ? nullptr : made.back();
}

void BaseMuzzle::Place(BaseBullet& bullet, Vec2 position, Vec2 direction) {
  bullet.SetupOriginDirection(direction);
  bullet.SetupPosition(position);
}

void BaseMuzzle::AimAndStart(BaseBullet& bullet) {
  bullet.SetupOriginDirection(GetFireDirection(bullet.GetPosition(), false));
  bullet.Trigger();
}

void BaseMuzzle::BulletCollision(BaseBullet& bullet, const PCollision2DData& data) {
  battle_.bus.Send(BulletHitMsg{owner_, &bullet, &data});
  if (logic_) logic_->OnBulletCollision(bullet, data);
}

void BaseMuzzle::BulletEnd(BaseBullet& bullet) {
  std::erase_if(keptEffects_, [&](KeptEffect& effect) {
    std::erase(effect.bulletIds, bullet.entityId);
    if (effect.bulletIds.empty()) owner_->body.DisableEffectByID(effect.uid);
    return effect.bulletIds.empty();
  });
}

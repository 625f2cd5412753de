#include "battle/bullet/base_muzzle.h"

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/muzzle_patterns.h"
#include "battle/data/records/behaviour.h"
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
  if (const auto* position = data_->abilityBulletPosition()) {
    pattern_ = std::make_unique<Nodes>(*this, *position);
  } else if (const auto* shot = data_->abilityBulletSingleShot()) {
    pattern_ = std::make_unique<Waves>(*this, *shot);
  } else if (const auto* circle = data_->abilityBulletCircleData()) {
    pattern_ = std::make_unique<Rays>(*this, *circle);
  }
}

int BaseMuzzle::StartTrigger() {
  if (phase_ == Phase::kBegun || phase_ == Phase::kRunning) return 0;
  Begin();
  SetPhase(Phase::kBegun);
  return 1;
}

void BaseMuzzle::Update() {
  const Counted<BaseMuzzle> kept = this;  // what it starts may make its owner drop it
  switch (phase_) {
    case Phase::kBegun:
      return BuildFrame();
    case Phase::kRunning:
      return Frame();
    case Phase::kOver:
      return RestFrame();
    default:
      return;
  }
}

void BaseMuzzle::SetPhase(Phase phase) {
  if (phase == phase_) return;
  phase_ = phase;
  if (phase == Phase::kBegun) {
    Aim();
  } else if (phase == Phase::kRunning) {
    FirstFrame();
  } else if (phase == Phase::kOver) {
    End();
  }
}

void BaseMuzzle::Aim() {
  originFirePos_ = GetOriginPos();
  if (hasCallBack_) logic_->SetupMuzzleEffect(data_->abilityMuzzleEffect());
  if (pattern_) pattern_->Begin();
  if (logic_ && !data_->abilityShotAnimator().empty()) logic_->PlayAnimation(data_->abilityShotAnimator());
}

void BaseMuzzle::Build() { pattern_ ? pattern_->Build() : SetPhase(Phase::kRunning); }

void BaseMuzzle::Pay() {
  SetupEffects();
  SetupBehaviours();
  fireTime_ = battle_.frameCount();
  UseBulletCount(data_->abilityBulletConsumption());
  if (pattern_) pattern_->BeginFire();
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

void BaseMuzzle::FireStep() {
  if (!pattern_ || !pattern_->FiresFromStart()) originFirePos_ = GetOriginPos();
  Fire();
}

void BaseMuzzle::Fire() { pattern_ ? pattern_->Fire() : SendPlainShot(); }

void BaseMuzzle::TurnBullets() {
  if (pattern_) pattern_->Turn();
}

void BaseMuzzle::SendPlainShot() {
  SendBulletEntities(originFirePos_, GetFireDirection(originFirePos_, true));
  StartBullets();
  SetPhase(Phase::kOver);
}

void BaseMuzzle::StartBullets() {
  for (std::size_t i = 0; i < bullets_.size(); ++i) bullets_[i]->Trigger();  // one may end the muzzle
}

void BaseMuzzle::Close() {
  if (pattern_) pattern_->End();
  ReleaseBullets();
  if (hasCallBack_) logic_->OnMuzzleEnd();
  battle_.bus.Send(SkillReleaseEndMsg{logic_, owner_});
}

void BaseMuzzle::ReleaseBullets() {
  for (const auto& bullet : bullets_) {
    if (!bullet->HasStarted()) bullet->Finish();
  }
  bullets_.clear();
  wholeBullets_.clear();
  if (pattern_) pattern_->Release();
}

void BaseMuzzle::Dispose(bool isDispose) {
  if (!isDispose && phase_ == Phase::kBegun) return SetPhase(Phase::kRunning);
  if (!isDispose && phase_ != Phase::kRunning) return;
  ClearBullets();
  if (phase_ != Phase::kNone) SetPhase(Phase::kOver);
}

void BaseMuzzle::ClearBullets() {
  for (const auto& bullet : bullets_) bullet->Finish();
  for (const auto& bullet : wholeBullets_) bullet->Finish();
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

void BaseMuzzle::BulletCollision(BaseBullet& bullet, const PCollision2DData& data) {
  battle_.bus.Send(BulletHitMsg{owner_, &bullet, &data});
  if (logic_) logic_->OnBulletCollision(bullet, data);
}

void BaseMuzzle::BulletEnd(BaseBullet& bullet) {
  if (pattern_) pattern_->BulletEnd(bullet.entityId);
}

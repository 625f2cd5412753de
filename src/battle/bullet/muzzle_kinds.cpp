#include "base/text.h"
#include "battle/battle.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/effect/effect_starter.h"
#include "battle/entity/components/effect_mgr.h"

namespace {
// What those that wait for a time, counted from the trigger, share.
class TimedMuzzle : public BaseMuzzle {
 public:
  using BaseMuzzle::BaseMuzzle;

  int StartTrigger() override { return BaseMuzzle::StartTrigger() == 0 ? 0 : WaitTime(); }
  bool IsNeedResumeAction() const override { return false; }

 protected:
  void Begin() override { startTime_ = battle_.frameCount(); }
  int WaitTime() const { return curData().abilityShotMode()->abilityShotMode_Time(); }
  bool HasWaited() const { return battle_.frameCount() - startTime_ >= WaitTime(); }
  bool IsInReload() const { return logic_ && logic_->IsInReload(); }

  int startTime_ = 0;  // frame of the trigger
};

// "abilityShotMode_Mode_Chant": winds up, then a weapon's fires again and again until it is released. Ammunition is
// paid when a round begins, so one round is always paid ahead.
class ChantMuzzle final : public TimedMuzzle {
 public:
  using TimedMuzzle::TimedMuzzle;

  void EndTrigger() override {
    StopRepeating();
    SetPhase(Phase::kOver);
  }
  void ForceStart() override { startTime_ = battle_.frameCount() - WaitTime(); }
  void Dispose(bool isDispose) override {
    StopRepeating();
    BaseMuzzle::Dispose(isDispose);
  }

 private:
  void Begin() override {
    startTime_ = battle_.frameCount();
    isRepeating_ = logic_ && logic_->IsWeaponType();
    UpdateInterval();
    atkTime_ = battle_.frameCount() - interval_;
  }
  void BuildFrame() override {
    if (!IsInReload() && HasWaited()) Build();
  }
  void Frame() override {
    if (IsInReload()) return;
    UpdateInterval();
    if (interval_ > 0 && battle_.frameCount() - atkTime_ < interval_) return;
    FireStep();
    atkTime_ = battle_.frameCount();
  }
  void End() override {
    Close();
    if (interval_ > 0) SetPhase(Phase::kRunning);
  }

  void UpdateInterval() { interval_ = isRepeating_ ? logic_->GetInterval().Floor() : 0; }
  void StopRepeating() {
    isRepeating_ = false;
    interval_ = 0;
  }

  bool isRepeating_ = false;
  int interval_ = 0;  // frames between rounds
  int atkTime_ = 0;   // frame of the last one
};

// Charges while it is held, and fires one step of its pattern when it is released.
class ChargingMuzzle : public TimedMuzzle {
 public:
  using TimedMuzzle::TimedMuzzle;
  bool IsNeedEndTrigger() const override { return false; }

 protected:
  void BuildFrame() override {
    if (!HasWaited()) return;
    if (logic_) logic_->TriggerAnimationParam("ChargeOver");
    const auto& mode = *curData().abilityShotMode();
    const EffectStarter effects{owner_, logic_};
    effects.Start(*owner_, mode.artEffects());
    effects.Start(*owner_, mode.abilityShotMode_Sound());
    Build();
  }
  void FirstFrame() override {}
  void Frame() override {}

  void FireCharged() {
    const Counted<BaseMuzzle> kept = this;
    Pay();
    FireStep();
  }
};

// "abilityShotMode_Mode_Charge"
class ChargeMuzzle final : public ChargingMuzzle {
 public:
  using ChargingMuzzle::ChargingMuzzle;

  void EndTrigger() override {
    if (phase_ == Phase::kNone || phase_ == Phase::kOver) return;
    if (HasWaited()) {
      FireCharged();
    } else {
      SetPhase(Phase::kOver);
    }
  }
};

// "abilityShotyMode_Mode_Charge_Multi": released too early, it fires a quick shot instead.
class ChargeMultiMuzzle final : public ChargingMuzzle {
 public:
  using ChargingMuzzle::ChargingMuzzle;

  void EndTrigger() override {
    if (IsInReload()) return;
    if (phase_ == Phase::kNone) Begin();  // released without a trigger
    if (HasWaited() && phase_ != Phase::kOver) return FireCharged();
    if (!HasWaited()) SetPhase(Phase::kOver);
    if (!logic_ || !logic_->IsIntervalOver() || !owner_->effectMgr) return;
    const Counted<BaseMuzzle> kept = this;
    owner_->effectMgr->SetupEffect(owner_, curData().abilityShotMode()->abilityShotMode_Param(), logic_);
    UseBulletCount(curData().abilityBulletConsumption());
  }
};

// "abilityShotyMode_Mode_Laser": its beams live as long as it is held, and it turns them along.
class LaserMuzzle final : public BaseMuzzle {
 public:
  using BaseMuzzle::BaseMuzzle;

  int StartTrigger() override {
    if (isHeld_) return 0;
    isHeld_ = true;
    return BaseMuzzle::StartTrigger();
  }
  void EndTrigger() override {
    ClearBullets();
    Close();
    isHeld_ = false;
  }
  void Reload() override { isHeld_ = false; }
  void Dispose(bool isDispose) override {
    isHeld_ = false;
    if (isDispose) ClearBullets();
  }

 private:
  void Frame() override {
    originFirePos_ = GetOriginPos();
    if (curData().abilityBulletSingleShot()) {
      Fire();
    } else {
      SendPlainShot();
    }
  }
  void End() override {
    if (isHeld_) return;
    ClearBullets();
    Close();
  }
  void RestFrame() override {
    if (!isHeld_) return End();  // its end is told in each frame until the next trigger
    if (logic_ && logic_->IsInReload()) return;
    UpdateBulletDir();
    if (logic_ && logic_->IsIntervalOver()) UseBulletCount(curData().abilityBulletConsumption());
  }

  void UpdateBulletDir() {
    originFirePos_ = GetOriginPos();
    if (curData().abilityBulletSingleShot()) return TurnBullets();
    const Vec2 direction = GetFireDirection(originFirePos_, true);
    for (const auto& bullet : bullets_) Place(*bullet, originFirePos_, direction);
  }

  bool isHeld_ = false;
};

// "abilityShotMode_Mode_Lead": one trigger repeats the whole shot for a while.
class LeadMuzzle final : public BaseMuzzle {
 public:
  using BaseMuzzle::BaseMuzzle;

  int StartTrigger() override {
    BaseMuzzle::StartTrigger();
    return 0;
  }
  bool IsNeedResumeAction() const override { return false; }
  bool IsEnd() const override { return isOver_; }
  void Dispose(bool isDispose) override {
    if (phase_ != Phase::kNone) {
      phase_ = Phase::kNone;
      startTime_ = battle_.frameCount() - leadTime_;
    }
    if (isDispose) ClearBullets();
  }

 private:
  void Begin() override {
    std::string_view times = curData().abilityShotMode()->abilityShotMode_Param();
    leadTime_ = ToInt(NextPart(times, ','));
    interval_ = ToInt(NextPart(times, ','));
    startTime_ = roundTime_ = battle_.frameCount();
    isOver_ = false;
  }
  void End() override { RestFrame(); }
  void RestFrame() override {
    const int now = battle_.frameCount();
    if (now - startTime_ <= leadTime_ && !owner_->IsDead()) {
      if ((logic_ && logic_->IsInReload()) || now - roundTime_ < interval_) return;
      roundTime_ = now;
      return SetPhase(Phase::kBegun);
    }
    Close();
    isOver_ = true;
  }

  int startTime_ = 0, leadTime_ = 0;  // frames
  int roundTime_ = 0, interval_ = 0;  // of the rounds
  bool isOver_ = false;
};
}  // namespace

MUZZLE_KIND(ChantMuzzle)
MUZZLE_KIND(ChargeMuzzle)
MUZZLE_KIND(LeadMuzzle)
MUZZLE_KIND(ChargeMultiMuzzle)
MUZZLE_KIND(LaserMuzzle)

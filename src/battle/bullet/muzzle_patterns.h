#pragma once
#include <optional>

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_muzzle.h"

// How the bullets of a shot are built and fired, as a part of its muzzle. The muzzle calls Build and then Fire once a
// frame, until they take it to its next state.
class BaseMuzzle::Pattern {
 public:
  explicit Pattern(BaseMuzzle& muzzle) : muzzle_(muzzle) {}
  virtual ~Pattern() = default;

  virtual void Begin() {}
  virtual void Build() { muzzle_.SetPhase(Phase::kRunning); }
  virtual void BeginFire() {}
  virtual void Fire() = 0;
  virtual bool FiresFromStart() const { return false; }  // not from where its owner is by now
  virtual void Turn() {}                                 // what it fired, as it would fire it now
  virtual void Release() {}                              // the muzzle's bullets
  virtual void End() {}
  virtual void BulletEnd(int /*entityId*/) {}

 protected:
  int Now() const { return muzzle_.battle_.frameCount(); }

  BaseMuzzle& muzzle_;
};

// Waves of single shots.
class BaseMuzzle::Waves final : public Pattern {
 public:
  Waves(BaseMuzzle& muzzle, const AbilityBulletSingleShotDataReader& rule) : Pattern(muzzle), rule_(rule) {}

  void BeginFire() override { lastTime_ = count_ = 0; }
  void Fire() override;
  bool FiresFromStart() const override { return rule_.abilityBulletSingleShot_ShotDelayTime() > 0; }
  void Turn() override;

 private:
  template <class Visit>
  void ForEachShot(bool isBundled, Visit visit);
  void SendSideBySide(Vec2 origin, Vec2 direction, int count);
  int Bundled(int degrees) const;  // as buffs change it

  const AbilityBulletSingleShotDataReader& rule_;
  int lastTime_ = 0;  // frame of the last wave
  int count_ = 0;     // of waves fired
};

// Bullets on the nodes of an effect that is shown.
class BaseMuzzle::Nodes final : public Pattern {
 public:
  Nodes(BaseMuzzle& muzzle, const AbilityBulletPositionDataReader& rule) : Pattern(muzzle), rule_(rule) {}

  void Begin() override;
  void Build() override;
  void BeginFire() override;
  void Fire() override;
  void Release() override { gliding_.clear(); }
  void End() override;
  void BulletEnd(int entityId) override;

 private:
  void ShowEffect();
  Vec2 EffectPlace() const;
  std::optional<Vec2> FindNode(int number) const;
  void BuildNext();
  void Spread(int number, Vec2 direction);
  void AimAndStart(BaseBullet& bullet);
  void FireWhole();

  const AbilityBulletPositionDataReader& rule_;
  int buildTime_ = 0;  // frame of the last build step
  int count_ = 0;      // of steps done, then of bullets started one by one
  int startTime_ = 0;  // frame of the last such start, also of the shot before
  struct Gliding {     // to its node
    Counted<BaseBullet> bullet;
    Vec2 target;
    bool isThere = false;
  };
  List<Gliding> gliding_;

  struct Effect {
    int uid = -1;
    Vec2 place;  // beside the owner when it is attached, else in the scene
    bool isAttached = false;
    Vec2 right = kRight2;
    bool isMirrored = false;
  };
  Effect effect_;
  List<int> hanging_;  // ids of the bullets on its nodes
  // Effects of earlier shots stay until all that hung on them are gone.
  struct KeptEffect {
    int uid;
    List<int> bulletIds;
  };
  List<KeptEffect> kept_;
};

// Rays in a circle, which begin at random and send their bullets one after the other.
class BaseMuzzle::Rays final : public Pattern {
 public:
  Rays(BaseMuzzle& muzzle, const AbilityBulletCircleDataReader& rule) : Pattern(muzzle), rule_(rule) {}

  void Begin() override;
  void Build() override;
  void Fire() override;
  void End() override { rays_.clear(); }

 private:
  void BuildNext();

  const AbilityBulletCircleDataReader& rule_;
  int buildTime_ = 0, buildCount_ = 0;
  struct Ray {
    Vec2 direction;
    int startTime = 0, wait = 0;
    int count = 0, lastTime = 0;  // of its bullets
  };
  List<Ray> rays_;
};

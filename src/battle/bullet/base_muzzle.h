#pragma once
#include <string_view>

#include "battle/data/logic_base.h"
#include "battle/data/readers.h"
#include "battle/effect/search.h"
#include "battle/entity/entity.h"
#include "battle/memory.h"

class BaseBullet;
class Battle;

// Turns a trigger into bullets, by the pattern of an ability document: where they start, which way they fly, how many
// at a time and in what waves. Weapons and skills own theirs and step them; effects and buffs use them too. Its kinds
// differ in when a shot begins and ends: charged, held, at once...
//   base_muzzle.cpp      life cycle, start and direction
//   muzzle_patterns.cpp  single shots, positions, circles
//   muzzle_kinds.cpp     the kinds
class BaseMuzzle : public BattleObject {
 public:
  enum class State { INVALID = -1, START, RUN, END };

  BaseMuzzle(Battle& battle, ILogicBase* logic);
  ~BaseMuzzle() override;

  // hasCallBack: the logic answers for muzzle effects, ammunition and spread.
  void Init(IEntity& owner, const AbilityData& record, bool hasCallBack);

  virtual int StartTrigger();   // 0: it is still at it
  virtual void EndTrigger() {}  // released
  void Update();
  virtual void Reload() {}
  virtual void ForceStart() {}
  virtual void Dispose(bool isDispose);  // false: finishes what it began

  bool IsEnd() const { return state_ == State::END; }
  virtual bool IsNeedResumeAction() const { return true; }
  virtual bool IsNeedEndTrigger() const { return true; }
  std::string_view GetMuzzleAnimator() const { return data_->abilityShotAnimator(); }
  int fireFrameCount() const { return fireTime_; }

  Vec2 GetOriginPos();
  Vec2 GetOriginQuaternion(Vec2 position);  // the direction to fire in from there

  // From its bullets.
  void BulletCollision(BaseBullet& bullet, const PCollision2DData& data);
  void BulletEnd(BaseBullet& bullet);

  IEntity& owner() const { return *owner_; }
  ILogicBase* logic() const { return logic_; }
  const AbilityUnitReader& curData() const { return *data_; }

 protected:
  virtual void SetupParams() {}
  virtual void OnStart();
  virtual void InStart();
  virtual void PreRun() {}
  virtual void OnRun();
  virtual void InEnd() {}
  virtual void OnEnd();
  virtual void TakeEffect();
  virtual void SetState(State state);
  BaseBullet* SendBulletEntities(Vec2 position, Vec2 direction);
  void SetupBehaviours();
  void SetupEffects();
  int UseBulletCount(int count);

  Battle& battle_;
  Counted<IEntity> owner_;
  Counted<ILogicBase> logic_;
  bool hasCallBack_ = false;
  Counted<AbilityUnitReader> data_;
  State state_ = State::INVALID;
  int fireTime_ = 0, startShotModeTime_ = 0, waveFireTime_ = 0;
  int waveIndex_ = 0;
  Vec2 originFirePos_, originFireDir_;
  List<Counted<BaseBullet>> bullets_;       // made since the last start
  List<Counted<BaseBullet>> wholeBullets_;  // carriers

 private:
  // A bullet of the position pattern that waits for its place.
  struct BulletPosData {
    Counted<BaseBullet> bullet;
    Vec2 offset;
    int index = 0;
  };
  // A live ray of the circle pattern.
  struct CircelBuildData {
    Fixed angle;
    int built = 0, lastTime = 0;
  };

  List<BulletPosData> positions_;
  List<CircelBuildData> circle_;
  int positionEffectUid_ = -1;
  List<int> loadEffectUids_;
  int buildTime_ = 0, buildIndex_ = 0, totalCount_ = 10, sendFireTime_ = 0;
};

// The muzzle for the record's shot mode, ready to fire. Null, with a line in the log, when there is no such document.
Counted<BaseMuzzle> MakeMuzzle(Battle& battle, ILogicBase* logic, IEntity& owner, const AbilityData& record,
                               bool hasCallBack);
Counted<BaseMuzzle> MakeMuzzle(Battle& battle, ILogicBase* logic, IEntity& owner, std::string_view path,
                               bool hasCallBack);

#define MUZZLE_KIND(Class) \
  BaseMuzzle* Make##Class(Battle& battle, ILogicBase* logic) { return new Class(battle, logic); }

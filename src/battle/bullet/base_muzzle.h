#pragma once
#include <memory>
#include <string_view>

#include "battle/data/logic_base.h"
#include "battle/data/records/ability.h"
#include "battle/effect/search.h"
#include "battle/entity/entity.h"
#include "battle/memory.h"
#include "battle/phase.h"

class BaseBullet;
class Battle;

// Turns a trigger into bullets, by the pattern of an ability document: where they start, which way they fly, how many
// at a time and in what waves (muzzle_patterns.h). Weapons and skills own theirs and step them; effects and buffs use
// them too. Its kinds differ in when a shot begins and ends: charged, held, at once...
class BaseMuzzle : public BattleObject {
 public:
  BaseMuzzle(Battle& battle, ILogicBase* logic);
  ~BaseMuzzle() override;

  // hasCallBack: the logic answers for muzzle effects, ammunition and spread.
  void Init(IEntity& owner, const AbilityData& record, bool hasCallBack);

  virtual int StartTrigger();   // 0: it is still at it
  virtual void EndTrigger() {}  // released
  void Update();                // one logic frame, in every state
  virtual void Reload() {}
  virtual void ForceStart() {}
  virtual void Dispose(bool isDispose);  // false: finishes what it began
  // What it fired flies on; what its pattern made but never started would hang in the air, and ends.
  void ReleaseBullets();

  virtual bool IsEnd() const { return phase_ == Phase::kOver; }
  virtual bool IsNeedResumeAction() const { return true; }
  virtual bool IsNeedEndTrigger() const { return true; }
  std::string_view GetMuzzleAnimator() const { return data_->abilityShotAnimator(); }

  // Where it fires from at this moment, and which way from a place.
  Vec2 GetOriginPos() const;
  Vec2 GetOriginQuaternion(Vec2 position) { return GetFireDirection(position, false); }

  // From its bullets.
  void BulletCollision(BaseBullet& bullet, const PCollision2DData& data);
  void BulletEnd(BaseBullet& bullet);

  IEntity& owner() const { return *owner_; }
  ILogicBase* logic() const { return logic_; }
  const AbilityUnitReader& curData() const { return *data_; }

 protected:
  // A shot begins with its trigger, builds its bullets over one or more frames, fires them, and ends; the next trigger
  // begins another. Each step belongs to the phase in which the frame began.
  virtual void Begin() {}
  virtual void BuildFrame() { Build(); }
  virtual void FirstFrame() { Pay(); }  // at once when all is built
  virtual void Frame() { FireStep(); }
  virtual void End() { Close(); }
  virtual void RestFrame() {}  // in each frame after the end
  void SetPhase(Phase phase);

  // What these hooks do for most kinds.
  void Build();
  void Pay();  // effects, buffs and ammunition
  void FireStep();
  void Close();

  Vec2 GetFireDirection(Vec2 from, bool isFollow);                // not of length 1; isFollow: towards the target
  BaseBullet* SendBulletEntities(Vec2 position, Vec2 direction);  // the last one made; they wait for their start
  void StartBullets();                                            // those that wait
  void Fire();                                                    // one step, by the pattern
  void SendPlainShot();
  void TurnBullets();  // those of the last wave, as a new one would fly
  static void Place(BaseBullet& bullet, Vec2 position, Vec2 direction);
  void ClearBullets();
  int UseBulletCount(int count);

  Battle& battle_;
  Counted<IEntity> owner_;
  Counted<ILogicBase> logic_;
  bool hasCallBack_ = false;
  Counted<AbilityUnitReader> data_;
  Phase phase_ = Phase::kNone;
  Vec2 originFirePos_, originFireDir_;
  List<Counted<BaseBullet>> bullets_;       // made since the last start
  List<Counted<BaseBullet>> wholeBullets_;  // carriers

 private:
  void Aim();
  void SetupEffects();
  void SetupBehaviours();

  // Direction.
  Vec2 GetRuleDirection(const ABShotDirectionDataReader& rule, Vec2 from, bool isFollow);
  Vec2 GetGoalPointConnectCoordinate(const ABShotDirectionDataReader& rule, Vec2 from, bool isFollow) const;
  Vec2 GetSpecifyMonsterDir(std::string_view ids) const;
  Vec2 GetScenePointPos(int point) const;
  Vec2 GetPropertyTypePos(std::string_view types) const;

  class Pattern;
  class Waves;
  class Nodes;
  class Rays;
  std::unique_ptr<Pattern> pattern_;  // null: all bullets at once

  int fireTime_ = 0;  // frame in which it began to run
};

// The muzzle for the record's shot mode, ready to fire. Null, with a line in the log, when there is no such document or
// it doesn't say from where and which way to fire.
Counted<BaseMuzzle> MakeMuzzle(Battle& battle, ILogicBase* logic, IEntity& owner, const AbilityData& record,
                               bool hasCallBack);

#define MUZZLE_KIND(Class) \
  BaseMuzzle* Make##Class(Battle& battle, ILogicBase* logic) { return new Class(battle, logic); }

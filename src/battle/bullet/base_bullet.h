#pragma once
#include <limits>
#include <memory>
#include <span>

#include "battle/bullet/base_mover.h"
#include "battle/data/logic_base.h"
#include "battle/data/param_modify.h"
#include "battle/data/records/bullet.h"
#include "battle/effect/search.h"
#include "battle/entity/avatar.h"
#include "battle/messages.h"
#include "battle/phase.h"
#include "battle/signal.h"

class BaseMuzzle;

// A bullet: it flies as its movers say, ends by distance, time or hit, and starts effects on the way and on what it
// hits. After its end it takes no more hits; what it started goes on and still reads it.
//   base_bullet.cpp  flight and end
//   bullet_hits.cpp  contacts, walls, penetration and ejection
class BaseBullet : public IEntity {
 public:
  explicit BaseBullet(Battle& battle);
  ~BaseBullet() override;
  virtual void Init(IEntity& sender, const BulletUnitData& record, ILogicBase* logic);

  // By whoever fires it, before Trigger().
  void SetupCallBack(BaseMuzzle* muzzle);
  void SetupOriginDirection(Vec2 direction);
  void SetupTarget(Avatar* target);
  void Trigger();
  void SetupStartTime();  // its distance and time count from here

  void Update() override;
  // After its end it takes no hits and follows no rules. What it started goes on until it leaves the battle, which is
  // when the wait that its document grants is over, or at once.
  void Finish(bool atOnce = false);
  void EndByRules() {
    if (!HasEnded() && MeetsEndRules(0)) Finish();
  }
  bool HasStarted() const { return phase_ != Phase::kNone; }
  bool HasEnded() const { return phase_ == Phase::kOver; }
  bool IsDead() const override;
  void RunDeadLogic() override { Finish(); }
  void Dispose() override;

  // Flight.
  Vec2 GetForward() const override { return dir_.Normalized(); }
  void Move(Vec2 step) override { SetupPosition(GetPosition() + step); }
  int GetSpeed() const override;
  virtual Fixed BeamLength() const { return -1; }  // of those that reach instead of flying
  const List<std::unique_ptr<BaseMover>>& GetMover() const { return movers_; }
  // Takes the place of the last one of the same name, until it is removed itself.
  void ChangeMover(std::unique_ptr<BaseMover> mover);
  void RemoveMover(const BaseMover& mover);

  // Whose it is.
  EntityType logicEntityType() const override;
  ParamModifyMgr* GetParamModifyMgr() override;
  IEntity* owner() const { return owner_; }  // that sent it
  Avatar* realOwnerAvatar() const;           // of the weapon or skill
  ILogicBase* GetCurLogic() const { return logic_; }
  int GetLogicEntityId() const override { return owner_ ? owner_->entityId : entityId; }
  IEntity* GetTarget() override;
  void ChangeCampTypes(CampSet camps, IEntity* entity, ILogicBase* logic, EntityType camp) override;
  const BulletUnitDataReader& curData() const { return *data_; }

  // What its damage effects read.
  int fixedDmgRate = 0, fixedDmgValue = 0;
  void ChangeFixedDmgRate(int change);  // per mille of what it is
  void SetupExtraAttributes(std::span<const AttrData> attrs);
  std::span<const AttrData> GetExtraAttrs() const { return extraAttrs_; }
  bool CollisionAddEnergy() const;

  // Contacts.
  bool canBeAtk() const override { return data_->bulletHP() > 0; }
  void OnCollisionOccur(PCollision2DData& data) override;
  virtual void OnCollisionEnter(PCollision2DData& data);
  void SetupCollisionState(bool isWaiting) override { inCollisionTrigger_ = isWaiting; }
  bool IsEffectOwner() const override { return data_->bulletEffectOwner() == 1; }
  bool NeedCheckBounds() const override { return data_->bulletNeedRayCast() == 1; }
  bool NeedCheckWalkable() const override { return data_->bulletNeedWalkable() == 1; }
  virtual void SetupWallPos();  // the wall test of each frame
  bool EndsAtWalls() const { return wallDestroy_; }
  void ShowHitWallEffect(EntityType type, Vec2 position);
  int ejectionTimes = 0;  // turns to other targets so far, also by effects
  void Bounce(Vec2 direction, Vec2 hitPos);
  int bounceTime() const { return bounceTimes_; }  // bounces so far

 protected:
  virtual void Begin() {}
  virtual void Frame();
  virtual void OnMove();
  virtual void End() {}
  virtual bool MeetsEndRules(Fixed tolerance);  // of distance, in thousandths, and time; starts what goes with them
  void StartEffects();                          // those that its distance or time brings
  virtual void CheckCollisionDestroyState(PCollision2DData& data);

  // Lets the movers steer, one after the other, from the point or direction given.
  struct Steering {
    Fixed speed;
    bool turns;  // the bullet keeps the direction
  };
  Steering AskMovers(Vec2& direction);
  // Some speeds were tuned for the engine's step, though they count once a logic frame.
  static constexpr Fixed kFixedStep = Fixed(0.02f);

  // Answers the uid of the last, -1 for none. Bounces that stand in the bullet's own document are left out: only walls
  // start them.
  int Start(const Named<EffectUnitData>& effects, IEntity& target, const EffectOtherParam& params);
  EffectOtherParam ParamsAt(Vec2 hitPos) const { return {.dir = dir_, .hitPos = hitPos}; }
  void StartBlockOn(const BUEffectCollisionDataReader& block, IEntity& target, Vec2 hitPos);
  bool IsDestroyedBy(EntityType type) const;
  int TakeTimeEffects();  // those of the flight; answers the uid of the last

  Counted<IEntity> owner_;
  Counted<ILogicBase> logic_;
  Counted<BaseMuzzle> muzzle_;
  Counted<BulletUnitDataReader> data_;
  Vec2 dir_;
  Vec2 originPosition_;
  int startTime_ = 0, startMoveTime_ = 0;
  Phase phase_ = Phase::kNone;
  bool isSpent_ = false;  // it ends as soon as no contact waits to be told
  Counted<Avatar> target_;
  List<std::unique_ptr<BaseMover>> movers_;
  SteadyDirection heading_;

 private:
  void SetupMovers();
  Vec2 StopAtDestroyDistance(Vec2 step);
  bool IsAtDestroyDistance(Fixed tolerance) const;  // in thousandths
  bool IsAtDestroyTime() const;
  void StartDistanceEffects();
  void StartTimeEffects();

  void SetupCollisionRules();
  void TrimContacts();
  bool JudgeHit(PCollision2DData& data) const;
  static bool IsHittable(const IEntity* other);
  void StartWallBounces(const PCollision2DData& data);
  void StartBlock(const BUEffectCollisionDataReader& block, const TargetSearch& filter, const PCollision2DData& data,
                  EntityType realType);
  void StartBarrierEffects(const BUEffectDataReader& effects, const PCollision2DData& data);
  bool InBounceState() const;
  static bool IsDestroyedByBullet(const PCollision2DData& data);
  bool IsPassable(const EffectUnitData* record, TargetSearch& filter, const PCollision2DData& data);
  bool IsInPenetration(const PCollision2DData& data);
  bool IsInEjection(const PCollision2DData& data);
  bool SetupEjectionTarget(const IEntity* hit);

  void OnUpdateWeaponMsg(const UpdateWeaponMsg& message);
  void OnAvatarDeadMsg(const AvatarDeadMsg& message);

  ParamModifyMgr paramModifyMgr_;
  Subscriptions subscriptions_;
  int leaveTime_ = std::numeric_limits<int>::max();  // frame
  List<AttrData> extraAttrs_;
  bool isDistanceTake_ = false, isTimeTake_ = false;

  // Hits.
  List<TargetSearch> destroyRules_;
  TargetSearch collisionTarget_, penetrationTarget_, ejectionTarget_;
  bool wallDestroy_ = false, isTriggerWall_ = false;
  bool inCollisionTrigger_ = false;  // a contact was found and not told yet
  int penetrationTimes_ = 0;
  int bounceTimes_ = 0, bounceFrame_ = 0;
  Counted<IEntity> lastTarget_;
};

// A new bullet of the class for its type, see bullet_kinds.cpp.
Counted<BaseBullet> MakeBullet(Battle& battle, BulletKind kind);

#define BULLET_KIND(Class) \
  BaseBullet* Make##Class(Battle& battle) { return new Class(battle); }

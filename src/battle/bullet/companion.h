#pragma once
#include "battle/data/logic_base.h"
#include "battle/data/param_modify.h"
#include "battle/entity/entity.h"
#include "battle/signal.h"
#include "battle/stages.h"

// What barriers and surrounders share: an entity beside the avatar whose weapon or skill made it. It follows him,
// carries effects and buffs, and ends with its time or its hits.
class Companion : public IEntity {
 public:
  IEntity* GetLogicOwner() const;  // whom it follows; the sender, when nobody's weapon or skill made it

  Fixed GetSize() const override { return 1; }
  void Update() override;
  bool IsDead() const override { return isDead_; }
  void RunDeadLogic() override;
  void Dispose() override;
  int GetLogicEntityId() const override { return sender_ ? sender_->entityId : entityId; }
  int GetEffectScaleSize() const override { return 1; }
  bool IsImpactImm() const override { return true; }
  bool IsCanHitProp() const override { return false; }

 protected:
  Companion(Battle& battle, EntityType type);
  ~Companion() override;
  void Setup(IEntity& sender, ILogicBase* logic, std::string_view rotateSpeeds);

  virtual int LifeTime() const = 0;  // frames; below 1: no limit
  virtual void Follow(const Avatar& creator) = 0;
  Avatar* Creator() const { return logic_ ? logic_->GetOwner() : nullptr; }
  bool TakeHit(int hits);  // of so many that it can take

  Counted<IEntity> sender_;
  Counted<ILogicBase> logic_;
  ParamModifyMgr paramModifyMgr_;
  Subscriptions subscriptions_;
  Orbit orbit_;
  Vec2 startDir_;  // from its creator, where the angle of its orbit is 0

 private:
  int createTime_ = 0;
  int hitsTaken_ = 0;
  bool isDead_ = false;
};

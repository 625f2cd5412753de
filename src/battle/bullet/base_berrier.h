#pragma once
#include "battle/data/logic_base.h"
#include "battle/data/param_modify.h"
#include "battle/data/readers.h"
#include "battle/effect/search.h"
#include "battle/entity/entity.h"
#include "battle/messages.h"
#include "battle/signal.h"
#include "battle/stages.h"

// A barrier: it stands or follows its creator, stops bullets by its rules, and has hit points or a number of hits.
class BaseBerrier final : public IEntity {
 public:
  explicit BaseBerrier(Battle& battle);
  ~BaseBerrier() override;
  void Init(IEntity& sender, const BerrierUnitData& record, ILogicBase* logic);

  void SetupStartRotation(Vec2 right);
  IEntity* GetLogicOwner() const;  // of the weapon or skill that made it, else the sender
  const BarrierUnitReader& curData() const { return *data_; }
  bool IsInDestroyState(EntityType type, EntityType camp) const;  // whether it stops such an entity

  ParamModifyMgr* GetParamModifyMgr() override;
  Vec2 GetForward() const override { return kRight2; }
  Fixed GetSize() const override { return 1; }
  void Update() override;
  bool IsDead() const override { return isDead_; }
  void RunDeadLogic() override;
  void Dispose() override;
  bool RevDmg(DamageTypeData& damage, Vec2 hitPos) override;
  int GetElementType() const override;
  IEntity* GetTarget() override { return lastContact_; }
  int GetLogicEntityId() const override { return sender_ ? sender_->entityId : entityId; }
  int GetEffectScaleSize() const override { return 1; }
  bool IsImpactImm() const override { return true; }
  bool IsCanHitProp() const override { return false; }
  void OnCollisionOccur(PCollision2DData& data) override;
  bool IsCollisionEffect(const IEntity& other) const override;

 private:
  void Follow();
  void StartCollisionEffects(const BerrierCollisionDataReader* rule, const PCollision2DData& data);
  void OnAvatarDeadMsg(const AvatarDeadMsg& message);

  Counted<IEntity> sender_;
  Counted<ILogicBase> logic_;
  Counted<BarrierUnitReader> data_;
  ParamModifyMgr paramModifyMgr_;
  Subscriptions subscriptions_;
  List<TargetSearch> blocking_;
  Counted<IEntity> lastContact_;
  bool isDead_ = false;
  int createTime_ = 0;
  std::int64_t hp_ = 0, maxHp_ = 0;
  std::int64_t hitsLeft_ = 0;  // when its record counts hits in place of damage
  Fixed followRadius_ = -1;    // until it follows
  Vec2 startDir_;              // from its creator, at that moment
  Orbit orbit_;
};

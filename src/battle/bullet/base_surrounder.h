#pragma once
#include "battle/data/logic_base.h"
#include "battle/data/param_modify.h"
#include "battle/data/readers.h"
#include "battle/entity/entity.h"
#include "battle/messages.h"
#include "battle/signal.h"
#include "battle/stages.h"

// A surrounder: it circles its owner and carries effects. Its owner's SurrounderMgr keeps and steps it.
class BaseSurrounder final : public IEntity {
 public:
  explicit BaseSurrounder(Battle& battle);
  ~BaseSurrounder() override;
  void Init(IEntity& sender, const SurrounderUnitData& record, ILogicBase* logic);

  std::string_view GetSurroundKeyword() const { return data_->funnelKeyword(); }
  void SetupStartAngle(Fixed startAngle, Vec2 direction, Vec2 startPos);
  IEntity* GetLogicOwner() const;  // whom it circles
  const SurrounderUnitReader& curData() const { return *data_; }
  bool IsInDestroyState(EntityType /*type*/, EntityType camp) const { return !IsInSameCamp(camp); }

  ParamModifyMgr* GetParamModifyMgr() override { return &paramModifyMgr_; }
  Vec2 GetForward() const override;
  Fixed GetSize() const override { return 1; }
  void Update() override;
  bool IsDead() const override { return isDead_; }
  void RunDeadLogic() override;
  void Dispose() override;
  bool RevDmg(DamageTypeData& damage, Vec2 hitPos) override;
  IEntity* GetTarget() override;
  int GetLogicEntityId() const override { return sender_ ? sender_->entityId : entityId; }
  int GetEffectScaleSize() const override { return 1; }
  bool IsImpactImm() const override { return true; }
  bool IsCanHitProp() const override { return false; }
  bool NeedCheckBounds() const override { return data_->funnelHpTimes() != 0; }
  void OnCollisionOccur(PCollision2DData& data) override;
  bool IsCollisionEffect(const IEntity& other) const override;

 private:
  void Follow();
  void StartBornEffects();
  void OnDestroySwitchWeapon(const UpdateWeaponMsg& message);

  Counted<IEntity> sender_;
  Counted<ILogicBase> logic_;
  Counted<SurrounderUnitReader> data_;
  ParamModifyMgr paramModifyMgr_;
  Subscriptions subscriptions_;
  bool isDead_ = false;
  int createTime_ = 0, hitsLeft_ = 0;
  Fixed followRadius_;
  Vec2 startDir_;  // from which its angle counts
  Orbit orbit_;
};

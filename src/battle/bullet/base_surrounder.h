#pragma once
#include "battle/bullet/companion.h"
#include "battle/data/records/surrounder.h"
#include "battle/messages.h"

// A surrounder: it circles its owner and carries effects. Its owner's SurrounderMgr keeps and steps it.
class BaseSurrounder final : public Companion {
 public:
  explicit BaseSurrounder(Battle& battle);
  ~BaseSurrounder() override;
  void Init(IEntity& sender, const SurrounderUnitData& record, ILogicBase* logic);

  Keywords GetSurroundKeyword() const { return data_->funnelKeyword(); }
  void SetupStartAngle(Fixed startAngle, Vec2 direction, Vec2 startPos);
  const SurrounderUnitReader& curData() const { return *data_; }
  bool Stops(EntityType /*type*/, EntityType camp) const { return !IsInSameCamp(camp); }

  ParamModifyMgr* GetParamModifyMgr() override { return &paramModifyMgr_; }
  Vec2 GetForward() const override;
  void RunDeadLogic() override;
  bool RevDmg(DamageTypeData& damage, Vec2 hitPos) override;
  IEntity* GetTarget() override;
  bool NeedCheckBounds() const override { return data_->funnelHpTimes() != 0; }
  void OnCollisionOccur(PCollision2DData&) override {}  // bullets that touch it end by themselves

 private:
  int LifeTime() const override { return data_->funnelTime(); }
  void Follow(const Avatar& creator) override;
  void StartBornEffects();
  void OnDestroySwitchWeapon(const UpdateWeaponMsg& message);

  Counted<SurrounderUnitReader> data_;
  Fixed followRadius_;
};

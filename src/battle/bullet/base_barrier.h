#pragma once
#include "battle/bullet/companion.h"
#include "battle/data/records/barrier.h"
#include "battle/effect/search.h"
#include "battle/messages.h"

// A barrier: it stands or follows its creator, stops bullets by its rules, and has hit points or a number of hits.
class BaseBarrier final : public Companion {
 public:
  explicit BaseBarrier(Battle& battle);
  ~BaseBarrier() override;
  void Init(IEntity& sender, const BarrierUnitData& record, ILogicBase* logic);

  void SetupStartRotation(Vec2 right);
  const BarrierUnitReader& curData() const { return *data_; }
  bool Stops(EntityType type, EntityType camp) const;

  ParamModifyMgr* GetParamModifyMgr() override;
  Vec2 GetForward() const override { return kRight2; }
  void Dispose() override;
  bool RevDmg(DamageTypeData& damage, Vec2 hitPos) override;
  int GetElementType() const override;
  IEntity* GetTarget() override { return lastContact_; }
  void OnCollisionOccur(PCollision2DData& data) override;

 private:
  int LifeTime() const override { return data_->barrierTime(); }
  void Follow(const Avatar& creator) override;
  void StartCollisionEffects(const BarrierCollisionDataReader* rule, const PCollision2DData& data);
  void OnAvatarDeadMsg(const AvatarDeadMsg& message);

  Counted<BarrierUnitReader> data_;
  List<TargetSearch> blocking_;
  Counted<IEntity> lastContact_;
  std::int64_t hp_ = 0, maxHp_ = 0;  // unless its record counts hits
  Fixed followRadius_ = -1;          // until it follows
};

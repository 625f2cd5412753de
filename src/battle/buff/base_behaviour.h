#pragma once
#include <cstdint>
#include <memory>
#include <string_view>
#include <utility>

#include "battle/bus.h"
#include "battle/data/damage.h"
#include "battle/data/logic_base.h"
#include "battle/data/records/behaviour.h"
#include "battle/entity/entity.h"
#include "battle/memory.h"
#include "battle/phase.h"
#include "config/enums/resistancestatetype.h"

// A buff: it stays on an entity, its owner, for a time. Its kind works by the hooks of battle/phase.h, hears of what
// happens, or answers the questions that are asked of all buffs while damage is worked out.
//
//   class DodgeAttrModifyBuff final : public BaseBehaviour {
//     using BaseBehaviour::BaseBehaviour;
//     void Begin() override { Add(stackTimes()); }
//     void OnStackChange() override { Add(stackTimes() - added_); }
//     void TakeBack() override { Add(-added_); }
//   };
//   BUFF_KIND(DodgeAttrModifyBuff)
//
// The class of each kind stands in battle/data/records.txt.
//
// It is disposed in the frame after its end. One that is dropped without its end, by a death for example, only gets
// Dispose. Hence a kind gives back in TakeBack() what it gave or changed: that is called once, whichever comes first.
class BaseBehaviour : public Transient {
 public:
  explicit BaseBehaviour(Battle& battle);
  ~BaseBehaviour() override;

  // By BuffMgr.
  void InitWithData(IEntity& owner, IEntity* sender, const BehaviourData& record, ILogicBase* logic);
  void Update();
  virtual void Dispose();

  void Finish();
  void Reset(bool refresh);  // true: its life time begins again; false: tells that stacks were taken away
  virtual void Burst() {}    // does all that it would still do over time, at once

  int uid() const { return uid_; }
  int artEffectUid() const { return artEffectUid_; }  // -1: it shows none
  bool IsEnd() const { return phase_ == Phase::kOver; }
  BehaviourKind kind() const { return data_->Record().kind; }
  Keywords GetName() const { return data_->behaviourName(); }
  Keywords GetKeyword() const { return data_->behaviourKeyword(); }
  const BehaviourUnitReader& curUnitData() const { return *data_; }
  IEntity& owner() const { return *owner_; }
  ILogicBase* srcLogic() const { return logic_; }
  int srcLogicId() const;
  int srcLogicUid() const;
  bool isServantSign() const;
  bool IsSwitchEnd() const;  // a weapon switch ends it
  bool IsSoulDisappear() const { return data_->behaviourSoulDisappearClear() == 1; }

  int stackTimes() const { return stackTimes_; }
  void SetStackTimes(int times);    // at most the total
  void ResetStackTimes(int times);  // after stacks were taken away; below 1 ends the buff
  virtual int GetTotalStackTimes() const { return data_->behaviourStackTimes(); }
  virtual int GetBuffLifeTime() const { return data_->behaviourStackLifeTime(); }  // frames
  int startTime() const { return startTime_; }

  // What all buffs are asked while damage is worked out. The amounts are added up; an ended buff is only asked for
  // immunity.
  virtual std::int64_t FilterDmg(std::int64_t /*damage*/, IEntity& /*attacker*/, const BuffFilterDmgTypeData&) {
    return 0;  // more of what its owner takes
  }
  virtual std::int64_t ConvertDmg(std::int64_t /*damage*/, IEntity& /*target*/, const BuffFilterDmgTypeData&) {
    return 0;  // more of what its owner deals
  }
  virtual bool HasDamageImmune(const DamageTypeData&) { return false; }
  virtual bool IsImmuneState(ResistanceStateType) { return false; }
  virtual std::int64_t HealthToKeep() { return 0; }  // HP to keep at a deadly hit
  virtual std::int64_t GetShieldIncDmgData(const DamageTypeData&, int /*element*/) { return 0; }
  virtual std::int64_t GetDamageExtraDmgData(std::int64_t /*attack*/, const Keywords& /*keyword*/,
                                             bool /*needWeaponDmg*/) {
    return 0;
  }
  virtual std::int64_t GetAfterDmgData(const DamageTypeData&, int /*element*/) { return 0; }
  virtual Fixed GetExtraValue() const { return 0; }  // per mille added to the angles of the owner's volleys

 protected:
  virtual void SetupParams() {}  // the reader is there; listen here
  virtual void Begin() {}
  virtual void FirstFrame() {}
  virtual void Frame() {}
  virtual void End() {}
  virtual bool IsBuffEnd() const;  // asked before each frame
  virtual void OnStackChange() {}  // of a buff that has started
  virtual void TakeBack() {}       // what it gave or changed; once, at its end or disposal, whichever comes first
  virtual void DisableArtEffect();

  // Null when the owner is another kind of entity.
  Avatar* OwnerAvatar() const { return owner_->AsAvatar(); }
  Hero* OwnerHero() const;
  void SetupArtEffect(const EffectUnitData* record);  // shown until the end; the last one counts
  bool Happens(int rate);  // draws in [0, 1000), but not for a rate below 1, which always holds
  int Now() const;

  // Hears a message until it ends or is disposed: Listen(&HitListenerBuff::OnHitMsg).
  template <class Buff, class Message>
  void Listen(void (Buff::*method)(const Message&)) {
    subscriptions_.push_back(Bus().Listen(static_cast<Buff*>(this), method));
  }
  template <class Buff, class... Args>
  void Listen(Signal<Args...>& signal, void (Buff::*method)(Args...)) {
    subscriptions_.push_back(signal.Listen(static_cast<Buff*>(this), method));
  }
  bool HasLasted(int frames) const;  // never for a time below 1

  Battle& battle_;
  IEntity* owner_ = nullptr;
  Counted<IEntity> sender_;
  Counted<ILogicBase> logic_;
  Counted<BehaviourUnitReader> data_;
  Subscriptions subscriptions_;
  int artEffectUid_ = -1;

 private:
  BattleBus& Bus() const;
  void LetGo();

  const int uid_;
  Phase phase_ = Phase::kNone;
  int startTime_ = 0;
  int stackTimes_ = 1;
  bool hasLetGo_ = false;
};

// A new buff of the kind; for None the plain base, which only lasts and shows its effect.
std::unique_ptr<BaseBehaviour> MakeBuff(Battle& battle, BehaviourKind kind);

#define BUFF_KIND(Class) \
  std::unique_ptr<BaseBehaviour> Make##Class(Battle& battle) { return std::make_unique<Class>(battle); }

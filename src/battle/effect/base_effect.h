#pragma once
#include <memory>
#include <optional>
#include <string_view>

#include "battle/data/effect_param.h"
#include "battle/data/logic_base.h"
#include "battle/data/records/effect.h"
#include "battle/effect/effect_starter.h"
#include "battle/effect/search.h"
#include "battle/entity/entity.h"
#include "battle/memory.h"
#include "battle/phase.h"

// An effect: something that happens to an entity, its host, by order of a document. Most kinds do all of it in Begin();
// those that last call GoOn() there, and live by the hooks of battle/phase.h. An effect whose kind nobody knows stays
// inert.
//
//   class DelayEffect final : public BaseEffect {
//     using BaseEffect::BaseEffect;
//     void Begin() override { GoOn(); }
//     void Frame() override { ... Finish(); }
//   };
//   EFFECT_KIND(DelayEffect)
//
// The class of each kind stands in battle/data/records.txt.
class BaseEffect : public Transient {
 public:
  explicit BaseEffect(Battle& battle);
  ~BaseEffect() override;

  // In this order, by EffectMgr.
  void Init(IEntity& host, IEntity* sender, const EffectUnitData& record, ILogicBase* logic);
  void SetupOtherParam(const EffectOtherParam* params);
  void Start();
  void Update();

  void Finish();
  bool IsEnd() const;  // may be dropped: it ended, and its wait is over
  bool HasEnded() const { return phase_ == Phase::kOver; }
  virtual bool RunsPastDeath() const;   // runs on when its host dies
  virtual void Dispose() { Finish(); }  // its host drops it

  int uid() const { return uid_; }
  EffectKind kind() const { return data_->Record().kind; }
  Keywords GetEffectName() const { return data_->effectType(); }
  Keywords GetKeyword() const { return data_->effectKeyword(); }
  IEntity* sender() const { return sender_; }
  ILogicBase* logic() const { return logic_; }
  int srcLogicId() const;
  int srcLogicUid() const;
  bool isServantSign() const;

  // What those who started it ask later.
  virtual int ArtUid() const { return -1; }          // of the effect that it shows
  virtual Vec2 BlastPosition() const { return {}; }  // of an area

 protected:
  virtual void SetupParams() {}  // the reader is there
  virtual void Begin() {}
  virtual void FirstFrame() {}
  virtual void Frame() {}
  virtual void End() {}
  void GoOn() { phase_ = Phase::kBegun; }  // without it, an effect is over when Begin() returns

  // Starts what comes next on an entity, with this effect's sender, logic and parameters.
  template <class What>
  void StartOn(IEntity& target, const What& what) const {
    EffectStarter{sender_, logic_, params()}.Start(target, what);
  }

  // Whom a target search means; held, for what is done to one may take another out of the battle.
  List<Counted<IEntity>> FindTargets(const EffectUnitData* record) const;

  const EffectOtherParam* params() const { return params_ ? &*params_ : nullptr; }
  Vec2 hitPos() const { return params_ ? params_->hitPos : Vec2(); }
  SearchContext Context() const { return {*host_, sender_, logic_}; }

  Battle& battle_;
  IEntity* host_ = nullptr;
  Counted<IEntity> sender_;
  Counted<ILogicBase> logic_;
  Counted<EffectUnitReader> data_;
  std::optional<EffectOtherParam> params_;

 private:
  const int uid_;
  Phase phase_ = Phase::kNone;
  int endTime_ = 0;
};

// A new effect of the kind; for None, and what has no class, the inert base.
std::unique_ptr<BaseEffect> MakeEffect(Battle& battle, EffectKind kind);

#define EFFECT_KIND(Class) \
  std::unique_ptr<BaseEffect> Make##Class(Battle& battle) { return std::make_unique<Class>(battle); }

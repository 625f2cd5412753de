#include <algorithm>

#include "battle/battle.h"
#include "battle/data/unit_data.h"
#include "battle/effect/base_effect.h"
#include "config/cells.h"

// Effects that decide by chance what comes next, and lightning.

namespace {
// "effectRate": starts others on all living that it finds, with a chance.
class RateTriggerEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const auto* call = data_->effectRate_Call();
    if (!call || battle_.random.Range(0, 1000) >= call->effectRate_Rate()) return;
    IEntity* sender = call->effectRate_SenderOnly() == 1 ? sender_.get() : host_;
    const EffectStarter starter{sender, logic_, params()};
    for (const auto& target : FindTargets(call->effectRate_Target())) {
      if (target->IsDead()) continue;
      starter.Start(*target, call->effects());
    }
  }
};

// "effectRateRandom": starts one of three groups on its host.
class RateRandomEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const auto* call = data_->effectRateRandom_Call();
    if (!call) return;
    const int first = call->effectRandom_Rate_1(), second = first + call->effectRandom_Rate_2();
    const int draw = battle_.random.Range(0, second + call->effectRandom_Rate_3());
    // Each bound belongs to the group below it.
    if (draw <= first) {
      StartOn(*host_, call->firstEffects());
    } else if (draw <= second) {
      StartOn(*host_, call->secondEffects());
    } else {
      StartOn(*host_, call->thirdEffects());
    }
  }
};

// "effectRandom": starts one of several documents on its host.
class CallRandomEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const auto* call = data_->effectRandom_Call();
    if (!call) return;
    const auto effects = battle_.unitData->GetDocuments<EffectUnitData>(call->effectName());
    if (!effects.empty())
      StartOn(*host_, Named<EffectUnitData>{.record = effects[battle_.random.Range(0, int(effects.size()))]});
  }
};

// "effectLightningChain": strikes whoever is nearest to the sender, then the nearest to that one, and so on. Nobody is
// struck twice, and each strike is weaker than the one before.
class LightChainEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    if (!call_ || !sender_) return;
    GoOn();
    IEntity* target = GetCurTarget(*sender_);
    if (!target) return Finish();
    if (call_->effectLightningChain_ArtEffectStart() == 0) ShowLine(*sender_, *target);
    Strike(*target);
  }

 protected:
  void SetupParams() override {
    call_ = data_->effectLightChain_Call();
    if (call_) search_ = TargetSearch(call_->effectLightningChain_Target(), Context());
  }

  void Frame() override {
    const int now = battle_.frameCount();
    if (isOver_) {
      if (now - lastTime_ > kWaitForEndTime) Finish();
      return;
    }
    if (now - lastTime_ < call_->effectLightningChain_BounceInterval()) return;
    IEntity& last = *struck_.back();
    const bool mayGoOn = call_->effectLightningChain_BounceTimes() >= int(struck_.size());
    if (IEntity* target = mayGoOn ? GetCurTarget(last) : nullptr) {
      ShowLine(last, *target);
      Strike(*target);
    } else {
      isOver_ = true;
      lastTime_ = now;
    }
  }

 private:
  static constexpr int kWaitForEndTime = 20;
  static constexpr std::int64_t kFullStrength = 1'000'000'000'000;  // fine enough for per mille after many strikes

  // Among equals the first found.
  IEntity* GetCurTarget(const IEntity& from) const {
    List<IEntity*> found;
    search_.Find(found);
    const int limit = call_->effectLightningChain_BounceDistance();
    IEntity* nearest = nullptr;
    Fixed least;
    for (IEntity* entity : found) {
      const Fixed distance = Distance(entity->GetPosition(), from.GetPosition());
      const bool isInReach = limit < 1 || distance * 1000 <= limit;
      if (!isInReach || (nearest && distance >= least) || entity->IsDead() || WasStruck(*entity)) continue;
      nearest = entity;
      least = distance;
    }
    return nearest;
  }
  bool WasStruck(const IEntity& entity) const {
    return std::any_of(struck_.begin(), struck_.end(), [&](const auto& other) { return other.get() == &entity; });
  }

  void Strike(IEntity& target) {
    struck_.push_back(&target);
    lastTime_ = battle_.frameCount();
    EffectOtherParam params = params_.value_or(EffectOtherParam());
    if (strength_ < kFullStrength) params.damageDecay = int(strength_ * 1000 / kFullStrength) - 1000;
    const int decay = std::clamp(call_->effectLightningChain_DamageDecay(), 0, 1000);
    strength_ = strength_ * (1000 - decay) / 1000;

    const EffectStarter starter{sender_, logic_, &params};
    starter.Start(target, call_->effects());
  }

  void ShowLine(const IEntity& from, const IEntity& to) const {
    const std::string_view path = call_->effectLightningChain_ArtEffectPrefab();
    const Fixed seconds = Fixed(call_->effectLightningChain_BounceInterval()) / kFramesPerSecond;
    if (!path.empty()) battle_.Show(LineShown{path, from.entityId, to.entityId, seconds});
  }

  const EffectLightChainData::Reader* call_ = nullptr;
  TargetSearch search_;
  List<Counted<IEntity>> struck_;
  std::int64_t strength_ = kFullStrength;  // of the next strike
  int lastTime_ = 0;                       // frame of the last strike, then of the chain's end
  bool isOver_ = false;
};
}  // namespace

EFFECT_KIND(LightChainEffect)
EFFECT_KIND(RateTriggerEffect)
EFFECT_KIND(RateRandomEffect)
EFFECT_KIND(CallRandomEffect)

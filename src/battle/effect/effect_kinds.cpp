#include "battle/effect/effect_kinds.h"

#include <algorithm>

// Each stands at the end of the file that defines the kind.
std::unique_ptr<BaseEffect> MakeAbilityEffect(Battle&);
std::unique_ptr<BaseEffect> MakeDamageEffect(Battle&);
std::unique_ptr<BaseEffect> MakeDelayEffect(Battle&);
std::unique_ptr<BaseEffect> MakeArtEffect(Battle&);
std::unique_ptr<BaseEffect> MakeShakeScreenEffect(Battle&);
std::unique_ptr<BaseEffect> MakeSummonEffect(Battle&);
std::unique_ptr<BaseEffect> MakeSetTargetEffect(Battle&);
std::unique_ptr<BaseEffect> MakeSoundEffect(Battle&);
std::unique_ptr<BaseEffect> MakeAvatarImpactEffect(Battle&);
std::unique_ptr<BaseEffect> MakeBuffEffect(Battle&);
std::unique_ptr<BaseEffect> MakeEjectionEffect(Battle&);
std::unique_ptr<BaseEffect> MakeBounceEffect(Battle&);
std::unique_ptr<BaseEffect> MakePenetrationEffect(Battle&);
std::unique_ptr<BaseEffect> MakeForceFieldEffect(Battle&);
std::unique_ptr<BaseEffect> MakeTrackEffect(Battle&);
std::unique_ptr<BaseEffect> MakeTeleportEffect(Battle&);
std::unique_ptr<BaseEffect> MakeBulletReloadEffect(Battle&);
std::unique_ptr<BaseEffect> MakeDestroyEffect(Battle&);
std::unique_ptr<BaseEffect> MakeZoomPrefabEffect(Battle&);
std::unique_ptr<BaseEffect> MakeCastSpellEffect(Battle&);
std::unique_ptr<BaseEffect> MakeInterruptSpellEffect(Battle&);
std::unique_ptr<BaseEffect> MakeBarrierEffect(Battle&);
std::unique_ptr<BaseEffect> MakeEotBurstEffect(Battle&);
std::unique_ptr<BaseEffect> MakeReloadCompleteEffect(Battle&);
std::unique_ptr<BaseEffect> MakeLightChainEffect(Battle&);
std::unique_ptr<BaseEffect> MakeSurrounderEffect(Battle&);
std::unique_ptr<BaseEffect> MakeRateTriggerEffect(Battle&);
std::unique_ptr<BaseEffect> MakeBuffConditionCastEffect(Battle&);
std::unique_ptr<BaseEffect> MakeRateRandomEffect(Battle&);
std::unique_ptr<BaseEffect> MakeCallRandomEffect(Battle&);
std::unique_ptr<BaseEffect> MakeExtraShotEffect(Battle&);
std::unique_ptr<BaseEffect> MakeAutoCastSpellEffect(Battle&);
std::unique_ptr<BaseEffect> MakeExchangeBuffEffect(Battle&);
std::unique_ptr<BaseEffect> MakeServantTriggerEffect(Battle&);
std::unique_ptr<BaseEffect> MakeForceEffect(Battle&);
std::unique_ptr<BaseEffect> MakeResetSpellCdEffect(Battle&);

namespace {
struct EffectDef {
  EffectKind kind;
  std::unique_ptr<BaseEffect> (*make)(Battle&);
};

constexpr EffectDef kEffects[] = {
    {EffectKind::effectShot, MakeAbilityEffect},
    {EffectKind::effectDamage, MakeDamageEffect},
    {EffectKind::effectDelay, MakeDelayEffect},
    {EffectKind::effectArtEffect, MakeArtEffect},
    {EffectKind::effectShock, MakeShakeScreenEffect},
    {EffectKind::effectSummon, MakeSummonEffect},
    {EffectKind::effectTarget, MakeSetTargetEffect},
    {EffectKind::effectSound, MakeSoundEffect},
    {EffectKind::effectImpact, MakeAvatarImpactEffect},
    {EffectKind::effectAddBehaviour, MakeBuffEffect},
    {EffectKind::effectEjection, MakeEjectionEffect},
    {EffectKind::effectBounce, MakeBounceEffect},
    {EffectKind::effectPenetration, MakePenetrationEffect},
    {EffectKind::effectForceField, MakeForceFieldEffect},
    {EffectKind::effectTrack, MakeTrackEffect},
    {EffectKind::effectTeleport, MakeTeleportEffect},
    {EffectKind::effectReload, MakeBulletReloadEffect},
    {EffectKind::effectDestroy, MakeDestroyEffect},
    {EffectKind::effectPrefabZoom, MakeZoomPrefabEffect},
    {EffectKind::effectCastSpell, MakeCastSpellEffect},
    {EffectKind::effectInterruptSpell, MakeInterruptSpellEffect},
    {EffectKind::effectBarrier, MakeBarrierEffect},
    {EffectKind::effectEotBurst, MakeEotBurstEffect},
    {EffectKind::effectReloadComplete, MakeReloadCompleteEffect},
    {EffectKind::effectLightningChain, MakeLightChainEffect},
    {EffectKind::effectFunnel, MakeSurrounderEffect},
    {EffectKind::effectRate, MakeRateTriggerEffect},
    {EffectKind::effectBuffConditionCast, MakeBuffConditionCastEffect},
    {EffectKind::effectRateRandom, MakeRateRandomEffect},
    {EffectKind::effectRandom, MakeCallRandomEffect},
    {EffectKind::effectExtraShot, MakeExtraShotEffect},
    {EffectKind::effectAutoCastSpell, MakeAutoCastSpellEffect},
    {EffectKind::effectExchangeBehaviour, MakeExchangeBuffEffect},
    {EffectKind::effectServantTrigger, MakeServantTriggerEffect},
    {EffectKind::effectForce, MakeForceEffect},
    {EffectKind::effectRefreshSpellCd, MakeResetSpellCdEffect},
};
}  // namespace

std::unique_ptr<BaseEffect> MakeEffect(Battle& battle, EffectKind kind) {
  const auto found =
      std::find_if(std::begin(kEffects), std::end(kEffects), [&](const EffectDef& def) { return def.kind == kind; });
  return found == std::end(kEffects) ? std::make_unique<BaseEffect>(battle) : found->make(battle);
}

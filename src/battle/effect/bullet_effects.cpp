#include <algorithm>

#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/data/unit_data.h"
#include "battle/effect/base_effect.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/bullet_bank_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/weapon/weapon.h"

// Effects on bullets, muzzles and ammunition.

namespace {
// ----- Bullets, which send these effects themselves -----

// "effectEjection": started on whom the bullet hit, sends it on to the next target around.
class EjectionEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const auto* call = data_->effectEjection_Call();
    auto* bullet = dynamic_cast<BaseBullet*>(sender_.get());
    if (!call || !bullet) return;
    if (bullet->ejectionTimes >= call->effectEjection_Times()) {
      bullet->ChangeFixedDmgRate(call->effectEjection_DamageChange());
      return bullet->Finish();
    }
    Avatar* next = host_->AsAvatar() ? FindNext(*bullet, *call) : nullptr;
    bullet->SetupTarget(next);
    if (bullet->ejectionTimes > 0 && host_->AsAvatar()) {  // the first time leaves the damage as it is
      bullet->ChangeFixedDmgRate(call->effectEjection_DamageChange());
    }
    if (!next) return bullet->Finish();
    ++bullet->ejectionTimes;
    StartEffects(*call, bullet->GetPosition());
  }

 private:
  Avatar* FindNext(BaseBullet& bullet, const EffectEjectionData::Reader& call) const {
    List<IEntity*> targets;
    TargetSearch(call.effectEjection_CollisionTarget(), {bullet, &bullet, logic_}).Find(targets);
    for (IEntity* target : targets) {
      const Fixed distance = Distance(target->GetPosition(), bullet.GetPosition()) * 1000;
      if (target->IsDead() || target == host_ || distance > call.effectEjection_Range()) continue;
      if (Avatar* avatar = target->AsAvatar()) return avatar;
    }
    return nullptr;
  }

  void StartEffects(const EffectEjectionData::Reader& call, Vec2 position) const {
    Avatar* owner = logic_ ? logic_->GetOwner() : nullptr;
    if (!owner) return;
    const EffectOtherParam params{.dir = kRight2, .hitPos = position};
    const EffectStarter effects{owner, logic_, &params};
    effects.Start(*owner, call.triggerEffects());
  }
};

// "effectBounce": started on the bullet's owner, throws it back from a wall.
class BounceEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const auto* call = data_->effectBounce_Call();
    auto* bullet = dynamic_cast<BaseBullet*>(sender_.get());
    if (!call || !bullet || !params_ || params_->dir == Vec2()) return;
    if (bullet->bounceTime() >= call->effectBounce_Times()) return bullet->Finish();
    bullet->Bounce(Reflected(params_->dir), params_->hitPos);
  }

 private:
  // The wall's side is guessed from the direction alone. That is right for ceilings and walls on the left; off floors
  // and walls on the right, flat hits leave at an angle of their own, which patterns of bullets were tuned with.
  static Vec2 Reflected(Vec2 direction) {
    const Vec2 back = -direction;
    const Vec2 horizontal = back.x >= 0 ? kRight2 : -kRight2, vertical = back.y >= 0 ? kUp2 : -kUp2;
    const bool isHorizontal = Angle(back, vertical) >= 45;
    const bool isClockwise = isHorizontal ? back.y > 0 : back.x > 0;
    const Fixed turn = Angle(back, isHorizontal ? horizontal : vertical) * 2;
    return back.Turned(isClockwise ? 360 - turn : turn);
  }
};

// "effectPenetration": nothing is left for it to do. Bullets count by a rule of their own what they pass through, but
// documents still name it.
class PenetrationEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;
};

// ----- Damage over time -----

// "effectEotBurst": buffs that hurt or heal over time do so at once, on all around a place.
class EotBurstEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const auto* call = data_->effectEotBurst_Call();
    if (!call) return;
    const FoundPosition center = SearchPosition(call->effectEotBurst_Position(), Context());
    const int range = call->effectEotBurst_Range();
    if (center.type == SearchPositionType::None) return;
    for (const auto& target : FindTargets(call->effectEotBurst_Target())) {
      if (target->IsDead() || (range >= 1 && Distance(target->GetPosition(), center.position) * 1000 > range)) continue;
      if (Burst(*target, *call)) StartOn(*target, call->effectEotBurst_ArtEffect());
    }
  }

 private:
  static bool Burst(IEntity& target, const EffectEotBurstData::Reader& call) {
    if (!target.buffMgr) return false;
    List<BaseBehaviour*> buffs;
    target.buffMgr->GetBuffsByType(BehaviourKind::behaviourEotBuff, buffs);
    bool hasBurst = false;
    for (BaseBehaviour* buff : buffs) {
      const auto* eot = buff->curUnitData().behaviourEotBuff_Call();
      if (!eot || eot->behaviourEotBuff_Type() != call.effectEotBurst_Type()) continue;
      buff->Burst();
      if (call.effectEotBurst_Clear() == 1) buff->Finish();
      hasBurst = true;
    }
    return hasBurst;
  }
};

// ----- Shots -----

// "effectShot": fires a muzzle of its own.
class AbilityEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const auto* call = data_->effectShot_Call();
    if (!call) return;
    const AbilityData* record = call->effectShot_Structure();
    if (!record) record = battle_.unitData->GetDocument<AbilityData>(call->effectShot_Structure_Path());
    if (record) muzzle_ = MakeMuzzle(battle_, logic_, *host_, *record, false);
    if (!muzzle_) return;
    muzzle_->StartTrigger();
    GoOn();
  }

  // When its host is gone, what was fired flies on.
  void Dispose() override {
    if (muzzle_) muzzle_->ReleaseBullets();
  }

 protected:
  void Frame() override {
    if (muzzle_->IsEnd()) return Finish();
    muzzle_->Update();
  }
  void End() override {
    if (muzzle_ && !muzzle_->IsEnd()) muzzle_->Dispose(true);
  }

 private:
  Counted<BaseMuzzle> muzzle_;
};

// "effectExtraShot": the weapon in its host's hand fires some more volleys.
class ExtraShotEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const Avatar* avatar = host_->AsAvatar();
    Weapon* weapon = avatar && avatar->weaponMgr ? avatar->weaponMgr->GetActiveWeapon() : nullptr;
    if (!weapon || !data_->effectExtraShot_Call()) return;
    weapon->GetOtherMuzzles(muzzles_);
    interval_ = weapon->GetInterval().Floor();
    GoOn();
  }

 protected:
  void FirstFrame() override { Frame(); }
  void Frame() override {
    const bool isDue = IsNextDue(), isOver = isDue && isReleased_;
    if (isOver) {
      Release(true);
    } else if (!isReleased_) {
      if (isDue) FireVolley();
      isReleased_ = volleys_ >= data_->effectExtraShot_Call()->effectExtraShot_Num();
      if (isReleased_) Release(false);
    }
    StepMuzzles();  // a volley leaves a frame after its trigger
    if (isOver) Finish();
  }
  void End() override {
    Release(true);
    for (const auto& muzzle : muzzles_) muzzle->ReleaseBullets();
  }

 private:
  bool IsNextDue() const { return battle_.frameCount() - shotTime_ >= interval_; }
  void FireVolley() {
    for (const auto& muzzle : muzzles_) {
      muzzle->StartTrigger();
      muzzle->ForceStart();
    }
    shotTime_ = battle_.frameCount();
    ++volleys_;
  }
  void StepMuzzles() {
    for (const auto& muzzle : muzzles_) muzzle->Update();
  }
  // Those that repeat their shots while they are held are released last.
  void Release(bool isRepeating) {
    for (const auto& muzzle : muzzles_) {
      const auto* mode = muzzle->curData().abilityShotMode();
      const bool repeats = mode && mode->Record().kind == MuzzleKind::abilityShotMode_Mode_Chant;
      if (repeats == isRepeating) muzzle->EndTrigger();
    }
  }

  List<Counted<BaseMuzzle>> muzzles_;
  int interval_ = 0;  // frames between volleys
  int shotTime_ = 0;  // frame of the last
  int volleys_ = 0;
  bool isReleased_ = false;  // all volleys are on their way
};

// ----- Ammunition -----

// "effectReload": gives the weapon in its host's hand bullets, into its magazine or for later.
class BulletReloadEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    const auto* call = data_->effectReload_Call();
    Avatar* avatar = host_->AsAvatar();
    if (!call || !avatar) return;
    const int chance = call->effectReload_TriggerRate();
    if (chance != 1000 && battle_.random.Range(0, 1000) > chance) return;
    Weapon* weapon = avatar->weaponMgr ? avatar->weaponMgr->GetActiveWeapon() : nullptr;
    if (!weapon) return;
    const int amount = call->effectReload_AddValue(), rate = call->effectReload_Rate(),
              least = call->effectReload_LowerLimit();
    if (call->effectReload_Type_Current()) {
      weapon->AddBullets({amount, rate, least, call->effectReload_Cousume()}, true);
    } else if (weapon->magazine().IsColored() && avatar->bulletBankMgr) {
      const auto& data = weapon->weaponUnitData();
      const int share = std::max(rate * data.weaponMagazineCapacity() / 1000, least);
      avatar->bulletBankMgr->UpdateBulletsByType(weapon->magazine().color(),
                                                 data.weaponBulletExchangeRate() * (amount + share));
    }
  }
};

// "effectReloadComplete"
class ReloadCompleteEffect final : public BaseEffect {
 public:
  using BaseEffect::BaseEffect;

  void Begin() override {
    Avatar* avatar = host_->AsAvatar();
    if (avatar && avatar->weaponMgr) avatar->weaponMgr->ForceReload();
  }
};
}  // namespace

EFFECT_KIND(AbilityEffect)
EFFECT_KIND(EjectionEffect)
EFFECT_KIND(BounceEffect)
EFFECT_KIND(PenetrationEffect)
EFFECT_KIND(BulletReloadEffect)
EFFECT_KIND(EotBurstEffect)
EFFECT_KIND(ReloadCompleteEffect)
EFFECT_KIND(ExtraShotEffect)

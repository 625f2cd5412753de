#include <algorithm>
#include <utility>

#include "battle/battle.h"
#include "battle/buff/listener_buff.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/health_mgr.h"
#include "config/cells.h"
#include "config/enums/element.h"

namespace {
Shield* ShieldOf(Avatar* avatar) { return avatar && avatar->healthMgr ? &avatar->healthMgr->shield : nullptr; }

// "behaviourShield": its owner has a shield. Some end when it breaks; others stay, and a ShieldRecoverBuff brings the
// shield back.
class CastShieldBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourShield_Call(); }
  int Element() const {
    return Call().behaviourShield_Element() != 0 ? Call().behaviourShield_Element() : owner_->GetElementType();
  }

  void SetupParams() override {
    SetupSearch(Call().behaviourShield_BrokenEffect_Target());
    Listen(&CastShieldBuff::OnShieldEnergyOutMsg);
  }
  void Begin() override {
    const auto& call = Call();
    const auto [value, rate] = CellFields<int, 2>(call.behaviourShield_Value());
    SetupShield(value, rate, true);
    if (Shield* shield = ShieldOf(OwnerAvatar())) Listen(shield->recovers, &CastShieldBuff::OnRecoverStart);
    grants_.Give(*owner_, owner_, logic_, call.buffs());
    for (IEntity* target : FindTargets(MakeSearch(call.behaviourShield_ActiveEffect_Target()))) {
      Start(call.activeEffects(), *target);
    }
  }

  // The shield follows what modifies its recovery.
  void Frame() override {
    const std::pair recovery{Call().behaviourShield_Recover_Time(), Call().behaviourShield_Recover_Injure()};
    Shield* shield = ShieldOf(OwnerAvatar());
    if (std::exchange(recovery_, recovery) != recovery && shield) shield->SetRecovery(recovery.first, recovery.second);
  }

  void OnRecoverStart() { PlayArt("effect_appear"); }
  void OnShieldEnergyOutMsg(const ShieldEnergyOutMsg& message) {
    if (message.entity != owner_) return;
    PlayArt("effect_disappear");
    StartBrokenEffects();
    if (Call().behaviourShield_EnergyOutEnd() == 1) return Finish();
    grants_.TakeBack();
    if (Shield* shield = ShieldOf(OwnerAvatar())) shield->TurnOn(false);
  }
  void StartBrokenEffects() {
    const auto& call = Call();
    if (!search_ || !IsTime(call.behaviourShield_BrokenEffect_Interval())) return;
    for (IEntity* target : FindTargets()) {
      Start(call.brokenEffects(), *target);
    }
    Stamp();
  }

  void TakeBack() override {
    grants_.TakeBack();
    SetupShield(0, 0, false);
  }

  // Without value and rate the shield keeps what it holds, for whoever switches it on again.
  void SetupShield(int value, int rate, bool isOn) {
    Shield* shield = ShieldOf(OwnerAvatar());
    if (!shield) return;
    recovery_ = {Call().behaviourShield_Recover_Time(), Call().behaviourShield_Recover_Injure()};
    shield->Set({.element = Element(),
                 .addValue = value,
                 .addRate = rate,
                 .recovery = recovery_.first,
                 .pause = recovery_.second,
                 .initRate = Call().behaviourShield_InitialRate()});
    shield->TurnOn(isOn);
  }

  void PlayArt(std::string_view clip) const {
    if (artEffectUid_ >= 0) battle_.Show(EffectAnimated{artEffectUid_, clip});
  }
  void DisableArtEffect() override {
    if (artEffectUid_ >= 0) owner_->body.DisableEffectByID(std::exchange(artEffectUid_, -1), kHalf);
  }

  std::pair<int, int> recovery_;  // as the shield has it
  Grants grants_;
};

// "behaviourShieldRecover": fills the owner's shield in steps, and switches it on when it ends.
class ShieldRecoverBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourShieldRecover_Call(); }

  void SetupParams() override {
    SetupSearch(Call().behaviourShieldRecover_FullEffect_Target());
    if (Shield* shield = ShieldOf(OwnerAvatar())) Listen(shield->changed, &ShieldRecoverBuff::OnShieldChange);
  }
  void FirstFrame() override {
    TellStart();
    waited_ = Call().behaviourShieldRecover_Fps();
  }
  void Frame() override {
    Shield* shield = ShieldOf(OwnerAvatar());
    if (++waited_ < Call().behaviourShieldRecover_Fps() || !shield) return;
    waited_ = 0;
    shield->Change(shield->maximum() * Call().behaviourShieldRecover_Speed() / 1000);
  }
  void End() override {
    Shield* shield = ShieldOf(OwnerAvatar());
    if (!shield) return;
    shield->EndPause();
    shield->TurnOn(true);
  }

  void TellStart() const {
    const Shield* shield = ShieldOf(OwnerAvatar());
    if (!shield) return;
    shield->TellRecovery();
    shield->Show(true);
  }
  void OnShieldChange(std::int64_t rate, std::int64_t, std::int64_t) {
    const std::int64_t before = std::exchange(lastRate_, rate);
    if (rate < 1000) {
      if (rate != 0 && before == 0) TellStart();
      return;
    }
    const auto& call = Call();
    for (IEntity* target : FindTargets()) {
      Start(call.fullEffects(), *target);
    }
    Finish();
  }

  int waited_ = 0;  // frames since the last step
  std::int64_t lastRate_ = -1;
};

// "behaviourShieldHp": its owner's weapon hits shields of some elements harder.
class ShieldHpBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

  std::int64_t GetShieldIncDmgData(const DamageTypeData& hit, int element) override {
    const auto& call = *data_->behaviourShieldHp_Call();
    const bool isMeant = hit.weaponPosition == call.behaviourShieldHp_WeaponPos() &&
                         IntList(call.behaviourShieldHp_ShieldElement()).Contains(element);
    return isMeant ? std::int64_t(call.behaviourShieldHp_AddValue()) * stackTimes() : 0;
  }
};

// "behaviourBreakShield": its owner breaks another's shield.
class BreakShieldBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  void SetupParams() override { Listen(&BreakShieldBuff::OnShieldEnergyOutMsg); }

  void OnShieldEnergyOutMsg(const ShieldEnergyOutMsg& message) {
    const auto& call = *data_->behaviourBreakShield_Call();
    if (message.killerId != owner_->entityId) return;
    IEntity& target = call.behaviourBreakShield_EffectCarrier() != 0 ? *message.entity : *owner_;
    if (target.IsDead()) return;
    Start(call.effects(), target);
  }
};

// "behaviourBuffDisappear": a buff ends, whoever carried it.
class BuffDisappearBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  const auto& Call() const { return *data_->behaviourBuffDisappear_Call(); }

  void SetupParams() override {
    SetupSearch(Call().behaviourBuffDisappear_Target());
    Listen(&BuffDisappearBuff::OnBuffEndMsg);
  }

  void OnBuffEndMsg(const BuffEndMsg& message) {
    const auto& call = Call();
    const Keywords keyword = call.behaviourBuffDisappear_Keyword();
    if (!keyword.empty() && message.buff->GetKeyword() != keyword) return;
    Answer([&] {
      for (IEntity* target : FindTargets()) {
        Start(call.effects(), *target);
      }
    });
  }
};
}  // namespace

BUFF_KIND(CastShieldBuff)
BUFF_KIND(BuffDisappearBuff)
BUFF_KIND(ShieldRecoverBuff)
BUFF_KIND(ShieldHpBuff)
BUFF_KIND(BreakShieldBuff)

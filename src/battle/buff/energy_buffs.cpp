/*
 * Three buffs that change how the owner gains energy, or hold other buffs by the element of its
 * weapon. The first two hand their numbers to the hero at Begin, keep them in fields and hand them
 * back in TakeBack; the first also adds servant energy with the beats of its pulse. The third
 * judges the active weapon at Begin and again with each weapon message for its owner.
 */
#include <utility>

#include "battle/battle.h"
#include "battle/buff/listener_buff.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/hero.h"
#include "battle/weapon/weapon.h"

namespace {
// "behaviourTransferEnergyModify": the hero gains the energy for its servant's form faster, and some of it by itself.
class TransferEnergyModifyBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

 private:
  const auto& Call() const { return *data_->behaviourTransferEnergyModify_Call(); }

  void Begin() override {
    rate_ = Call().behaviourTransferEnergyModify_Energy();
    multiplier_ = Call().behaviourTransferEnergyModify_EnergyRate();
    if (Hero* hero = OwnerHero()) hero->AddTransferEnergyData(rate_, multiplier_, true);
  }
  void TakeBack() override {
    // The rate goes back negated, the multiplier with its sign kept and false as the last
    // argument. Both come from the fields, so it is the same pair that Begin gave.
    if (Hero* hero = OwnerHero()) hero->AddTransferEnergyData(-rate_, multiplier_, false);
  }

  void FirstFrame() override {
    pulse_.Start(Now(), Call().behaviourTransferEnergyModify_RecoverInterval(),
                 Call().behaviourTransferEnergyModify_RecoverAtOnce() != 0);
  }
  void Frame() override {
    if (!pulse_.Beats(Now(), Call().behaviourTransferEnergyModify_RecoverInterval())) return;
    const int energy = Call().behaviourTransferEnergyModify_RecoverValue();
    Hero* hero = OwnerHero();
    if (hero && energy > 0) hero->AddServantEnergy(energy, 0);
  }

  int rate_ = 0, multiplier_ = 0;
  Pulse pulse_;
};

// "behaviourElementEnergyModify": the hero's hits build up element reactions faster.
class ElementEnergyModifyBuff final : public BaseBehaviour {
 public:
  using BaseBehaviour::BaseBehaviour;

 private:
  void Begin() override {
    const auto& call = *data_->behaviourElementEnergyModify_Call();
    rate_ = call.behaviourElementEnergyModify_Energy();
    multiplier_ = call.behaviourElementEnergyModify_EnergyRate();
    if (Hero* hero = OwnerHero()) hero->AddElementEnergyData(rate_, multiplier_, true);
  }
  void TakeBack() override {
    if (Hero* hero = OwnerHero()) hero->AddElementEnergyData(-rate_, multiplier_, false);
  }

  int rate_ = 0, multiplier_ = 0;
};

// "behaviourWeaponElement": gives buffs to the owner while the weapon in its hand deals damage of one element.
class WeaponElementBuff final : public BaseListenerBuff {
 public:
  using BaseListenerBuff::BaseListenerBuff;

 private:
  void SetupParams() override { Listen(&WeaponElementBuff::OnUpdateWeaponMsg); }
  void Begin() override {
    const WeaponMgr* weapons = OwnerWeapons();
    // Messages tell only of later changes, so the weapon already in hand is judged here. Without
    // one, nothing is judged until a message brings it.
    if (const Weapon* weapon = weapons ? weapons->GetActiveWeapon() : nullptr) Judge(*weapon);
  }
  void OnUpdateWeaponMsg(const UpdateWeaponMsg& message) {
    if (message.entity == owner_ && message.weapon) Judge(*message.weapon);
  }

  void Judge(const Weapon& weapon) {
    const auto& call = *data_->behaviourWeaponElement_Call();
    // Called for a match and a mismatch alike: the false case is what tells HoldBuffs that the
    // element doesn't fit.
    HoldBuffs(weapon.GetLogicElementType() == call.behaviourWeaponElement_Element(), call.buffs());
  }
};
}  // namespace

BUFF_KIND(TransferEnergyModifyBuff)
BUFF_KIND(ElementEnergyModifyBuff)
BUFF_KIND(WeaponElementBuff)

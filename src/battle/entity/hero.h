#pragma once
#include "battle/entity/avatar.h"

class PlayerCtrlMgr;
class PlayerCtrlRenderer;

// A player's hero: control by stick and buttons, dodging with charges, the servant's form, and the energies that hits
// give.
class Hero final : public Avatar {
 public:
  explicit Hero(Battle& battle);
  ~Hero() override;
  using Avatar::AsHero;
  Hero* AsHero() override { return this; }

  void Update() override;
  int GetSpeed() const override;
  bool IsInJoyControlState() const override;
  void RunDeadLogic() override;
  void Dispose() override;

  // Dodge. Times in frames.
  void DodgeAction(Vec2 direction);
  void EndDodgeAction();
  bool IsHasDodgeTimes() const { return curDodgeTimes_ > 0; }
  int GetDodgeTimes() const { return curDodgeTimes_; }
  int GetDodgeChargeMaxTimes() const;
  int GetDodgeChargeTime() const;
  int dodgeChargeStart() const { return curChargeTime_; }  // frame in which the next charge began to come
  void ChangeDodgeAttrs(int chargeTime, int chargeMaxTimes, int addCurTime);
  void SetupInvincibleExtendTime(int addValue) { invincibleExtTime_ += addValue; }

  // Invincibility after a hit.
  void SetupRevDmgTime();
  void SetupExtraShineTime(int blinks) { extraBlinks_ += blinks; }
  Fixed GetUntouchableTime() const;

  void SetLockState(bool isLock) override;
  void ClickDown();
  void ClickUp();
  Owned<PlayerCtrlMgr> playerCtrlMgr;            // buttons
  Owned<PlayerCtrlRenderer> playerCtrlRenderer;  // sticks

  // The servant's form, and the energy for it, by the equipment position of the weapon.
  void ServantTransformModel();
  void ResumeServantModel(const BattleServantData& servant = {});  // empty: the one whose form it has
  bool IsInServantState() const;
  void AddServantEnergy(int energy, int equipPos);
  void ClearServantEnergy(int equipPos);
  int GetServantEnergy(int equipPos) const;
  bool IsServantEnergyFull(int tplId) const;

  // Rates of the energies.
  void AddSpellEnergy(int curStar, int itemId);
  void AddSpellAttrData(int energyRate, int times, int multRate, bool isAdd);
  int GetSpellEnergyRate() const { return spellEnergy_.Rate(); }
  void AddTransferEnergyData(int energyRate, int multRate, bool isAdd);
  int GetTransferEnergyRate() const { return transferEnergy_.Rate(); }
  void AddElementEnergyData(int energyRate, int multRate, bool isAdd);
  int GetElementEnergyRate() const { return elementEnergy_.Rate(); }

 protected:
  void InitComponents() override;
  void RemoveRefences() override;
  void RevDmgFixed(DamageTypeData& damage) override;
  void PlayHitAction(bool ignoreImmune) override;

 private:
  // 1000 times each multiplier / 1000 in turn, plus the sum.
  struct EnergyRate {
    int sum = 0;
    List<int> multipliers;
    int Rate() const;
    void Change(int rate, int multiplier, bool isAdd);
  };
  struct WpServantChangeData {
    int equipPos = 0;
    int servantEnergy = 0;
    bool isInTransformState = false;
  };

  bool IsInDodgeTime() const;
  int GetInvincibleExtendTime() const;
  int ActiveEquipPos() const;  // of the weapon in hand, 0 for none
  void SpendDodge();
  void TellDodgeCharge(bool isAdded);
  void TellServantEnergy();
  void ShowModel(bool isServant);
  void UpdateDodgeCharge();
  void UpdateRush();
  void UpdateUntouchable();

  int curDodgeTimes_ = 0;
  int curChargeTime_ = 0;  // frame
  int chargeTmpTime_ = 0, chargeMaxTmpTimes_ = 0;
  int startTime_ = 0, endRushTime_ = 0;  // frames of the current or last rush
  bool inEndRush_ = false;
  Vec2 rushDir_;
  int dodgeSpeed_ = 0;
  int invincibleExtTime_ = 0;
  int lastHitTime_ = 0;
  int extraBlinks_ = 0;
  bool inTransformTime_ = false;
  int transformTime_ = 0, totalTransTime_ = 30;
  BattleServantData curServantData_;
  WpServantChangeData wpServantDatas_[2] = {{1}, {2}};
  EnergyRate spellEnergy_, transferEnergy_, elementEnergy_;
};

#pragma once
#include <cstdint>

#include "base/msg_id.h"
#include "battle/data/logic_base.h"
#include "battle/data/records/skill.h"
#include "battle/phase.h"
#include "battle/skill/skill_charges.h"

class FocusMgr;
struct SpellData;

// A skill: casting with its wind-up and end, and the mana that it costs. When it can be cast again is told by its
// charges. It pays for the damage of what it fires. Whoever casts it asks before whether it is ready: a cast always
// begins.
class BaseSkill final : public ILogicBase {
 public:
  BaseSkill(Battle& battle, Avatar& owner);
  ~BaseSkill() override;
  // False without a row or its document; such a skill is of no use.
  bool Init(int skillId);
  void Dispose();

  const SpellData& tplData() const { return *row_; }
  const SkillUnitReader& curData() const { return *data_; }
  int skillUid() const { return uid_; }
  bool servantSign = false;   // a servant, weapon, talent or the like gave it
  bool inBattleSign = false;  // gained during the battle
  bool isUndone = false;      // its buffs and effects were taken away

  // Casting. A toggled skill goes on and off by turns, and costs mana every second while it is on.
  void Trigger(Vec2 pos, bool isRelease, bool isEnterCD) override;
  void TriggerAuto(Vec2 pos, bool isRelease, bool isEnterCD);  // without toggling
  void Update() override;
  void ForceEnd(bool needRemoveBuff, bool isForce);
  void EnterDead();
  void RemoveAllSkillEffect();
  void SetupFireDirection(Vec2 direction) { fireDir_ = direction; }
  bool IsEnd() const { return phase_ == Phase::kOver; }
  bool IsInInvalid() const { return phase_ == Phase::kNone; }
  bool IsPassive() const { return data_->spllIsPassive(); }
  bool IsToggled() const;
  bool GetActiveSkillState() const { return activeSpell_; }  // a toggled one is on
  int GetAnimatorIndex() const;  // of its "attack" animation; below 0 for skills that behaviours don't choose

  SkillCharges charges{*this};
  bool CanRelease() const;  // what a player's button asks: the pause between casts, a charge and the mana
  void ClearCd();

  int GetCostEnergy() const { return data_->spellCostEnergy(); }  // mana for a cast
  bool IsCostEnergyEnough() const;

  // ILogicBase
  bool IsTriggerOver() const override { return true; }
  DamageAnswer GetDmgRate(IEntity& target, const DamageRequest& request) override;
  std::int64_t GetWeaponAtkValue(std::int64_t curDamage) override;
  int GetLogicElementType() const override;
  Fixed GetBackForce() const override { return data_->spellRepel(); }
  bool IsWeaponType() const override { return false; }
  int GetBaseLogicId() const override;
  int GetLogicUid() const override { return uid_; }
  ConfigRow GetConfigRow() const override;
  bool IsServantType() const override { return servantSign; }
  bool IsInBattleLogic() const override { return inBattleSign; }
  bool IsWeaponSwitchEnd() const override { return data_->spellAnyWeaponActive() != 1; }
  bool RunsPastDeath() const override { return data_->spellDeathInterrupt_False(); }
  Fixed GetInterval() const override { return data_->spellCd(); }
  bool IsIntervalOver() const override { return charges.IsCooledDown(); }
  Vec2 GetBaseDir(Vec2 curPos) const override;
  Vec2 GetFocusSetPosition() const override { return targetPos_; }
  Vec2 GetFocusFireDirection() const override { return fireDir_; }
  bool SetupMuzzleEffect(std::string_view path) override;

 private:
  void MakeMuzzles();

  void PreStart(bool isEnterCD);
  void AimForCast(FocusMgr& focus) const;
  void Frame();
  void End();
  void SetupAvatarSpeed(bool isAdd);
  void DisposeMuzzles(bool isDispose);

  void EndActiveSpellState();
  void DrainMana();
  void PayEnergy();

  void TellScreens(MsgId message) const;  // one of WarningRangeMsg: they carry the same

  int uid_;
  const SpellData* row_ = nullptr;
  Counted<SkillUnitReader> data_;
  Phase phase_ = Phase::kNone;
  Vec2 targetPos_, fireDir_;
  int atkFrame_ = 0;     // frames that it runs
  int moveAddRate_ = 0;  // speed change while casting
  bool activeSpell_ = false;
  int activeStartTime_ = 0;  // frames since it last cost mana
};

#pragma once
#include <cstdint>

#include "battle/data/logic_base.h"
#include "battle/data/readers.h"

class FocusMgr;
struct SpellData;

// A skill: casting with its wind-up and end, cool-down, stored charges, and mana or a pool of its own. It pays for the
// damage of what it fires. Whoever casts it asks before whether it is ready: a cast always begins.
//   base_skill.cpp    casting
//   skill_times.cpp   cool-downs, charges and energy
//   skill_damage.cpp  damage
class BaseSkill final : public ILogicBase {
 public:
  enum class State { INVALID = -1, START, RUN, END };

  BaseSkill(Battle& battle, Avatar& owner);
  ~BaseSkill() override;
  // False without a row or its document; such a skill is of no use.
  bool Init(int skillId);
  bool InitByUnitData(int skillId, const SkillUnitData& record);  // the row may be missing
  void Dispose();

  const SpellData* tplData() const { return row_; }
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
  bool IsEnd() const { return state_ == State::END; }
  bool IsInInvalid() const { return state_ == State::INVALID; }
  bool IsPassive() const;
  bool GetActiveSkillState() const { return activeSpell_; }
  int GetAtkRange() const { return data_->spellCastRange(); }
  int GetAnimatorIndex() const;  // of its "attack" animation; below 0 for skills that behaviours don't choose

  // Cool-down. A cast may be followed by another once the time between casts is over and a charge is there.
  bool IsReady() const;
  bool IsMultipleSpellReady() const;
  bool CanRelease() const;  // what a player's button asks: the time between casts, a charge and the mana
  bool IsInCastCd() const;
  void ClearCd();
  void GoOnFrom(const BaseSkill& last);  // the same skill, which was taken away meanwhile

  // Charges. One comes back at a time.
  int GetStorageTimes() const;  // at most
  int GetCurStorageTimes() const { return storageTimes_; }
  int GetCastSkillTime() const { return chargeTime_; }  // frame in which the next one began to come
  int FramesSinceCast() const { return Now() - lastPlayTime_; }
  int GetCastCoolDown() const;              // how long it takes, in 1/30 s
  void ForceSetCastTime(bool isReset);      // takes all charges, or gives all
  void AddSpellStorageTimes(int addTimes);  // to the most that it holds

  // Energy.
  int GetCostEnergy() const { return data_->spellCostEnergy(); }  // mana for a cast
  bool IsCostEnergyEnough() const;
  int spellEnergy() const { return spellEnergy_; }  // in the skill's own pool
  bool IsSpellEnergyFull() const { return !row_ || spellEnergy_ >= GetCostEnergy(); }
  void AddSpellEnergy(int addEnergy);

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
  bool IsDeadOnRun() const override;
  Fixed GetInterval() const override { return data_->spellCd(); }
  bool IsInWeaponInterval() const override { return IsReady(); }
  Vec2 GetBaseDir(Vec2 curPos) const override;
  Vec2 GetFocusSetPosition() const override { return targetPos_; }
  Vec2 GetFocusFireDirection() const override { return fireDir_; }
  bool SetupMuzzleEffect(std::string_view path) override;

 private:
  int Now() const;
  void MakeMuzzles();
  void SetupTimeDatas();

  void PreStart(bool isEnterCD);
  void AimForCast(FocusMgr& focus) const;
  void OnRun();
  void End();
  bool IsFaceLocked() const;
  void SetupAvatarSpeed(bool isAdd);
  void DisposeMuzzles(bool isDispose);

  bool IsToggled() const;
  void EndActiveSpellState();
  void DrainMana();
  void PayEnergy();

  int ChargeFrames() const { return GetCastCoolDown() * 15 / 30; }
  void UpdateSpellCD();
  int TotalEnergy() const { return GetCostEnergy() * GetStorageTimes(); }
  int StartEnergy() const;
  void TellCharges() const;
  void TellScreens(MsgId message) const;  // one of WarningRangeMsg: they carry the same

  int uid_;
  const SpellData* row_ = nullptr;
  Counted<SkillUnitReader> data_;
  State state_ = State::INVALID;
  Vec2 targetPos_, fireDir_;
  int atkFrame_ = 0;      // frames that it runs
  int moveAddRate_ = 0;   // speed change while casting
  int lastPlayTime_ = 0;  // frame of the last cast; ahead of the battle while a first cool-down waits
  int castTime_ = 0;      // the same for the listeners of cool-downs
  int chargeTime_ = 0;
  int storageTimes_ = 1, addStorageTimes_ = 0;
  int spellEnergy_ = 0;
  bool activeSpell_ = false;  // a toggled skill is on
  int activeStartTime_ = 0;   // frames since it last cost mana
};

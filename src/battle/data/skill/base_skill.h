#pragma once
#include <cstdint>

#include "battle/data/logic_base.h"
#include "battle/data/readers.h"
#include "battle/signal.h"

class BaseMuzzle;
struct SpellData;

// A skill: casting with its wind-up and end, cool-down, stored charges, and mana or a pool of its own. It pays for the
// damage of what it fires.
class BaseSkill final : public ILogicBase {
 public:
  enum class State { INVALID = -1, START, RUN, END };

  BaseSkill(Battle& battle, Avatar& owner);
  ~BaseSkill() override;
  bool Init(int skillId);  // false when its document is missing; the row may be
  bool InitByUnitData(int skillId, const SkillUnitData& record);
  void Dispose();

  const SpellData* tplData() const { return row_; }
  const SkillUnitReader& curData() const { return *data_; }
  int skillUid() const { return uid_; }
  bool servantSign = false;
  bool inBattleSign = false;
  bool isFake = false;  // its buffs and effects were taken away

  // Casting.
  void Trigger(Vec2 pos, bool isRelease, bool isEnterCD) override;  // switches toggled skills
  void TriggerAuto(Vec2 pos, bool isRelease, bool isEnterCD);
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

  // Cool-down, charges and energy.
  bool IsReady() const;
  bool IsMultipleSpellReady() const;
  bool IsInCastCd() const;
  int GetStorageTimes() const;
  int GetCurStorageTimes() const { return storageTimes_; }
  int GetCastSkillTime() const { return castCdTime_; }
  int GetCastCoolDown() const;
  void ForceSetCastTime(bool isReset);
  void AddSpellStorageTimes(int addTimes);
  void ClearCd();
  int GetCostEnergy() const;
  bool IsCostEnergyEnough() const;
  bool IsSpellEnergyFull() const;
  void AddSpellEnergy(int addEnergy);
  int spellEnergy() const { return spellEnergy_; }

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
  bool IsDeadOnRun() const override { return isDeadRun_; }
  Fixed GetInterval() const override { return data_->spellCd(); }
  bool IsInWeaponInterval() const override { return IsReady(); }
  Vec2 GetBaseDir(Vec2 curPos) const override;
  Vec2 GetFocusSetPosition() const override { return targetPos_; }
  Vec2 GetFocusFireDirection() const override { return fireDir_; }
  bool SetupMuzzleEffect(std::string_view path) override;

 private:
  void SetState(State state);
  void NormalTrigger(Vec2 pos, bool isRelease, bool isEnterCD);

  int uid_;
  const SpellData* row_ = nullptr;
  Counted<SkillUnitReader> data_;
  List<Counted<BaseMuzzle>> muzzles_;
  State state_ = State::INVALID;
  Vec2 targetPos_, fireDir_;
  int atkFrame_ = 0;
  int lastPlayTime_ = 0, castSpellTime_ = 0, castCdTime_ = 0;  // frames
  int totalEnergy_ = 0, spellEnergy_ = 0;
  int storageTimes_ = 1, addStorageTimes_ = 0;
  bool isEnterCD_ = true;
  bool isDeadRun_ = false;
  bool addSpeedTmp_ = false;
  bool activeSpell_ = false;
  int activeStartTime_ = 0;
};

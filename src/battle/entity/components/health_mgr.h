#pragma once
#include <cstdint>

#include "battle/entity/components/shield.h"
#include "battle/events.h"
#include "battle/memory.h"
#include "battle/setup.h"
#include "battle/signal.h"

class Avatar;

// Health, shield and the servant form's own health. UpdateHp is the one way in for damage and healing.
class HealthMgr : public Recycled {
 public:
  explicit HealthMgr(Avatar& owner);

  Shield shield;

  // Damage is negative. Answers whether the avatar died of it.
  bool UpdateHp(std::int64_t change, bool isCheckShield);
  void Update();  // shield recovery, drain of the servant form

  std::int64_t curAvatarHp() const { return curHp_; }
  std::int64_t curMaxHp() const { return maxHp_; }
  int GetHpRate() const;  // per mille
  bool IsHpEmpty() const { return curHp_ < 1; }
  void Reset();                    // AT_HP changed; the share stays
  void SetupHpByRate(int hpRate);  // also revives
  void EnterDead() { curHp_ = 0; }
  void ClearHp();
  bool lockHpState = false;

  void ServantModelChange(const BattleServantData& servant);
  void ClearServantState() { inServantState_ = false; }
  bool inServantState() const { return inServantState_; }
  std::int64_t servantHp() const { return servantHp_ / 1000; }
  std::int64_t servantMaxHp() const { return servantMaxHp_ / 1000; }

  using HpSignal = Signal<std::int64_t, std::int64_t, std::int64_t>;  // per mille, now, maximum
  HpSignal hpChangeEvent, servantHpChangeEvent;

 private:
  static constexpr std::int64_t kFullRate = 100000;

  bool UpdateHealHp(std::int64_t change);
  void DrainServant(std::int64_t amount);
  void Tell(const HpSignal& event, ValueChanged::Value value, std::int64_t current, std::int64_t maximum,
            std::int64_t shownMaximum) const;
  void TellHp(std::int64_t maximum) const;
  void TellServant() const;

  Avatar& owner_;
  std::int64_t curHp_ = 0, lastHp_ = 0, maxHp_ = 0;
  std::int64_t curHpRate_ = kFullRate;  // the share that a new maximum keeps
  bool inServantState_ = false;
  std::int64_t servantHp_ = 0, servantMaxHp_ = 0;  // thousandths
  std::int64_t deltaHp_ = 0, atkHp_ = 0;
};

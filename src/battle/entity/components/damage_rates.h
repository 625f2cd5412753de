#pragma once
#include <cstdint>
#include <string_view>

#include "base/vector.h"

class AttrMgr;
class Avatar;
class Battle;
struct BattleArgHelper;

// The formulas that turn the attributes of two sides into damage, as one of them asks: the other is the target where
// the attacker asks, and the attacker where the target does. Rates are per mille. Those marked * draw.
class DamageRates {
 public:
  explicit DamageRates(const Avatar& side);

  // The attacker. Without a target he hits a barrier, which takes nothing off.
  std::int64_t GetFinalAtkValue(std::int64_t attack, std::int64_t hpRate) const;
  int GetCritRate(const Avatar* target) const;
  std::int64_t GetCritDmg(const Avatar* target) const;
  std::int64_t GetMagicDamageRate(int dmgType, const Keywords& subType) const;
  std::int64_t GetElementResRate(int dmgType, const Avatar& target, const Keywords& subType) const;
  struct Ask {
    int dmgType = 0;
    bool isElement = false;
    Keywords subType = {};
    std::int64_t logicRate = 0, summonRate = 0;
  };
  std::int64_t GetDamageRate(const Avatar& target, const Ask& ask, bool& isCrit) const;   // *
  std::int64_t GetDamageRateNoTarget(const Ask& ask, bool isShield, bool& isCrit) const;  // *
  std::int64_t GetExtDmgValue(int dmgType, const Avatar* target, bool isElement, const Keywords& subType) const;

  // The target.
  std::int64_t GetArmorReduceRate(const Avatar& attacker) const;
  std::int64_t GetParRate(const Avatar& attacker) const;
  std::int64_t GetRestraintDmgRate(const Avatar& attacker, bool& isPar) const;  // *

  // How attributes change attack and armour with the health that is left. Scores ask them of a build, too.
  static std::int64_t RaiseByHealth(const AttrMgr& attrs, const BattleArgHelper& args, std::int64_t attack,
                                    std::int64_t hpRate, Fixed staminaWeight, Fixed enmityWeight);
  static std::int64_t GetGarrisonParam(const AttrMgr& attrs, const BattleArgHelper& args, std::int64_t hpRate);

 private:
  int RollCrit(const Avatar* target, bool& isCrit) const;

  const Avatar& side_;
  const AttrMgr& attrs_;
  const BattleArgHelper& args_;
};

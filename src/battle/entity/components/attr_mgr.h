#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "battle/avatar_data.h"
#include "battle/memory.h"
#include "battle/setup.h"
#include "battle/signal.h"
#include "battle/state_count.h"
#include "config/enums/attrtype.h"

class Avatar;
class Battle;
struct BattleArgHelper;

// The attributes of an avatar, in three layers: a base from its build, temporary ones that buffs, skills and servants
// add and take back, and fixed rules that only grow. Also the formulas that turn the attributes of two sides into
// damage, and the scores of a build; for those it lives without a battle.
//   attr_mgr.cpp      layers
//   attr_damage.cpp   damage
//   attr_scores.cpp   scores, and the bonuses that a build's skills and servants give
//
// A subType names the weapon types that a value is asked for, joined by ","; empty asks for what applies to all.
class AttrMgr : public Recycled {
 public:
  explicit AttrMgr(const AvatarData& build);
  AttrMgr(Avatar& owner, const AvatarData& build);

  std::int64_t GetAttrValue(AttrType type, std::string_view subType = {}) const;    // final
  std::int64_t GetAttrInValue(AttrType type, std::string_view subType = {}) const;  // sum of flat amounts
  std::int64_t GetAttrRate(AttrType type, std::string_view subType = {}) const;     // sum of rates
  int avgLevel() const { return dmgAvgLevel_; }
  int GetElementType() const;

  void AddBaseAttrs(AttrType type, std::int64_t addValue, std::int64_t addRate);
  void CleanBaseAttrs() { base_ = {}; }
  // The texts of subTypes stay valid as long as the battle: they come from documents and tables.
  void SetupTmpAttrData(AttrType type, std::int64_t addValue, std::int64_t addRate, std::string_view subType = {});
  void SetTmpAttrDatas(std::span<const AttrData> attrs, bool isAdd);
  void SetupFixAttrDatas(std::string_view groups);
  void SetupActiveWeapon(bool isActive, const EquipInfoData& weapon);
  void SetupSoulHostelAttrs(std::span<const BattleSoulHostelData> hostels);
  void ActiveEquipEffects();

  StateCount lockMoveSpeed;  // AT_SPEED reads 0 while it is held

  // Type, added amount, added rate; every temporary change but AT_HP.
  Signal<AttrType, std::int64_t, std::int64_t> attrChangedEvent;

  // Damage. "Rate" is per mille; the other side is the target where the attacker is asked, and the attacker where the
  // target is. Those marked * draw.
  std::int64_t GetFinalAtkValue(std::int64_t attack, std::int64_t hpRate) const;
  int GetCritRate(const Avatar* target) const;  // null: a barrier, which takes nothing off
  std::int64_t GetCritDmg(const Avatar* target) const;
  std::int64_t GetGarrisonParam(std::int64_t hpRate) const;
  std::int64_t GetArmorReduceRate(const Avatar& attacker) const;
  std::int64_t GetParRate(const Avatar& attacker) const;
  std::int64_t GetRestraintDmgRate(const Avatar& attacker, bool& isPar) const;  // *
  std::int64_t GetMagicDamageRate(int dmgType, std::string_view subType) const;
  std::int64_t GetElementResRate(int dmgType, const Avatar& target, std::string_view subType) const;
  struct DamageRateAsk {
    int dmgType = 0;
    bool isElement = false;
    std::string_view subType = {};
    std::int64_t logicRate = 0, summonRate = 0;
  };
  std::int64_t GetDamageRate(const Avatar& target, const DamageRateAsk& ask, bool& isCrit) const;   // *
  std::int64_t GetDamageRateNoTarget(const DamageRateAsk& ask, bool isShield, bool& isCrit) const;  // * a barrier
  std::int64_t GetExtDmgValue(int dmgType, const Avatar* target, bool isElement, std::string_view subType) const;
  std::int64_t GetShieldHpRate(const Avatar* attacker, const Avatar* target, int dmgType, int weaponPos) const;
  static int GetElementResRate(const Battle& battle, int dmgType, int elementType);
  static int GetPointedElementRate(const Battle& battle, int dmgType, int elementType);

  // Scores, for weapon slot 1 or 2: the build with the slot's weapon active, with what the servants on the weapon and
  // all skills add. Of the player only servants and weapon parts count.
  void SetupWeaponServantAttrs(const EquipInfoData& weapon, std::span<const BattleServantData> servants);
  void SetupSkillAttrs(int weaponType, const BattlePlayerData& player);
  int GetAtkScoreValue(int weaponType, const BattlePlayerData& player) const;
  int GetDefScoreValue(int weaponType, const BattlePlayerData& player) const;

 private:
  struct Amounts {
    std::int64_t value = 0, rate = 0;
  };
  static constexpr int kTypes = Number(AttrType::AT_SERVANT_HP) + 1;

  void InitMonsterConfigs();
  void InitHeroConfigs();
  void InitEquipData();
  void SetupEquipAttrs(const EquipInfoData& equip, bool isAdd);
  Amounts BaseOf(AttrType type) const;
  const AttrData* FindTemporary(AttrType type, std::string_view subType) const;
  int RollCrit(const Avatar* target, bool& isCrit) const;
  std::int64_t RaiseByHealth(const BattleArgHelper& args, std::int64_t attack, std::int64_t hpRate, Fixed staminaWeight,
                             Fixed enmityWeight) const;

  int WeaponElement(int weaponType) const;  // 0 without a weapon
  std::int64_t SumElements(AttrType ofFire, int elements, int except, std::int64_t more, std::int64_t limit) const;
  int GetElementPeneScoreBonus(int weaponType, const BattleArgHelper& args) const;
  int GetElementDmgScoreBonus(int weaponType) const;
  int GetExtraDmgScoreBonus() const;
  int GetArmorPeneScoreBonus() const;

  Avatar* owner_ = nullptr;  // null for a score
  const AvatarData& build_;
  std::array<Amounts, kTypes> base_{};
  List<AttrData> temporary_;
  List<AttrData> fixed_;  // in the order in which they apply
  int avgLevel_ = 0;      // of what a hero wears
  int dmgAvgLevel_ = 0;
};

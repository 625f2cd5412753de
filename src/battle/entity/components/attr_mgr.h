#pragma once
#include <cstdint>
#include <span>
#include <string_view>

#include "battle/data/build/avatar_data.h"
#include "battle/memory.h"
#include "battle/setup.h"
#include "battle/signal.h"
#include "battle/state_count.h"
#include "config/enums.h"

class Avatar;
class Battle;
class IEntity;
struct BattleelementshieldData;

// The attributes of an avatar, in three layers: a base from its build, temporary ones that buffs, skills and servants
// add and take back, and fixed rules that only grow. Also the formulas that turn the attributes of two sides into
// damage, and the scores of a build; for those it lives without a battle.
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
  void CleanBaseAttrs();
  void SetupTmpAttrData(AttrType type, std::int64_t addValue, std::int64_t addRate, std::string_view subType = {});
  void SetTmpAttrDatas(std::span<const AttrData> attrs, bool isAdd);
  void SetupFixAttrDatas(std::string_view groups);
  void SetupActiveWeapon(bool isActive, const EquipInfoData& weapon);
  void SetupSkillAttrs(int weaponType);
  void SetupSoulHostelAttrs(std::span<const BattleSoulHostelData> hostels);
  void ActiveEquipEffects();

  StateCount lockMoveSpeed;  // AT_SPEED reads 0 while it is held

  // Type, added amount, added rate; every temporary change but AT_HP.
  Signal<AttrType, std::int64_t, std::int64_t> attrChangedEvent;

  // Damage. "Rate" is per mille; the other side is the target where the attacker is asked, and the attacker where the
  // target is. Those marked * draw.
  std::int64_t GetFinalAtkValue(std::int64_t attack, int hpRate) const;
  int GetCritRate(const Avatar& target) const;
  int GetCritDmg(const Avatar& target) const;
  int GetGarrisonParam(int hpRate) const;
  int GetArmorReduceRate(const Avatar& attacker) const;
  int GetParRate(const Avatar& attacker) const;
  int GetRestraintDmgRate(const Avatar& attacker, bool& isPar) const;  // *
  int GetMagicDamageRate(int dmgType, const Avatar* target, int elementType, std::string_view subType) const;
  int GetElementResRate(int dmgType, const Avatar& target, int elementType, std::string_view subType) const;
  struct DamageRateAsk {
    int dmgType = 0;
    bool isElement = false;
    int elementType = 0;
    std::string_view subType = {};
    int logicRate = 1000, summonRate = 1000;
    int weaponPos = 0;
    bool isShield = false;
  };
  int GetDamageRate(const Avatar& target, const DamageRateAsk& ask, bool& isCrit) const;  // *
  int GetDamageRateNoTarget(const DamageRateAsk& ask, bool& isCrit) const;                // * a barrier
  std::int64_t GetExtDmgValue(int dmgType, const Avatar& target, bool isElement, std::string_view subType) const;
  int GetShieldHpRate(const Avatar& attacker, const Avatar& target, int dmgType, int weaponPos) const;
  static int GetElementResRate(const Battle& battle, int dmgType, int elementType);
  static int GetPointedElementRate(const Battle& battle, int dmgType, int elementType);

  // Scores, for weapon slot 1 or 2.
  std::int64_t GetAtkScoreValue(int weaponType) const;
  std::int64_t GetDefScoreValue(int weaponType) const;

 private:
  void InitConfigs();
  void SetupEquipAttrs(const EquipInfoData& equip, bool isAdd);

  Avatar* owner_ = nullptr;  // null for a score
  const AvatarData& build_;
  List<AttrData> base_;
  List<AttrData> temporary_;
  List<List<AttrData>> fixed_;
  int avgLevel_ = 0, dmgAvgLevel_ = 0;
};

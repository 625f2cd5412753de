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

// The attributes of an avatar, in three layers: a base from its build, temporary ones that buffs, skills and servants
// add and take back, and fixed rules that only grow. For the scores of a build (build_scores.h) it lives without a
// battle. What two sides make of a hit stands in damage_rates.h.
//
// A subType names the weapon types that a value is asked for; none asks for what applies to all.
class AttrMgr : public Recycled {
 public:
  explicit AttrMgr(const AvatarData& build);
  AttrMgr(Avatar& owner, const AvatarData& build);

  std::int64_t GetAttrValue(AttrType type, const Keywords& subType = {}) const;    // final
  std::int64_t GetAttrInValue(AttrType type, const Keywords& subType = {}) const;  // sum of flat amounts
  std::int64_t GetAttrRate(AttrType type, const Keywords& subType = {}) const;     // sum of rates
  int avgLevel() const { return dmgAvgLevel_; }                                    // of a monster its own
  int gearLevel() const { return avgLevel_; }                                      // of what a hero wears
  int GetElementType() const;

  void AddBaseAttrs(AttrType type, std::int64_t addValue, std::int64_t addRate);
  void CleanBaseAttrs() { base_ = {}; }
  void SetupTmpAttrData(AttrType type, std::int64_t addValue, std::int64_t addRate, const Keywords& subType = {});
  void AddTemporary(std::string_view cell);  // of a table
  void SetTmpAttrDatas(std::span<const AttrData> attrs, bool isAdd);
  void SetupFixAttrDatas(std::string_view groups);
  void SetupActiveWeapon(bool isActive, const EquipInfoData& weapon);
  void SetupSoulHostelAttrs(std::span<const BattleSoulHostelData> hostels);

  StateCount lockMoveSpeed;  // AT_SPEED reads 0 while it is held

  // Type, added amount, added rate; every temporary change but AT_HP.
  Signal<AttrType, std::int64_t, std::int64_t> attrChangedEvent;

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
  const AttrData* FindTemporary(AttrType type, const Keywords& subType) const;

  Avatar* owner_ = nullptr;  // null for a score
  const AvatarData& build_;
  std::array<Amounts, kTypes> base_{};
  List<AttrData> temporary_;
  List<AttrData> fixed_;  // in the order in which they apply
  int avgLevel_ = 0;
  int dmgAvgLevel_ = 0;
};

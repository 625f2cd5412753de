#pragma once
#include <cstdint>
#include <string>

#include "battle/avatar_data.h"
#include "config/enums/attrtype.h"

class Assets;

// What screens tell of a weapon.
struct WeaponPanel {
  std::int64_t minDamage = 0, maxDamage = 0;  // of a shot
  int shotTimes = 0;                          // 1 and more: so many hits a shot
  float attackSpeed = 0;                      // shots a second
  float attackRange = 0;
  int magazine = 0, reserve = 0;  // bullets
  int attackRate = 0;             // what its stars make of its attack, per mille

  WeaponPanel() = default;
  WeaponPanel(const EquipInfoData& weapon, const AvatarData& build, Assets& assets);

  void SetDamage(std::int64_t attack, int stability);  // per mille; needs the rate
  float DamagePerSecond() const;
  std::string DamageText() const;
  std::string MagazineText() const;  // and its reserve, unless it needs none
};

// The flat value of an attribute that a piece of equipment has, 0 where it has none.
std::int64_t GetEquipAttr(const EquipInfoData& equip, const AvatarData& build, AttrType type);

#pragma once
#include <cstdint>
#include <string_view>

#include "battle/avatar_data.h"
#include "config/enums/attrtype.h"

// The records that travel with a hit. A weapon or skill works the damage out, the damage effect sends it, the target
// takes it.

// What a damage effect asks of the weapon or skill that pays for it.
struct DamageRequest {
  int dmgType = 0;  // CalculationType
  bool needWeaponDmg = false;
  int extDmgType = 0;
  Keywords strKeyword = {};
  int dmgValue = 0;  // flat
  int dmgRate = 0;   // per mille
};
struct DamageAnswer {
  std::int64_t damage = 0;
  bool isCrit = false;
  bool isPar = false;   // blocked
  int realDmgType = 0;  // with the weapon's element in place of "the weapon's"
};

// What the target receives.
struct DamageTypeData {
  int damageType = 0;  // FinalDmgType
  int damageSubType = 0;
  int extDamageType = 0;  // 1 single and repeated, 2 areas; the row of an element reaction
  std::int64_t revDmg = 0;
  int attackId = -1;  // logic entity id
  bool isSpell = false;
  bool isCrit = false;
  bool isPar = false;
  int dmgType = 0;  // the element: 1 fire, 2 water, 3 wind, 4 earth, 5 light, 6 dark
  bool ignoreImmune = false;
  bool isElementReaction = false;
  int weaponPosition = 0;
  bool isCheckShield = true;
};

// What the buffs of both sides are asked with while the damage is worked out.
struct BuffFilterDmgTypeData {
  int damageType = 0;
  int damageSubType = 0;
  int extDamageType = 0;
  int realDamageType = 0;
  std::int64_t curBaseAtk = 0;
  Keywords weaponType = {};
  std::int64_t curBaseDmg = 0;
  bool isCrit = false;
  int weaponPos = 0;
};

bool IsDefence(AttrType type);  // uses of buffs on it count when their owner is hit

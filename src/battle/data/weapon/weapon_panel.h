#pragma once
#include "battle/data/build/avatar_data.h"
#include "battle/data/unit_data.h"

// What a weapon's panel shows: its values as its row and document have them, without what a battle makes of them.
struct WeaponBaseAttrData {
  int amount = 0;          // bullets in the magazine
  float accuracy = 0;      // 0 to 1
  float atk_distance = 0;  // units
  float atk_speed = 0;     // shots per second
  int amount_in_bag = 0;   // bullets of its colour that a battle starts with
};

WeaponBaseAttrData GetWeaponBaseInfo(const EquipInfoData& weapon, UnitDataObjMgr& documents);

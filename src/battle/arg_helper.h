#pragma once
#include <array>
#include <cstdint>
#include <string_view>

// The combat constants, read once from the parameter tables. Times are in 1/30 s where nothing else is said, rates and
// limits per mille.
struct BattleArgHelper {
  BattleArgHelper();

  int criteRateParam1 = 0, criteRateParam2 = 0;  // critical rate curve: factor, constant
  int criteDmg = 0, minCritDamage = 0;
  int armorReduce1 = 0, armorReduce2 = 0, armorReduceUpperLimit = 0;
  int blockRate1 = 0, blockRate2 = 0, blockReduceRate = 0;
  int elementReduceUpperLimit = 0, elementPeneUpperLimit = 0, dmgDecUpperLimit = 0;
  int injuryShineTimes = 0;  // blinks of a hero after a hit
  int touchDmgRate = 0;      // of a monster's body
  int dodgeTime = 0, dodgeChargeTime = 0, dodgeChargeMaxTimes = 0, dodgeInvincibleExtTime = 0;
  int transformCost = 0;  // servant energy
  int shootingEnergyPer = 0, shootingFramePer = 0;
  int shootingSpellEnergyPer = 0, shootingSpellFramePer = 0;
  int shootingElementEnergyPer = 0, shootingElementFramePer = 0;
  int elementReactionDecayTime = 0;   // frames
  int elementReactionDecaySpeed = 0;  // thousandths of the limit per frame
  int abilityDmgParamLimit = 0, abilityHitParamLimit = 0;
  int coolDownLimit = 0, multipleSpellCd = 0, activeSpellCd = 0;
  float staminaParamA = 0, staminaParamB = 0, staminaParamC = 0;
  float enmityParamA = 0, enmityParamB = 0, enmityParamC = 0, enmityParamD = 0;
  float garrisonParamA = 0, garrisonParamB = 0, garrisonParamC = 0, garrisonParamD = 0;
  int maxReloadTime = 0;  // frames
  int maxPveRebirthTimes = 0;
  int startSpellEnergyRate = 0;                     // mana at the start, per mille
  std::array<int, 4> startBullets{}, maxBullets{};  // outside of the magazines, by BulletColorType
  float refillBelow = 0, refill = 0;                // survive battles fill these up, as shares of the maximum
};

// What a weapon's hit gives of some energy. The cell holds energy and frames for each star, the rate is the hero's, the
// others are the constants of that energy.
std::int64_t EnergyOfHit(std::string_view byStar, int star, int rate, int energyPer, int framePer);

#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/damage_rates.h"

#include <gtest/gtest.h>

#include "battle/entity/components/health_mgr.h"
#include "battle_world.h"

// Attributes and what the formulas make of them. The constants of the small world keep the curves simple: a value of
// 1000 is half of what armour or block can reach.

namespace {
using enum AttrType;

class Attributes : public BattleWorld {
 protected:
  static void Add(Avatar& avatar, AttrType type, int value, int rate = 0) {
    avatar.attrMgr->SetupTmpAttrData(type, value, rate);
  }
  static void SetHp(Avatar& avatar, int rate) { avatar.healthMgr->SetupHpByRate(rate); }

  Hero& hero = AddHero();
  Monster& monster = AddMonster({50, 0});
  const DamageRates attack{hero};
  const DamageRates defence{monster};
};

TEST_F(Attributes, AddTheirLayersInOrder) {
  AttrMgr& attrs = *hero.attrMgr;
  attrs.AddBaseAttrs(AT_DMG_INC, 500, 1000);
  attrs.SetupTmpAttrData(AT_DMG_INC, 0, 0);
  EXPECT_EQ(attrs.GetAttrValue(AT_DMG_INC), 1000);
  attrs.SetupFixAttrDatas("7,100,200&7,0,1000");
  EXPECT_EQ(attrs.GetAttrValue(AT_DMG_INC), 2640);
  EXPECT_EQ(attrs.GetAttrInValue(AT_DMG_INC), 600);
  EXPECT_EQ(attrs.GetAttrRate(AT_DMG_INC), 2200);
}

TEST_F(Attributes, StrongMonstersGrowFurther) {
  AvatarData strong = monster.avatarData;
  strong.level = 201;
  EXPECT_EQ(AttrMgr(strong).GetAttrValue(AT_ATK_MIN), 50 + 200 * 30000);
}

TEST_F(Attributes, OfAWeaponTypeCountForItAlone) {
  AttrMgr& attrs = *hero.attrMgr;
  attrs.SetupTmpAttrData(AT_BOSS_DMG, 10, 0, Keywords("rifle"));
  EXPECT_EQ(attrs.GetAttrValue(AT_BOSS_DMG), 0);
  EXPECT_EQ(attrs.GetAttrValue(AT_BOSS_DMG, Keywords("gun,rifle")), 10);
  EXPECT_EQ(attrs.GetAttrValue(AT_BOSS_DMG, Keywords("rifles")), 0);
  attrs.SetupTmpAttrData(AT_SHIELD_DMG, 5, 0);
  attrs.SetupTmpAttrData(AT_SHIELD_DMG, 10, 0, Keywords("rifle"));
  EXPECT_EQ(attrs.GetAttrValue(AT_SHIELD_DMG), 15) << "what counts for all takes in the rest";
}

TEST_F(Attributes, SpeedIsLockedAsLongAsSomebodyHoldsIt) {
  AttrMgr& attrs = *hero.attrMgr;
  attrs.lockMoveSpeed.Set(true);
  attrs.lockMoveSpeed.Set(true);
  attrs.lockMoveSpeed.Set(false);
  EXPECT_EQ(attrs.GetAttrValue(AT_SPEED), 0);
  attrs.lockMoveSpeed.Set(false);
  EXPECT_EQ(attrs.GetAttrValue(AT_SPEED), 5000);
  attrs.SetupTmpAttrData(AT_SPEED, -6000, 0);
  EXPECT_EQ(attrs.GetAttrValue(AT_SPEED), 0);
}

TEST_F(Attributes, ArmourIsPiercedAndHasALimit) {
  Add(monster, AT_DEF, 1000);
  EXPECT_EQ(defence.GetArmorReduceRate(hero), 500);
  Add(hero, AT_ARMOR_PENE, 0, 500);
  EXPECT_EQ(defence.GetArmorReduceRate(hero), 333);
  Add(hero, AT_ARMOR_PENE, 2000);
  EXPECT_EQ(defence.GetArmorReduceRate(hero), 0);
  Add(monster, AT_DEF, 1000000);
  EXPECT_EQ(defence.GetArmorReduceRate(hero), 800);
  Add(hero, AT_ARMOR_DEC_PENE, 5000);
  EXPECT_EQ(defence.GetArmorReduceRate(hero), 0);
}

TEST_F(Attributes, HealthLeftBendsAttackAndArmour) {
  Add(hero, AT_STAMINA, 1000);
  EXPECT_EQ(attack.GetFinalAtkValue(100, 1000), 200);
  EXPECT_EQ(attack.GetFinalAtkValue(100, 500), 150);
  Add(hero, AT_ENMITY, 2000);
  EXPECT_EQ(attack.GetFinalAtkValue(100, 500), 250);
  Add(monster, AT_DEF, 1000);
  Add(monster, AT_GARRISON, 1000);
  SetHp(monster, 500);
  EXPECT_EQ(defence.GetArmorReduceRate(hero), 600);
}

TEST_F(Attributes, BlocksAndCriticalHitsNeedMoreThanTheOtherSideTakesOff) {
  Add(monster, AT_BLOCK_RATE, 100);
  Add(monster, AT_BLOCK_VALUE, 1000);
  EXPECT_EQ(defence.GetParRate(hero), 600);
  Add(hero, AT_OUT_BLOCK, 1000);
  EXPECT_EQ(defence.GetParRate(hero), 0) << "then the rate doesn't count either";

  Add(hero, AT_CRIT_VALUE, 10);
  Add(hero, AT_CRIT_RATE, 50);
  EXPECT_EQ(attack.GetCritRate(nullptr), 1050);
  Add(monster, AT_CRIT_VALUE_DEC, 10);
  EXPECT_EQ(attack.GetCritRate(&monster), 50);
  Add(monster, AT_CRIT_DMG_DEC, 200);
  EXPECT_EQ(attack.GetCritDmg(&monster), 1300);
  Add(monster, AT_CRIT_DMG_DEC, 200);
  EXPECT_EQ(attack.GetCritDmg(&monster), 1200);
}

TEST_F(Attributes, ElementsMeetResistanceAndPierceIt) {
  constexpr int kWind = 3;
  Add(monster, AT_MAGIC_WIND_DEC, 0, 400);
  Add(monster, AT_MAGIC_DMG_DEC, 0, 500);
  EXPECT_EQ(attack.GetElementResRate(kWind, monster, {}), 750) << "no more than the limit";
  Add(hero, AT_MAGIC_WIND_PENE, 0, 250);
  EXPECT_EQ(attack.GetElementResRate(kWind, monster, {}), 500);
  Add(hero, AT_MAGIC_WIND_INC, 0, 1000);
  bool isCrit = true;
  EXPECT_EQ(attack.GetDamageRate(monster, {.dmgType = kWind, .isElement = true}, isCrit), 1000);
  EXPECT_FALSE(isCrit);
  Add(hero, AT_MAGIC_PENE, 0, 900);
  EXPECT_EQ(attack.GetElementResRate(kWind, monster, {}), 0) << "never a bonus";
}

TEST_F(Attributes, BonusesAndCutsAreSummedBeforeTheyCount) {
  Add(hero, AT_DMG_INC, 0, 500);
  Add(monster, AT_DMG_DEC_RATE, 5000);
  bool isCrit = false;
  EXPECT_EQ(attack.GetDamageRate(monster, {.logicRate = 200, .summonRate = 100}, isCrit), 1000);
  EXPECT_EQ(attack.GetDamageRate(monster, {.logicRate = -2000}, isCrit), 0);
  EXPECT_EQ(attack.GetDamageRateNoTarget({.logicRate = 200}, true, isCrit), 1700);
}
}  // namespace

#include <gtest/gtest.h>

#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/bullet_bank_mgr.h"
#include "battle/entity/components/element_effect_mgr.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/weapon/weapon.h"
#include "battle_world.h"
#include "config/tables/item.h"

// What avatars store up: mana, ammunition and the energy of elements.

namespace {
using Mana = BattleWorld;

TEST_F(Mana, KeepsItsShareWhenTheMaximumGrows) {
  Hero& hero = AddHero();
  MagicValueMgr& mana = *hero.magicMgr;
  EXPECT_EQ(mana.GetCurMagicValue(), 50);
  hero.attrMgr->SetupTmpAttrData(AttrType::AT_MAGIC, 50, 0);
  mana.Reset();
  EXPECT_EQ(mana.GetCurMagicValue(), 75);
  EXPECT_EQ(mana.maxMagicValue(), 150);
  mana.UpdateMagicValue(-500);
  EXPECT_EQ(mana.GetCurMagicValue(), 0);
  mana.lockMagic = true;
  mana.UpdateMagicValue(10);
  EXPECT_EQ(mana.GetCurMagicValue(), 0);
  mana.lockMagic = false;
  mana.UpdateMagicValue(1000);
  EXPECT_EQ(mana.GetCurMagicValue(), 150);
}

using Bank = BattleWorld;
constexpr auto kWhite = BulletColorType::weaponBulletColor_White;
constexpr auto kColourless = BulletColorType::weaponBulletColor_Normal;

TEST_F(Bank, StaysWithinItsLimits) {
  BulletBankMgr& bank = *AddHero().bulletBankMgr;
  EXPECT_EQ(bank.GetBulletNumByType(kWhite), 100);
  bank.PickUpBullets(kWhite, 150);
  EXPECT_EQ(bank.GetBulletNumByType(kWhite), 130);
  bank.UpdateBulletsByType(kWhite, 500);
  EXPECT_EQ(bank.GetBulletNumByType(kWhite), 200);
  bank.lockBullet = true;
  bank.UpdateBulletsByType(kWhite, -10);
  EXPECT_EQ(bank.GetBulletNumByType(kWhite), 200);
  bank.lockBullet = false;
  bank.UpdateBulletsByType(kWhite, -500);
  EXPECT_EQ(bank.GetBulletNumByType(kWhite), 0);
  bank.UpdateBulletsByType(kColourless, -5);
  bank.PickUpBullets(kColourless, 1000);
  EXPECT_GT(bank.GetBulletNumByType(kColourless), 0);
}

class SurvivorsBank : public BattleWorld {
 protected:
  SurvivorsBank() { battle.data.battleType = BattleType::BT_SURVIVE_ROGUE; }
};

TEST_F(SurvivorsBank, FillsUpWhenItRunsLow) {
  BulletBankMgr& bank = *AddHero().bulletBankMgr;
  bank.UpdateBulletsByType(kWhite, -59);
  EXPECT_EQ(bank.GetBulletNumByType(kWhite), 41);
  bank.UpdateBulletsByType(kWhite, -1);
  EXPECT_EQ(bank.GetBulletNumByType(kWhite), 140);
}

class Elements : public BattleWorld {
 protected:
  Elements() { weapon.elementEnergy = "30,1|60,1"; }
  struct Counter {
    int reactions = 0;
    void OnReaction(const ElementEffectTriggerMsg&) { ++reactions; }
  };
  void Hit(int element, int star) {
    monster.elementEffectMgr->AddElementEffectEnergy(hero, element, weapon, star, *logic, {});
  }
  int Energy() const {
    const auto* changed = Last<ValueChanged>();
    return changed && changed->value == ValueChanged::Value::kElement ? int(changed->current) : -1;
  }

  Hero& hero = AddHero();
  Monster& monster = AddMonster({50, 0}, 5);
  ItemData weapon;
  Counted<Weapon> logic = battle.Make<Weapon>(hero);
  Counter counter;
  Subscription subscription = battle.bus.Listen(&counter, &Counter::OnReaction);
};

TEST_F(Elements, ReactAtTheirLimitAndStartAnew) {
  Hit(1, 0);
  EXPECT_EQ(Energy(), -1) << "no row for this pair of elements";
  Hit(2, 0);
  EXPECT_EQ(Energy(), 30);
  Hit(2, 7);
  EXPECT_EQ(Energy(), 90) << "a star beyond the list counts as its last";
  EXPECT_EQ(counter.reactions, 0);
  Hit(2, 0);
  EXPECT_EQ(Energy(), 0);
  EXPECT_EQ(counter.reactions, 1);
}

TEST_F(Elements, DecayAfterAWhile) {
  Hit(2, 0);
  Step(45);
  EXPECT_EQ(Energy(), -1);
  Step();
  EXPECT_EQ(Energy(), 28) << "2 % of the limit each frame";
  Step(14);
  EXPECT_EQ(Energy(), 0);
}
}  // namespace

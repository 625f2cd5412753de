#include "battle/entity/components/health_mgr.h"

#include <gtest/gtest.h>

#include "battle/entity/components/attr_mgr.h"
#include "battle_world.h"

namespace {
class Health : public BattleWorld {
 protected:
  void SetupShield(const HealthMgr::Shield& shield) {
    health.SetupShieldState(shield);
    health.SetupInShieldState(true);
  }

  Monster& monster = AddMonster({50, 0});
  HealthMgr& health = *monster.healthMgr;
};

TEST_F(Health, KeepsItsShareWhenTheMaximumChanges) {
  health.SetupHpByRate(500);
  monster.attrMgr->SetupTmpAttrData(AttrType::AT_HP, 100, 0);
  EXPECT_EQ(health.curAvatarHp(), 100);
  EXPECT_EQ(health.curMaxHp(), 200);
}

TEST_F(Health, WhoLosesTheWholeMaximumDies) {
  monster.attrMgr->SetupTmpAttrData(AttrType::AT_HP, -500, 0);
  EXPECT_TRUE(Last<EntityDied>());
}

TEST_F(Health, OfABossFitsNo32Bits) {
  constexpr std::int64_t kMuch = 3'000'000'000;
  monster.attrMgr->SetupTmpAttrData(AttrType::AT_HP, kMuch - 100, 0);
  EXPECT_EQ(health.curAvatarHp(), kMuch);
  DamageTypeData damage{.revDmg = kMuch - 1};
  ASSERT_TRUE(monster.RevDmg(damage, {}));
  EXPECT_EQ(health.curAvatarHp(), 1);
}

TEST_F(Health, AShieldTakesTheWholeHit) {
  SetupShield({.element = 2, .addValue = 10});
  ASSERT_TRUE(health.HasShield());
  EXPECT_EQ(health.GetShieldType(), 2);
  DamageTypeData passes{.revDmg = 30, .isCheckShield = false};
  monster.RevDmg(passes, {});
  EXPECT_EQ(health.curAvatarHp(), 70);
  DamageTypeData hits{.revDmg = 100};
  monster.RevDmg(hits, {});
  EXPECT_EQ(health.curAvatarHp(), 70);
  EXPECT_FALSE(health.HasShield());
  EXPECT_EQ(health.GetShieldType(), 0);
}

TEST_F(Health, AShieldGrowsAgainSomeTimeAfterAHit) {
  SetupShield({.element = 2, .addValue = 300, .recoverTime = 5, .injureTime = 30, .initRate = 500});
  Step(40);
  DamageTypeData damage{.revDmg = 100};
  monster.RevDmg(damage, {});
  const auto left = health.GetShieldValue();
  Step(30);
  EXPECT_EQ(health.GetShieldValue(), left);
  for (const int grown : {1, 3, 4, 6}) {  // 1.5 a frame
    Step();
    EXPECT_EQ(health.GetShieldValue(), left + grown);
    const auto* look = Last<LookChanged>();
    EXPECT_EQ(look && look->look == LookChanged::Look::kShieldStart, grown == 1);
  }
}
}  // namespace

#include "battle/entity/components/shield.h"

#include <gtest/gtest.h>

#include "battle/entity/components/health_mgr.h"
#include "battle_world.h"

namespace {
class Shields : public BattleWorld {
 protected:
  void Give(const Shield::Strength& strength) {
    shield.Set(strength);
    shield.TurnOn(true);
  }

  Monster& monster = AddMonster({50, 0});
  Shield& shield = monster.healthMgr->shield;
};

TEST_F(Shields, TakeTheWholeHit) {
  Give({.element = 2, .addValue = 10});
  ASSERT_TRUE(shield.IsUp());
  EXPECT_EQ(shield.element(), 2);
  DamageTypeData passes{.revDmg = 30, .isCheckShield = false};
  monster.RevDmg(passes, {});
  EXPECT_EQ(monster.healthMgr->curAvatarHp(), 70);
  DamageTypeData hits{.revDmg = 100};
  monster.RevDmg(hits, {});
  EXPECT_EQ(monster.healthMgr->curAvatarHp(), 70);
  EXPECT_FALSE(shield.IsUp());
  EXPECT_EQ(shield.element(), 0);
}

TEST_F(Shields, GrowAgainSomeTimeAfterAHit) {
  Give({.element = 2, .addValue = 300, .recovery = 5, .pause = 30, .initRate = 500});
  Step(40);
  DamageTypeData damage{.revDmg = 100};
  monster.RevDmg(damage, {});
  const auto left = shield.value();
  Step(30);
  EXPECT_EQ(shield.value(), left);
  for (const int grown : {1, 3, 4, 6}) {  // 1.5 a frame
    Step();
    EXPECT_EQ(shield.value(), left + grown);
    const auto* look = Last<LookChanged>();
    EXPECT_EQ(look && look->look == LookChanged::Look::kShieldStart, grown == 1);
  }
}
}  // namespace

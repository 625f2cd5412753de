#include "battle/entity/components/health_mgr.h"

#include <gtest/gtest.h>

#include "battle/entity/components/attr_mgr.h"
#include "battle_world.h"

namespace {
class Health : public BattleWorld {
 protected:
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
}  // namespace

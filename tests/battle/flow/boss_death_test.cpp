#include "battle/flow/boss_death.h"

#include "battle/entity/components/health_mgr.h"
#include "battle_world.h"

namespace {
constexpr int kMonster = 1, kBoss = 7, kQuietBoss = 8;

class BossDeathTest : public BattleWorld {
 protected:
  BossDeathTest()
      : BattleWorld({}, {{"monster", R"({"dataList":[
            {"id":1,"type":1,"propertyType":1,"propertyId":1,"prefabPath":"Monster"},
            {"id":7,"type":1,"propertyType":1,"propertyId":1,"prefabPath":"Monster","isBoss":1},
            {"id":8,"type":1,"propertyType":1,"propertyId":1,"prefabPath":"Monster","isBoss":1,"noDeadCamera":1}]})"}}) {
    death.Listen();
  }

  static void Kill(Monster& monster) {
    DamageTypeData damage{.revDmg = monster.healthMgr->curAvatarHp()};
    monster.RevDmg(damage, {});
  }

  BossDeath death{battle};
};
}  // namespace

TEST_F(BossDeathTest, TheOthersFallWithTheBossAndTheHeroStandsUntilItIsOver) {
  Hero& hero = AddHero();
  Monster &boss = AddMonster({3, 0}, kBoss), &other = AddMonster({0, 5}, kMonster);
  Kill(boss);
  EXPECT_TRUE(death.IsRunning());
  Step(2);
  EXPECT_TRUE(other.IsDead());
  EXPECT_TRUE(hero.lockState);
  Step(BossDeath::kFrames);
  EXPECT_FALSE(death.IsRunning());
  EXPECT_FALSE(hero.lockState);
}

TEST_F(BossDeathTest, WhoHasSeenEnoughGoesOn) {
  const Hero& hero = AddHero();
  Kill(AddMonster({3, 0}, kBoss));
  Step(3);
  death.End();
  Step(2);
  EXPECT_FALSE(death.IsRunning());
  EXPECT_FALSE(hero.lockState);
}

TEST_F(BossDeathTest, SomeBossesAndAllOthersFallWithoutIt) {
  const Hero& hero = AddHero();
  for (const int monster : {kMonster, kQuietBoss}) Kill(AddMonster({3, 0}, monster));
  Step(2);
  EXPECT_FALSE(death.IsRunning());
  EXPECT_FALSE(hero.lockState);
}

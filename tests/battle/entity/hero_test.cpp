#include "battle/entity/hero.h"

#include "battle/entity/components/focus_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/player_ctrl.h"
#include "battle_world.h"

namespace {
class Heroes : public BattleWorld {
 protected:
  Heroes() { hero.userId = 7; }
  void Send(InputKind kind, Vec2 direction = {}, std::uint64_t userId = 7) {
    const BattleInput input{.kind = kind, .userId = userId, .direction = direction};
    battle.Step({&input, 1});
  }

  Hero& hero = AddHero();
};

TEST_F(Heroes, FewerChargesAtOnceWhenABuffTakesOne) {
  hero.ChangeDodgeAttrs(0, -1, 0);
  EXPECT_EQ(hero.GetDodgeTimes(), 1);
  hero.ChangeDodgeAttrs(0, 1, 0);
  EXPECT_EQ(hero.GetDodgeTimes(), 1);
}

TEST_F(Heroes, AHitLeavesThemInvincibleForAWhile) {
  Step(100);
  DamageTypeData damage{.revDmg = 10};
  ASSERT_TRUE(hero.RevDmg(damage, {}));
  EXPECT_FALSE(hero.RevDmg(damage, {}));
  Step(7);
  EXPECT_FALSE(hero.RevDmg(damage, {}));
  Step();
  EXPECT_TRUE(hero.RevDmg(damage, {}));
}

TEST_F(Heroes, AStickLetGoDuringADodgeIsLetGoAfterIt) {
  Step(16);
  Send(InputKind::kStickEnter);
  Send(InputKind::kStickMove, {1, 0});
  Send(InputKind::kDodge, {1, 0});
  Send(InputKind::kStickExit);
  EXPECT_NE(hero.playerCtrlRenderer->curMoveDir(), Vec2{});
  Step(20);
  EXPECT_EQ(hero.playerCtrlRenderer->curMoveDir(), Vec2{});
}

TEST_F(Heroes, EnergyRatesMultiplyInTheirOrder) {
  hero.AddElementEnergyData(0, 1500, true);
  hero.AddElementEnergyData(20, 500, true);
  EXPECT_EQ(hero.GetElemetEnergyRate(), 770);
  hero.AddElementEnergyData(-20, 1500, false);
  EXPECT_EQ(hero.GetElemetEnergyRate(), 500);
  hero.AddServantEnergy(400, 0);
  hero.AddServantEnergy(700, 2);
  EXPECT_EQ(hero.GetServantEnergy(1), 400);
  EXPECT_EQ(hero.GetServantEnergy(2), 1000);
  EXPECT_TRUE(hero.IsServantEnergyFull(2));
  EXPECT_FALSE(hero.IsServantEnergyFull(3));
}
}  // namespace

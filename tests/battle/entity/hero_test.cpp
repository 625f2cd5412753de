#include "battle/entity/hero.h"

#include "battle/entity/components/focus_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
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

TEST_F(Heroes, ADodgeRushesSlowsDownAndSpendsACharge) {
  Send(InputKind::kDodge, {1, 0});
  EXPECT_FALSE(hero.enterDodge) << "not in the first frames";
  Step(16);
  const int start = battle.frameCount();
  Send(InputKind::kDodge, {0, 5});
  ASSERT_TRUE(hero.enterDodge);
  EXPECT_EQ(hero.GetDodgeTimes(), 1);
  const Fixed fast = Fixed(15000) / 1000 * kFrameTime, slow = Fixed(10800) / 1000 * kFrameTime;
  Fixed last = hero.GetPosition().y;
  EXPECT_EQ(last, fast);
  while (battle.frameCount() <= start + 15) {
    const int frame = battle.frameCount() - start;
    Step();
    EXPECT_EQ(hero.GetPosition().y - last, frame <= 11 ? fast : slow) << frame;
    last = hero.GetPosition().y;
  }
  Step();
  EXPECT_FALSE(hero.enterDodge);
  EXPECT_TRUE(hero.enterDodgeExt);
  Step(4);
  EXPECT_FALSE(hero.enterDodgeExt);
  EXPECT_EQ(hero.GetPosition().y, last);
  Step(start + 45 - battle.frameCount());
  EXPECT_EQ(hero.GetDodgeTimes(), 1);
  Step();
  EXPECT_EQ(hero.GetDodgeTimes(), 2);
}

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

TEST_F(Heroes, WalkWithTheirOwnStickAndLookWhereTheyGo) {
  Send(InputKind::kStickEnter, {}, 8);
  Send(InputKind::kStickMove, {1, 0}, 8);
  EXPECT_EQ(hero.GetPosition(), Vec2{});
  Send(InputKind::kStickEnter);
  Send(InputKind::kStickMove, {0, 2});
  EXPECT_EQ(hero.GetPosition(), (Vec2{0, Fixed(5000) * kFrameTime / 1000}));
  EXPECT_EQ(hero.GetForward(), kUp2);
  Send(InputKind::kAimEnter, {-1, 0});
  EXPECT_EQ(hero.GetForward(), kUp2) << "the aim is not held";
  BattleInput aim{.kind = InputKind::kAimEnter, .userId = 7, .direction = {-1, 0}, .flag = true};
  battle.Step({&aim, 1});
  EXPECT_EQ(hero.GetForward(), (Vec2{-1, 0}));
  for (const InputKind rest : {InputKind::kStickMove, InputKind::kStickExit}) {  // in its middle, and let go
    Send(rest);
    const Vec2 end = hero.GetPosition();
    aim.direction = -aim.direction;
    battle.Step({&aim, 1});
    EXPECT_EQ(hero.GetForward(), aim.direction);
    Step(2);
    EXPECT_EQ(hero.GetPosition(), end);
    EXPECT_FALSE(hero.inMoveState());
  }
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

// Neither a rush that ends nor a revival leaves somebody moving who stands.
TEST_F(Heroes, AStickLetGoWhileSomethingElseMovesTheHeroIsLetGoAfterIt) {
  Send(InputKind::kStickEnter);
  Send(InputKind::kStickMove, {1, 0});
  hero.inControl.Set(true);
  Send(InputKind::kStickExit);
  EXPECT_TRUE(hero.inMoveState());
  hero.inControl.Set(false);
  Step();
  EXPECT_FALSE(hero.inMoveState());

  Send(InputKind::kStickEnter);
  Send(InputKind::kStickMove, {1, 0});
  hero.RunDeadLogic();
  battle.entities->RebirthHero(hero, {}, 1000);
  EXPECT_FALSE(hero.inMoveState());
}

TEST_F(Heroes, TakeTheFormOfTheirServantForItsEnergy) {
  assets.documents["Rifle"] = assets.documents["Pistol"] = R"({"weaponMagazineCapacity":3,"weaponAnimator":{}})";
  Hero& armed = AddHero({3, 0}, {Gun(11, 1), Gun(12, 2)});
  const std::vector<BattleServantData> servants{{.tplId = 21, .type = ServantType::Morph, .equipPos = 1},
                                                {.tplId = 22, .type = ServantType::Morph, .equipPos = 2}};
  armed.weaponMgr->SetupServantDatas(servants);
  armed.ChangeWeapon(101, false);
  armed.AddServantEnergy(999, 0);
  armed.ServantTransformModel();
  EXPECT_FALSE(armed.IsInServantState()) << "the energy is not full";
  armed.AddServantEnergy(1, 0);
  armed.ChangeWeapon(102, false);
  EXPECT_THROW(armed.ServantTransformModel(), MissingReference) << "there is no such servant";
  EXPECT_TRUE(armed.canBeAtk());

  armed.ChangeWeapon(101, false);
  armed.ServantTransformModel();
  EXPECT_TRUE(armed.IsInServantState());
  EXPECT_FALSE(armed.canBeAtk());
  Step();
  EXPECT_FALSE(armed.canBeAtk());
  Step();
  EXPECT_TRUE(armed.canBeAtk());
  armed.AddServantEnergy(500, 0);
  EXPECT_EQ(armed.GetServantEnergy(1), 0) << "none while it has the form";
  EXPECT_EQ(armed.GetServantEnergy(2), 1000);

  DamageTypeData damage{.revDmg = 40};
  while (armed.IsInServantState()) {
    ASSERT_TRUE(armed.RevDmg(damage, {}));
    armed.isUntouchable = false;
  }
  EXPECT_EQ(armed.healthMgr->curAvatarHp(), armed.healthMgr->curMaxHp()) << "the form took the hits";
  armed.AddServantEnergy(500, 0);
  EXPECT_EQ(armed.GetServantEnergy(1), 500);
}

TEST_F(Heroes, EnergyRatesMultiplyInTheirOrder) {
  hero.AddElementEnergyData(0, 1500, true);
  hero.AddElementEnergyData(20, 500, true);
  EXPECT_EQ(hero.GetElementEnergyRate(), 770);
  hero.AddElementEnergyData(-20, 1500, false);
  EXPECT_EQ(hero.GetElementEnergyRate(), 500);
  hero.AddServantEnergy(400, 0);
  hero.AddServantEnergy(700, 2);
  EXPECT_EQ(hero.GetServantEnergy(1), 400);
  EXPECT_EQ(hero.GetServantEnergy(2), 1000);
  EXPECT_TRUE(hero.IsServantEnergyFull(2));
  EXPECT_FALSE(hero.IsServantEnergyFull(3));
}
}  // namespace

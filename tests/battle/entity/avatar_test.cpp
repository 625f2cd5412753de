#include "battle/entity/avatar.h"

#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/graph/battle_graph.h"
#include "battle_world.h"
#include "still_logic.h"

namespace {
class Avatars : public BattleWorld {
 protected:
  // A hit from nobody, so that no buff or growth has a say.
  static bool Hit(Avatar& avatar, std::int64_t amount, int attackId = -1) {
    DamageTypeData damage{.revDmg = amount, .attackId = attackId};
    return avatar.RevDmg(damage, {});
  }
};

TEST_F(Avatars, MovesBySpeedAndStopsToo) {
  Hero& hero = AddHero();
  hero.Move({1, 0});
  EXPECT_EQ(hero.GetPosition(), (Vec2{Fixed(5000) * kFrameTime / 1000, 0}));
  EXPECT_TRUE(hero.inMoveState());
  hero.Stay();
  EXPECT_FALSE(hero.inMoveState());
  hero.SetupMoveDirectionDelta(90);
  hero.SetupPosition({0, 0}, true);
  hero.Move({2, 0});
  EXPECT_EQ(hero.GetPosition().x, 0);
  EXPECT_GT(hero.GetPosition().y, Fixed(0.3));
}

TEST_F(Avatars, HitsAreRefusedOrTakenOrDeadly) {
  Monster& monster = AddMonster({5, 5});
  bool* const refusals[] = {&monster.isUntouchable, &monster.lockRevDmg};
  for (bool* refusal : refusals) {
    *refusal = true;
    EXPECT_FALSE(Hit(monster, 30, 7));
    *refusal = false;
  }
  monster.SetCanBeAtk(false);
  EXPECT_FALSE(Hit(monster, 30, 7));
  monster.SetCanBeAtk(true);
  EXPECT_EQ(monster.beHitCount, 0);
  EXPECT_EQ(monster.killerId, -1);

  EXPECT_TRUE(Hit(monster, 30, 7));
  EXPECT_EQ(monster.healthMgr->curAvatarHp(), 70);
  EXPECT_EQ(monster.killerId, 7);
  EXPECT_TRUE(Hit(monster, 70, 8));
  EXPECT_TRUE(monster.IsDead());
  EXPECT_FALSE(Hit(monster, 1, 9));
  EXPECT_EQ(monster.killerId, 8);
  monster.RestoreHp(50);
  EXPECT_TRUE(monster.IsDead()) << "the dead are not healed";
}

TEST_F(Avatars, MonstersGrowWithTheBattle) {
  Hero& hero = AddHero();
  Monster& monster = AddMonster({5, 5});
  StillLogic& logic = StillLogic::PutInto(battle);
  logic.growthOfDefence = {100, 100};
  logic.growthOfAttack = {100, 0};
  battle.data.growthAbility = 4;
  Hit(monster, 40, hero.entityId);
  EXPECT_EQ(monster.healthMgr->curAvatarHp(), 80);
  Hit(monster, 1, hero.entityId);
  EXPECT_EQ(monster.healthMgr->curAvatarHp(), 79) << "a hit takes 1 at least";
  battle.data.growthAbility = 100;
  Hit(monster, 10, hero.entityId);
  EXPECT_EQ(monster.healthMgr->curAvatarHp(), 76) << "no more than 70 % is taken off";
  Hit(monster, 10, monster.entityId);
  EXPECT_EQ(monster.healthMgr->curAvatarHp(), 66);
  logic.growthOfAttack = {100, 200};
  Hit(hero, 100, monster.entityId);
  EXPECT_EQ(hero.healthMgr->curAvatarHp(), 830);
}

TEST_F(Avatars, APushMovesForAFewFramesAndNotTooOften) {
  Monster& monster = AddMonster({5, 5}, 5);
  Step(100);
  monster.AddBackForce(1000, {1, 0});
  Step(10);
  EXPECT_EQ(monster.GetPosition(), (Vec2{5 + kFrameTime * 5, 5}));
  EXPECT_FALSE(monster.isInBackState());
  monster.AddBackForce(1000, {1, 0});
  EXPECT_FALSE(monster.isInBackState()) << "10 frames must lie between";
  Step();
  monster.AddBackForce(1000, {1, 0});
  EXPECT_TRUE(monster.isInBackState());
}

TEST_F(Avatars, HealingGrowsWithItsAttribute) {
  Hero& hero = AddHero();
  ASSERT_TRUE(Hit(hero, 500));
  hero.attrMgr->SetupTmpAttrData(AttrType::AT_CURE_INC_RATE, 500, 0);
  hero.RestoreHp(100);
  EXPECT_EQ(hero.healthMgr->curAvatarHp(), 650);
}

struct DeathCounter {
  int deaths = 0;
  Subscription subscription = {};
  void OnDead(const AvatarDeadMsg& message) {
    ++deaths;
    message.entity->RunDeadLogic();  // whoever hears of a death may strike again
  }
};

TEST_F(Avatars, ADeathIsToldOnceAndTakesTheSummonsAlong) {
  DeathCounter counter;
  counter.subscription = battle.bus.Listen(&counter, &DeathCounter::OnDead);
  Hero& hero = AddHero();
  Hero& other = AddHero();
  Monster& summon = AddMonster({5, 5});
  summon.ownerId = hero.entityId;
  summon.SetupDeadTrigger("msg.TriggerMsg.kAvatarDeadMsg");
  other.RunDeadLogic();
  EXPECT_FALSE(summon.IsDead());
  hero.RunDeadLogic();
  EXPECT_TRUE(summon.IsDead());
  EXPECT_EQ(counter.deaths, 2) << "the summon goes in silence";
}

TEST_F(Avatars, TouchHurtsUnlessTheHeroDodges) {
  Hero& hero = AddHero();
  Monster& monster = AddMonster({1, 0});
  PCollision2DData contact{.collisionType = EntityType::ET_PLAYER,
                           .realCollisionType = EntityType::ET_PLAYER,
                           .collisionPos = {},
                           .avatar = &hero};
  hero.enterDodgeExt = true;
  monster.OnCollisionOccur(contact);
  EXPECT_EQ(hero.healthMgr->curAvatarHp(), hero.healthMgr->curMaxHp());
  hero.enterDodgeExt = false;
  monster.OnCollisionOccur(contact);
  EXPECT_EQ(hero.healthMgr->curAvatarHp(), 950);
  hero.isUntouchable = false;
  hero.attrMgr->SetupTmpAttrData(AttrType::AT_DMG_DEC_RATE, 5000, 0);
  monster.OnCollisionOccur(contact);
  EXPECT_EQ(hero.healthMgr->curAvatarHp(), 940) << "a fifth always gets through";
  hero.isUntouchable = false;
  AddMonster({1, 0}, 2).OnCollisionOccur(contact);  // a trap
  AddMonster({1, 0}, 5).OnCollisionOccur(contact);  // harmless to touch
  EXPECT_EQ(hero.healthMgr->curAvatarHp(), 940);
}

TEST_F(Avatars, ASummonDiesOfAge) {
  Step(10);
  Monster& summon = AddMonster({5, 5}, 4);
  EXPECT_FALSE(Hit(summon, 30));
  summon.SetupLifeTime(20);
  Step(20);
  EXPECT_FALSE(summon.IsDead());
  Step();
  EXPECT_TRUE(summon.IsDead());
}

TEST_F(Avatars, APatrolTurnsBackAtItsEnds) {
  Monster& monster = AddMonster({5, 5}, 5);
  monster.SetupPatrol("a,b,c");
  std::string route;
  for (int i = 0; i < 8; ++i) route += monster.GetCurPatrolPoint();
  EXPECT_EQ(route, "abcbabcb");
  Monster& walksOnce = AddMonster({5, 5});
  walksOnce.SetupPatrol("a,b");
  route.clear();
  for (int i = 0; i < 4; ++i) route += walksOnce.GetCurPatrolPoint();
  EXPECT_EQ(route, "ab");
}

TEST_F(Avatars, FollowTheirGraphWhileTheyMayAct) {
  assets.graphs["Count"] = R"({"vars":{"frames":0},"start":"Run","any":{"lockStateEvent":"Locked"},"states":{
      "Run":{"do":[["GetBattleFrameAction",{"storeValue":"$frames","everyFrame":true}]]},
      "Locked":{"on":{"resumeLockState":"Run"}}}})";
  assets.bodies["Monster"].graph = "Count";
  Monster& monster = AddMonster({5, 5});
  const auto frames = [&] {
    const BattleGraph& graph = *battle.graphs->Running().front();
    return std::get<int>(*graph.machine.Variable("frames"));
  };
  monster.StartMonsterAction();
  Step(5);
  EXPECT_EQ(frames(), 0) << "it may not act yet";
  monster.canAction = true;
  Step();
  EXPECT_EQ(frames(), 5);
  monster.LockFsmStates(3);
  Step(4);
  EXPECT_EQ(frames(), 5);
  Step();
  EXPECT_EQ(frames(), 10);
  monster.RunDeadLogic();
  Step(3);
  EXPECT_EQ(frames(), 10);
}
}  // namespace

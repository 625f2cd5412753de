#include "battle/entity/components/warning_mgr.h"
#include "buff_world.h"

namespace {
class StateBuffs : public BuffWorld {
 protected:
  static std::string State(std::string_view type, std::string_view rest = "") {
    return Buff("FlagCarrier", Format("'_Type':'_Type_{0}'{1}", type, rest));
  }
  Monster& monster = AddMonster({2, 0});
};

TEST_F(StateBuffs, TheLastOfSeveralHoldsLetsGo) {
  const int control = PutOn(monster, State("Control")), frozen = PutOn(monster, State("Frozen"));
  End(monster, control);
  EXPECT_TRUE(monster.inControl);
  End(monster, frozen);
  EXPECT_FALSE(monster.inControl);

  PutOn(monster, State("NoFire", ",'_Time':4"));  // 2 frames
  EXPECT_TRUE(battle.IsLimited(BattleActionLimitType::LIMIT_FIRE));
  Step(4);
  EXPECT_FALSE(battle.IsLimited(BattleActionLimitType::LIMIT_FIRE));
}

TEST_F(StateBuffs, WhoHoldsTheStickWalksOnWhenTheRootsLetGo) {
  const auto walk = [this](InputKind kind) {
    const BattleInput input{.kind = kind, .userId = hero.userId, .direction = {1, 0}};
    battle.Step({&input, 1});
  };
  walk(InputKind::kStickEnter);
  walk(InputKind::kStickMove);
  const int root = PutOn(hero, State("NoMove")), other = PutOn(hero, State("NoMove"));
  const Vec2 place = hero.GetPosition();
  Step(3);
  EXPECT_EQ(hero.GetPosition(), place);
  End(hero, root);
  Step(3);
  EXPECT_FALSE(hero.inMoveState());
  End(hero, other);
  Step(3);
  EXPECT_NE(hero.GetPosition(), place);
}

TEST_F(StateBuffs, ImmunityIsOfTheListedKinds) {
  const struct {
    std::string state;
    int element, damageType;
    bool isTaken;
  } hits[] = {
      {State("Invincible"), 5, 1, false},
      {State("Invincible", ",'_Param':'2,3'"), 3, 1, false},
      {State("Invincible", ",'_Param':'2,3'"), 5, 1, true},
      {State("Invincible", ",'_Param':'2,3','_ParamExtra':'1,0'"), 5, 1, false},
      {State("Invincible", ",'_Param':'2,3','_ParamExtra':'1,0'"), 3, 2, true},
  };
  for (const auto& [state, element, damageType, isTaken] : hits) {
    const int uid = PutOn(monster, state);
    DamageTypeData hit;
    hit.revDmg = 1;
    hit.dmgType = element;
    hit.damageType = damageType;
    EXPECT_EQ(monster.RevDmg(hit, {}), isTaken) << state;
    End(monster, uid);
    Step();
  }
  PutOn(monster, State("Resistance", ",'_Param':'SlowDown,Control'"));
  EXPECT_EQ(PutOn(monster, State("Control")), -1);
  EXPECT_NE(PutOn(monster, State("Frozen")), -1);
  EXPECT_EQ(PutOn(monster, Buff("AttributeModify", "'_Type':{'_Type_AtrType':'AT_SPEED','_Type_AddRate':-1}")), -1);
}

TEST_F(StateBuffs, AFrozenPictureMovesAgainWithTheLastHold) {
  const auto speed = [this] {
    std::optional<Fixed> last;
    for (const BattleEvent& event : battle.Events()) {
      if (const auto* shown = std::get_if<AnimationSpeed>(&event)) last = shown->speed;
    }
    return last;
  };
  const int frozen = PutOn(monster, State("Frozen")), control = PutOn(monster, State("Control"));
  End(monster, frozen);
  EXPECT_EQ(speed(), Fixed(0));
  End(monster, control);
  EXPECT_EQ(speed(), Fixed(1));
}

TEST_F(StateBuffs, WhatEndedOrNeverTookHoldProtectsNobody) {
  PutOn(monster, State("Invincible", ",'_Rate':1"));  // per mille
  DamageTypeData hit;
  hit.revDmg = 1;
  EXPECT_TRUE(monster.RevDmg(hit, {}));

  End(monster, PutOn(monster, State("Resistance", ",'_Param':'All'")));
  EXPECT_NE(PutOn(monster, State("Control")), -1);
}

TEST_F(StateBuffs, SomeStatesMakeHitsHarder) {
  DamageTypeData hit;
  hit.revDmg = 40;
  monster.RevDmg(hit, {});
  const auto dealt = [&](const std::string& state, std::int64_t damage) {
    const int uid = PutOn(hero, state);
    const std::int64_t more = hero.buffMgr->ConvertDmg(damage, monster, {}) - damage;
    End(hero, uid);
    return more;
  };
  const std::string rates = "{'_Type_MaxHp_Rate':500,'_Type_MaxHp_AtkLimit':1000}";
  EXPECT_EQ(dealt(State("MaxHp", ",'_MaxHp_Call':" + rates), 7), 50);
  EXPECT_EQ(dealt(State("LoseHp", ",'_LoseHp_Call':" + rates), 7), 20);

  PutOn(monster, State("IncreaseDamage", ",'_Param':'0,0,200|2,0,100'"));
  EXPECT_EQ(monster.buffMgr->FilterDmg(1000, hero, {.damageType = 1}), 1200);
  EXPECT_EQ(monster.buffMgr->FilterDmg(1000, hero, {.damageType = 2}), 1300);
}

TEST_F(StateBuffs, ADeadlyStateKills) {
  PutOn(monster, State("Dead"));
  Step(2);
  EXPECT_TRUE(monster.IsDead());
  EXPECT_EQ(monster.deadType, 1);
}

TEST_F(StateBuffs, TheCampComesBackWithTheEndOfTheLastCharm) {
  const EntityType camp = monster.logicEntityType();
  const int first = PutOn(monster, Buff("TargetModify", "")), second = PutOn(monster, Buff("TargetModify", ""));
  EXPECT_EQ(monster.logicEntityType(), hero.logicEntityType());
  End(monster, first);
  EXPECT_EQ(monster.logicEntityType(), hero.logicEntityType());
  End(monster, second);
  EXPECT_EQ(monster.logicEntityType(), camp);
  EXPECT_FALSE(monster.IsInSameCamp(hero.entityType));
}

TEST_F(StateBuffs, ARefusedTauntLeavesTheStandingOne) {
  const auto targets = [this] {
    monster.warningMgr->Update();
    return monster.warningMgr->GetTargets().size();
  };
  monster.warningMgr->ChangeWarningRange(0);
  const std::string taunt = Buff("TauntTarget", Format("'_Target':{0}", Targets("SelfOpponent")));
  const int standing = PutOn(monster, taunt), refused = PutOn(monster, taunt);
  EXPECT_EQ(targets(), 1u);
  End(monster, refused);
  EXPECT_EQ(targets(), 1u);
  End(monster, standing);
  EXPECT_EQ(targets(), 0u);
}

TEST_F(StateBuffs, ADeadlyHitIsSurvivedSoManyTimes) {
  PutOn(monster, Buff("Fatal", Format("'_LifeRate':300,'_LifeValue':5,'_NumInBattle':1,'_Target':{0},'_Effect':{1}",
                                      Targets("SelfOnly"), kDing)));
  DamageTypeData hit;
  hit.revDmg = 500;
  monster.RevDmg(hit, {});
  EXPECT_EQ(Hp(monster), 35);
  EXPECT_EQ(Dings(&monster), 1);
  hit.revDmg = 500;
  monster.RevDmg(hit, {});
  EXPECT_TRUE(monster.IsDead());
}
}  // namespace

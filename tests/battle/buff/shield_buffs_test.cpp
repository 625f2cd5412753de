#include "buff_world.h"

namespace {
class ShieldBuffs : public BuffWorld {
 protected:
  void Hurt(int damage) {
    DamageTypeData hit;
    hit.revDmg = damage;
    hit.attackId = hero.entityId;
    monster.RevDmg(hit, {});
  }
  bool IsBuffed() const { return monster.buffMgr->HasBuffType(BehaviourKind::behaviourAngleBundle); }
  static std::string Shield(std::string_view rest) {
    return Buff("Shield", Format("'_Value':'100,0','_Behaviour':{0},'_BrokenEffect_Target':{1},'_BrokenEffect':{2},{3}",
                                 Buff("AngleBundle", ""), Targets("SelfOnly"), kDing, rest));
  }
  Monster& monster = AddMonster({2, 0});
};

TEST_F(ShieldBuffs, AShieldTakesDamageUntilItBreaks) {
  const int uid = PutOn(monster, Shield(""));
  Hurt(60);
  EXPECT_EQ(monster.healthMgr->shield.value(), 40);
  EXPECT_TRUE(IsBuffed());
  Hurt(60);
  EXPECT_EQ(Hp(monster), 100);
  EXPECT_EQ(Dings(&monster), 1);
  EXPECT_FALSE(monster.HasShield());
  EXPECT_FALSE(IsBuffed());
  EXPECT_FALSE(monster.buffMgr->GetBuffByUid(uid));
  Hurt(60);
  EXPECT_EQ(Hp(monster), 40);
}

TEST_F(ShieldBuffs, ABrokenShieldIsFilledAndStandsAgain) {
  const int uid = PutOn(monster, Shield("'_EnergyOutEnd':0"));
  Hurt(100);
  EXPECT_TRUE(monster.buffMgr->GetBuffByUid(uid));
  EXPECT_FALSE(IsBuffed());
  Step();
  PutOn(monster, Buff("ShieldRecover", Format("'_Speed':400,'_Fps':2,'_FullEffect_Target':{0},'_FullEffect':{1}",
                                              Targets("SelfOnly"), kDing)));
  Step(4);  // steps in the second and the fourth
  EXPECT_EQ(monster.healthMgr->shield.value(), 80);
  EXPECT_FALSE(monster.HasShield());
  Step(2);
  EXPECT_EQ(monster.healthMgr->shield.value(), 100);
  EXPECT_TRUE(monster.HasShield());
  EXPECT_EQ(Dings(&monster), 1);
  monster.buffMgr->Dispose(true);
  EXPECT_FALSE(monster.HasShield());
}

TEST_F(ShieldBuffs, WhoBreaksAShieldHearsOfIt) {
  PutOn(monster, Shield("'_BrokenEffect_Interval':99"));
  PutOnHero("BreakShield", "'_EffectCarrier':0,'_Effect':" + kDing);
  Hurt(100);
  EXPECT_EQ(Dings(&hero), 1);
}

TEST_F(ShieldBuffs, ShieldsOfListedElementsTakeMore) {
  PutOnHero("ShieldHp", "'_WeaponPos':1,'_ShieldElement':'2,3','_AddValue':100",
            ",'behaviourStackTimes':3,'behaviourStackNumber':3");
  DamageTypeData hit;
  hit.weaponPosition = 1;
  EXPECT_EQ(hero.buffMgr->GetShieldIncDmDatas(hit, 3), 300);
  EXPECT_EQ(hero.buffMgr->GetShieldIncDmDatas(hit, 4), 0);
  hit.weaponPosition = 2;
  EXPECT_EQ(hero.buffMgr->GetShieldIncDmDatas(hit, 3), 0);
}

TEST_F(ShieldBuffs, TheEndOfABuffIsHeardButNotTheListenersOwn) {
  const int listener =
      PutOnHero("BuffDisappear", Format("'_Keyword':'ice','_Target':{0},'_Effect':{1}", Targets("SelfOnly"), kDing),
                ",'behaviourKeyword':'ice'");
  End(monster, PutOn(monster, Buff("AngleBundle", "", ",'behaviourKeyword':'fire'")));
  EXPECT_EQ(Dings(), 0);
  End(monster, PutOn(monster, Buff("AngleBundle", "", ",'behaviourKeyword':'ice'")));
  EXPECT_EQ(Dings(&hero), 1);
  End(hero, listener);
  EXPECT_EQ(Dings(), 1);
}
}  // namespace

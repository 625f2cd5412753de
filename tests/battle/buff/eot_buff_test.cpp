#include "buff_world.h"

namespace {
class EotBuffs : public BuffWorld {
 protected:
  // Without a share of the attack, unless it is given.
  int PutEot(Monster& monster, std::string_view call) {
    const bool hasShare = call.find("_AtkRate") != call.npos;
    return PutOn(monster, Buff("EotBuff", Format("{0}{1}", call, hasShare ? "" : ",'_AtkRate':0")));
  }
  // The monster's health after each frame.
  std::string Follow(std::string_view call, int frames) {
    Monster& monster = AddMonster({2, 0});
    PutEot(monster, call);
    std::string trace;
    for (int i = 0; i < frames; ++i) {
      Step();
      trace += (i ? " " : "") + ToText(Hp(monster));
    }
    return trace;
  }
};

TEST_F(EotBuffs, TicksComeAtIntervalsForATime) {
  EXPECT_EQ(Follow("'_AddValue':10,'_Interval':4,'_Time':10", 8), "100 100 90 90 80 80 80 80");
  EXPECT_EQ(Follow("'_AddValue':10,'_Interval':4,'_Time':8", 8), "100 100 90 90 80 80 80 80");  // also the last one
  EXPECT_EQ(Follow("'_AddValue':10,'_Interval':4,'_Time':10,'_AtOnce':1", 8), "100 90 90 80 80 70 70 70");
  EXPECT_EQ(Follow("'_AddValue':10,'_Interval':0", 4), "100 90 90 90");
}

TEST_F(EotBuffs, ATickIsReckonedFromAttackAndHealth) {
  const struct {
    const char* call;
    int loss;
  } ticks[] = {
      {"'_AtkRate':100", 10},                                       // the hero's attack is 100
      {"'_HpRate':500", 50},                                        // of the monster's 100
      {"'_SenderHpRate':50", 50},                                   // of the hero's 1000
      {"'_HpRate':500,'_SenderHpRate':50,'_HpRate_Limit':200", 40}  // a fifth of the attack for each
  };
  for (const auto& [call, loss] : ticks) {
    EXPECT_EQ(Follow(Format("'_Interval':0,{0}", call), 2), Format("100 {0}", 100 - loss)) << call;
  }
}

TEST_F(EotBuffs, ABurstBringsAllTicksThatAreLeft) {
  Monster& monster = AddMonster({2, 0});
  const int uid = PutEot(monster, "'_AddValue':5,'_Interval':4,'_Time':18");  // 9 frames
  monster.buffMgr->GetBuffByUid(uid)->Burst();
  EXPECT_EQ(Hp(monster), 75);

  Monster& other = AddMonster({2, 0});
  const int single = PutEot(other, "'_AddValue':5,'_Interval':0");
  other.buffMgr->GetBuffByUid(single)->Burst();
  Step(3);
  EXPECT_EQ(Hp(other), 95);
}

TEST_F(EotBuffs, ShieldsTakeItUnlessItGoesBehindThem) {
  for (const auto& [pool, hp] : {std::pair{0, 100}, std::pair{2, 90}}) {
    Monster& monster = AddMonster({2, 0});
    PutOn(monster, Buff("Shield", "'_Value':'100,0'"));
    PutEot(monster, Format("'_AddValue':10,'_AttrType':{0}", pool));
    Step(2);
    EXPECT_EQ(Hp(monster), hp);
  }
}

TEST_F(EotBuffs, FromABulletThatABulletFiredMeetTheTargetsBuffs) {
  Monster& monster = AddMonster({2, 0});
  PutOn(monster, Buff("DecDmg", "'_Value':4"));
  const auto carrier = Fire("{}");
  const auto splinter = battle.entities->CreateBulletEntity(*carrier, weapon, {}, &Read<BulletUnitData>("{}"));
  monster.buffMgr->SetupBuffWithData(
      splinter, Read<BehaviourData>(Buff("EotBuff", "'_AddValue':10,'_AtkRate':0,'_Interval':0")), weapon);
  Step(2);
  EXPECT_EQ(Hp(monster), 94);
}

TEST_F(EotBuffs, SomeHeal) {
  Monster& monster = AddMonster({2, 0});
  monster.healthMgr->UpdateHp(-50, false);
  PutEot(monster, "'_Type':1,'_AddValue':20");
  Step(2);
  EXPECT_EQ(Hp(monster), 70);
}
}  // namespace

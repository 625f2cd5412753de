#include "battle/entity/components/attr_mgr.h"
#include "buff_world.h"

namespace {
// A monster with 100 health.
class AttributeListeners : public BuffWorld {
 protected:
  void SetHp(int hp) { monster.healthMgr->UpdateHp(hp - Hp(monster), false); }
  int Given() const {
    List<BaseBehaviour*> buffs;
    monster.buffMgr->GetBuffsByType(BehaviourKind::behaviourDecDmg, buffs);
    return int(buffs.size());
  }
  Monster& monster = AddMonster({2, 0});
  const std::string self = Targets("SelfOnly");
  const std::string given = Buff("DecDmg", "");
};

TEST_F(AttributeListeners, BuffsAreHeldBelowAThreshold) {
  PutOn(monster,
        Buff("StandardListener",
             Format("'_Attr':3,'_Type':0,'_Immediate':1,'_Rate':300,'_BuffTarget':{0},'_Buff':{1}", self, given)));
  EXPECT_EQ(Given(), 0);
  SetHp(29);
  EXPECT_EQ(Given(), 1);
  SetHp(20);
  EXPECT_EQ(Given(), 1);
  SetHp(31);
  EXPECT_EQ(Given(), 0);
}

TEST_F(AttributeListeners, WhatTheyGiveMayChangeWhatTheyWatch) {
  const std::string more =
      Buff("AttributeModify", "'_AtOnce':1,'_Type':{'_Type_AtrType':'AT_DEF','_Type_AddValue':50}");
  const int defence = Number(AttrType::AT_DEF);
  const auto before = monster.attrMgr->GetAttrValue(AttrType::AT_DEF);
  PutOn(monster, Buff("StandardListener",
                      Format("'_Attr':{0},'_Type':1,'_Value':100,'_BuffTarget':{1},'_Buff':{2}", defence, self, more)));
  PutOn(monster, Buff("AttrChange",
                      Format("'_Attr':{0},'_Type':1,'_Value':50,'_Buff_Target':{1},'_Buff':{2}", defence, self, more)));
  monster.attrMgr->SetupTmpAttrData(AttrType::AT_DEF, 100, 0);
  EXPECT_EQ(monster.attrMgr->GetAttrValue(AttrType::AT_DEF), before + 100 + 50 + 3 * 50);
}

TEST_F(AttributeListeners, BuffsCountWhatIsLost) {
  PutOn(monster, Buff("Attr", Format("'_Attr':3,'_Type':'_Type_Lose','_CountRate':100,'_Buff':{0}", given)));
  EXPECT_EQ(Given(), 0);
  SetHp(65);
  EXPECT_EQ(Given(), 3);
  SetHp(100);
  EXPECT_EQ(Given(), 0);
}

TEST_F(AttributeListeners, EachSoManyPointsLostFireOnce) {
  PutOn(monster, Buff("AttrChange", Format("'_Attr':3,'_Value':10,'_Effect_Target':{0},'_Effect':{1}", self, kDing)));
  SetHp(90);
  EXPECT_EQ(Dings(), 0);  // more than 10 it must be
  SetHp(75);
  EXPECT_EQ(Dings(), 2);
  SetHp(100);
  EXPECT_EQ(Dings(), 2);
}

TEST_F(AttributeListeners, AShareOfHealthIsReachedOnceUntilItIsLeft) {
  PutOn(monster, Buff("HpListener", Format("'_HpRate':300,'_Clear':1,'_Effect':{0},'_BuffTarget':{1},'_Buff':{2}",
                                           kDing, self, given)));
  EXPECT_EQ(Dings(), 0);
  SetHp(30);
  SetHp(20);
  EXPECT_EQ(Dings(), 1);
  EXPECT_EQ(Given(), 1);
  SetHp(40);
  EXPECT_EQ(Given(), 0);
  SetHp(30);
  EXPECT_EQ(Dings(), 2);
}

TEST_F(AttributeListeners, WhatOneGivesAtItsStartIsNoGain) {
  const std::string health =
      Buff("AttributeModify", "'_AtOnce':1,'_Type':{'_Type_AtrType':'AT_HP','_Type_AddValue':150}");
  PutOn(monster, Buff("AttrChange",
                      Format("'_Attr':3,'_Type':1,'_Value':100,'_Effect_Target':{0},'_Effect':{1},'_Buff_Target':{0},"
                             "'_Buff':{2}",
                             self, kDing, health)));
  EXPECT_EQ(Dings(), 1);  // for all the health it has
  EXPECT_EQ(Hp(monster), 250);
  SetHp(250);
  EXPECT_EQ(Dings(), 1);
}

TEST_F(AttributeListeners, ChangesWithinTheIntervalCountLater) {
  PutOn(monster, Buff("AttrChange", Format("'_Attr':3,'_Value':10,'_TriggerInterval':2,'_Effect_Target':{0},"
                                           "'_Effect':{1}",
                                           self, kDing)));
  SetHp(85);
  EXPECT_EQ(Dings(), 0);
  Step(2);
  SetHp(75);
  EXPECT_EQ(Dings(), 2);
}

TEST_F(AttributeListeners, AShareOfHealthMayCountAgainAndAgain) {
  const struct {
    std::string_view conditions;
    int dings;  // of three hits in a row
  } cases[] = {{"", 1},
               {"'_MultiTrigger':1", 3},
               {"'_MultiTrigger':1,'_TriggerTimes':2", 2},
               {"'_MultiTrigger':1,'_Interval':1", 1},
               {"'_Type':1", 0}};
  for (const auto& [conditions, dings] : cases) {
    Step();
    const int uid = PutOn(monster, Buff("HpListener", Format("'_HpRate':900,'_Effect':{0},{1}", kDing, conditions)));
    const int atStart = Dings();
    for (const int hp : {80, 70, 60}) SetHp(hp);
    EXPECT_EQ(Dings() - atStart, dings) << conditions;
    End(monster, uid);
    SetHp(100);
  }
}
}  // namespace

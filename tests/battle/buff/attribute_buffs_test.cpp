#include "battle/entity/components/attr_mgr.h"
#include "buff_world.h"

namespace {
class AttributeBuffs : public BuffWorld {
 protected:
  int Value(AttrType type) const { return int(hero.attrMgr->GetAttrValue(type)); }
  Monster& monster = AddMonster({2, 0});
};

TEST_F(AttributeBuffs, EachStackAddsAndTheEndTakesAllBack) {
  const auto stack = [this](int stacks) {
    return PutOnHero("AttributeModify", "'_AtOnce':1,'_Type':{'_Type_AtrType':'at_def','_Type_AddValue':10}",
                     Format(",'behaviourName':'a','behaviourStackTimes':5,'behaviourStackNumber':{0}", stacks));
  };
  const int before = Value(AttrType::AT_DEF);
  const int uid = stack(3);
  EXPECT_EQ(Value(AttrType::AT_DEF), before + 30);
  stack(1);
  EXPECT_EQ(Value(AttrType::AT_DEF), before + 40);
  End(hero, uid);
  EXPECT_EQ(Value(AttrType::AT_DEF), before);
}

TEST_F(AttributeBuffs, SomeLastForSoManyHitsTakenOrDealt) {
  const auto put = [this](std::string_view type) {
    return PutOnHero("AttributeModify",
                     Format("'_UseTime':2,'_Type':{'_Type_AtrType':'{0}','_Type_AddValue':10}", type));
  };
  const int defence = put("AT_DEF"), attack = put("AT_ATK_MIN");
  hero.buffMgr->FilterDmg(1, monster, {});
  hero.buffMgr->FilterDmg(1, monster, {});
  EXPECT_FALSE(hero.buffMgr->GetBuffByUid(defence));
  EXPECT_TRUE(hero.buffMgr->GetBuffByUid(attack));
  hero.buffMgr->ConvertDmg(1, monster, {});
  hero.buffMgr->ConvertDmg(1, monster, {});
  EXPECT_FALSE(hero.buffMgr->GetBuffByUid(attack));
}

TEST_F(AttributeBuffs, AnExchangeFollowsItsSource) {
  const int before = Value(AttrType::AT_DEF);
  const auto add = [this](int value) { hero.attrMgr->SetupTmpAttrData(AttrType::AT_CRIT_VALUE, value, 0); };
  add(95);
  const int uid = PutOnHero("AttributeExchange",
                            Format("'_SourceAttr':{0},'_SourceUnit_Value':10,'_TargetAttr':{1},'_TargetUnit_Value':5",
                                   Number(AttrType::AT_CRIT_VALUE), Number(AttrType::AT_DEF)));
  EXPECT_EQ(Value(AttrType::AT_DEF), before + 45);
  add(5);
  EXPECT_EQ(Value(AttrType::AT_DEF), before + 50);
  End(hero, uid);
  EXPECT_EQ(Value(AttrType::AT_DEF), before);
}

TEST_F(AttributeBuffs, AnExchangeTakesWhatItGivesFor) {
  const auto source = AttrType::AT_CRIT_VALUE;
  hero.attrMgr->SetupTmpAttrData(source, 100, 200);
  const auto exchange = [&](std::string_view rest) {
    return PutOnHero("AttributeExchange",
                     Format("'_Type':1,'_SourceAttr':{0},'_SourceUnit_Value':100,'_SourceUnit_Rate':100,"
                            "'_TargetAttr':{1},'_TargetUnit_Value':5,{2}",
                            Number(source), Number(AttrType::AT_DEF), rest));
  };
  const auto rate = hero.attrMgr->GetAttrRate(source);
  const int before = Value(AttrType::AT_DEF);
  const struct { int limit, given, taken; } cases[] = {{0, 15, 200}, {2, 10, 100}};
  for (const auto& [limit, given, taken] : cases) {
    const int uid = exchange(Format("'_SourceLimit':{0}", limit));
    EXPECT_EQ(Value(AttrType::AT_DEF), before + given) << limit;
    EXPECT_EQ(hero.attrMgr->GetAttrRate(source), rate - taken) << limit;
    End(hero, uid);
    EXPECT_EQ(Value(AttrType::AT_DEF), before);
    EXPECT_EQ(hero.attrMgr->GetAttrRate(source), rate);
  }
  const int uid = exchange(Format("'_ExchangeType':1,'_TargetBuff':{0}", Buff("DecDmg", "")));
  List<BaseBehaviour*> buffs;
  hero.buffMgr->GetBuffsByType(BehaviourKind::behaviourDecDmg, buffs);
  EXPECT_EQ(buffs.size(), 3u);
  End(hero, uid);
  EXPECT_FALSE(hero.buffMgr->HasBuffType(BehaviourKind::behaviourDecDmg));
}

TEST_F(AttributeBuffs, DamageChangesByWhomItMeets) {
  PutOnHero("SpecificBuffDamage", "'_Type':'Frozen|hpLower','_Param':300,'_Rate':500");
  EXPECT_EQ(hero.buffMgr->ConvertDmg(100, monster, {}), 100);
  monster.healthMgr->UpdateHp(-70, false);
  EXPECT_EQ(hero.buffMgr->ConvertDmg(100, monster, {}), 100);
  monster.healthMgr->UpdateHp(-1, false);
  EXPECT_EQ(hero.buffMgr->ConvertDmg(100, monster, {}), 150);
  monster.healthMgr->UpdateHp(71, false);
  PutOn(monster, Buff("FlagCarrier", "'_Type':'_Type_Frozen'"));
  EXPECT_EQ(hero.buffMgr->ConvertDmg(100, monster, {}), 150);
}

TEST_F(AttributeBuffs, AHitIsCutNowAndThen) {
  PutOnHero("DecDmg", "'_Value':20,'_HpRate':10,'_TriggerInterval':4");
  EXPECT_EQ(hero.buffMgr->FilterDmg(100, monster, {}), 70);
  EXPECT_EQ(hero.buffMgr->FilterDmg(100, monster, {}), 100);
  Step(2);
  EXPECT_EQ(hero.buffMgr->FilterDmg(20, monster, {}), 0);
}

TEST_F(AttributeBuffs, HitsWithAKeywordGetAShareOfTheAttack) {
  PutOnHero("DmgAdd", "'_Keyword':'ice,fire','_AtkRate':300");
  EXPECT_EQ(hero.buffMgr->GetDamageExtraDmgData(100, Keywords("fire"), false), 30);
  EXPECT_EQ(hero.buffMgr->GetDamageExtraDmgData(100, Keywords("wind"), false), 0);
}

TEST_F(AttributeBuffs, ASecondHitFollowsThoseOfWeapons) {
  PutOnHero("AdditionDamage", "'_DamageRate':500,'_Crit':1");
  EXPECT_EQ(hero.buffMgr->ConvertDmg(7, monster, {.weaponType = Keywords("rifle"), .curBaseDmg = 40, .isCrit = true}),
            7);
  EXPECT_EQ(Hp(monster), 80);
  hero.buffMgr->ConvertDmg(7, monster, {.weaponType = Keywords("rifle"), .curBaseDmg = 40});
  hero.buffMgr->ConvertDmg(7, monster, {.curBaseDmg = 40, .isCrit = true});
  EXPECT_EQ(Hp(monster), 80);
}
}  // namespace

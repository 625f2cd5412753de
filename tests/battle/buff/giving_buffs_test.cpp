#include "buff_world.h"

namespace {
class GivingBuffs : public BuffWorld {
 protected:
  static const BaseBehaviour* GivenTo(const IEntity& entity) {
    List<BaseBehaviour*> buffs;
    entity.buffMgr->GetBuffsByType(BehaviourKind::behaviourDecDmg, buffs);
    return buffs.empty() ? nullptr : buffs.front();
  }
  static std::string Given(std::string_view rest = "") { return Buff("DecDmg", "", rest); }
};

TEST_F(GivingBuffs, AnAuraHoldsThoseWithinItsRange) {
  Monster &near = AddMonster({3, 0}), &far = AddMonster({4, 0});
  const int uid = PutOnHero("Aura", Format("'_Range':3000,'_Interval_Time':4,'_Target':{0},'_Buff':{1},'_Effect':{2}",
                                           Targets("SelfOpponent"), Given(), kDing));
  Step(2);
  EXPECT_TRUE(GivenTo(near));
  EXPECT_FALSE(GivenTo(far));
  EXPECT_EQ(Dings(), 1);
  near.SetupPosition({9, 0}, true);
  far.SetupPosition({1, 0}, true);
  Step(2);
  EXPECT_FALSE(GivenTo(near));
  EXPECT_TRUE(GivenTo(far));
  End(hero, uid);
  EXPECT_FALSE(GivenTo(far));
}

TEST_F(GivingBuffs, AnAuraStaysWhereItWasPutOrGoesAlong) {
  Monster &there = AddMonster({5, 0}), &elsewhere = AddMonster({9, 0});
  for (const std::string_view follow : {"NotFollow", "Follow"}) {
    hero.SetupPosition({5, 0}, true);
    const int uid = PutOnHero(
        "Aura", Format("'_Range':1000,'_Target':{0},'_Buff':{1},'_Position':{'effectType':'effectSearchPosition',"
                       "'effectSearchPosition_Call':{'effectSearchPosition_FollowMove':"
                       "'effectSearchPosition_FollowMove_{2}','effectSearchPosition_Type':"
                       "{'effectSearchPosition_Type_SceneCoordinate':'5,0'}}}",
                       Targets("SelfOpponent"), Given(), follow));
    hero.SetupPosition({9, 0}, true);
    Step(2);
    EXPECT_EQ(GivenTo(there) != nullptr, follow == "NotFollow");
    EXPECT_EQ(GivenTo(elsewhere) != nullptr, follow == "Follow");
    End(hero, uid);
  }
}

TEST_F(GivingBuffs, AnAuraThatSpreadsReachesFurther) {
  Monster& far = AddMonster({5, 0});
  PutOnHero("Aura", Format("'_Range':3000,'_DiffusionParam':'6000,20','_Target':{0},'_Buff':{1}",
                           Targets("SelfOpponent"), Given()));
  Step(6);
  EXPECT_FALSE(GivenTo(far));
  Step(3);
  EXPECT_TRUE(GivenTo(far));
}

TEST_F(GivingBuffs, StacksFollowThoseOfAnother) {
  const auto stack = [this](int stacks) {
    return PutOnHero("AngleBundle", "",
                     Format(",'behaviourName':'a','behaviourKeyword':'ice','behaviourStackTimes':5,"
                            "'behaviourStackNumber':{0}",
                            stacks));
  };
  const int watched = stack(2);
  const int uid = PutOnHero(
      "BuffAccumulate", Format("'_Keyword':'ice','_Buff':{0}", Given(",'behaviourName':'b','behaviourStackTimes':4")));
  EXPECT_EQ(GivenTo(hero)->stackTimes(), 2);
  hero.buffMgr->GetBuffByUid(watched)->ResetStackTimes(1);
  EXPECT_EQ(GivenTo(hero)->stackTimes(), 1);
  stack(2);
  EXPECT_EQ(GivenTo(hero)->stackTimes(), 4);  // in step with the 3, and one for the new ones
  End(hero, uid);
  EXPECT_FALSE(GivenTo(hero));
}

TEST_F(GivingBuffs, ThatAnswerEachOtherWithoutEndAreCutOff) {
  int complaints = 0;
  const Log::Listener log(
      [&](Log::Level, std::string_view line) { complaints += line.find("without end") != line.npos; });
  const auto quick = [](std::string_view name) {
    return Buff("AttributeModify", "",
                Format(",'behaviourName':'{0}','behaviourKeyword':'quick','behaviourStackTimes':5", name));
  };
  PutOnHero("BuffAccumulate", Format("'_Keyword':'quick','_Buff':{0}", quick("")));
  PutOnHero("StandardNum", Format("'_Keyword':'quick','_Num':2,'_Behaviour':{0}", quick("")));
  PutOn(hero, quick("a"));
  PutOn(hero, quick("a"));
  EXPECT_EQ(complaints, 2);  // the second comes as two messages: more stacks, and a buff that was given again
}

TEST_F(GivingBuffs, StacksSettleWhereGivenBuffsAreWatchedToo) {
  const auto ice = [](std::string_view name, int most) {
    return Given(Format(",'behaviourName':'{0}','behaviourKeyword':'ice','behaviourStackTimes':{1}", name, most));
  };
  const int watched = PutOnHero("AngleBundle", "",
                                ",'behaviourName':'a','behaviourKeyword':'ice','behaviourStackTimes':5,"
                                "'behaviourStackNumber':4");
  PutOnHero("BuffAccumulate", Format("'_Keyword':'ice','_Buff_Array':[{0},{1}]", ice("b", 1), ice("c", 2)));
  hero.buffMgr->GetBuffByUid(watched)->ResetStackTimes(3);
  EXPECT_EQ(hero.buffMgr->GetBuffByUid(watched)->stackTimes(), 3);
}
}  // namespace

#include "buff_world.h"

namespace {
class MovementListeners : public BuffWorld {
 protected:
  const std::string onHero = Format("'_Target':{0},'_Effect':{1},", Targets("SelfOnly"), kDing);
};

TEST_F(MovementListeners, ARoomCountsWhenItIsEnteredOrLeft) {
  for (const bool isInto : {true, false}) {
    Step();
    const int uid = PutOnHero("RoomListener", onHero + (isInto ? "" : "'_Type':'_Type_Out'"));
    battle.bus.Send(RoomFlowMsg{.id = MessageId::kEnterRoom});
    EXPECT_EQ(Dings(&hero), isInto ? 1 : 0);
    battle.bus.Send(RoomFlowMsg{.id = MessageId::kLeaveRoom});
    EXPECT_EQ(Dings(&hero), 1);
    End(hero, uid);
  }
}

TEST_F(MovementListeners, ADodgeCountsAtItsStartOrEnd) {
  for (const int state : {0, 1}) {
    Step();
    const int uid = PutOnHero("DodgeListener", onHero + (state == 0 ? "'_Type':'_Type_Start'" : "'_Type':'_Type_End'"));
    hero.dodgeStateEvent(hero, 1 - state);
    EXPECT_EQ(Dings(), 0);
    hero.dodgeStateEvent(hero, state);
    EXPECT_EQ(Dings(&hero), 1);
    End(hero, uid);
    hero.dodgeStateEvent(hero, state);
    EXPECT_EQ(Dings(&hero), 1);
  }
}

TEST_F(MovementListeners, TimePassesAtOnceOrAfterAnInterval) {
  for (const bool isFirstAtOnce : {true, false}) {
    const int uid = PutOnHero("IntervalListener",
                              Format("'_TriggerInterval':6,'_Effect':{0},'_FirstInterval':{1}", kDing, isFirstAtOnce));
    Step();
    std::string dings;
    for (int i = 0; i < 7; ++i) {
      Step();
      dings += ToText(Dings(&hero));
    }
    EXPECT_EQ(dings, isFirstAtOnce ? "1001001" : "0010010");
    End(hero, uid);
  }
}

TEST_F(MovementListeners, MovingStartsEffectsThatEndWithIt) {
  PutOnHero("MoveListener", Format("'_Type':'_Type_True','_Time':4,'_TriggerType':'_TriggerType_Enhance',"
                                   "'_Interal_Time':4,'_Effect':{0}",
                                   kDing));
  Step();
  std::string dings;
  for (int i = 0; i < 12; ++i) {
    if (i < 8) {
      hero.Move(kRight2);
    } else {
      hero.Stay();
    }
    Step();
    dings += ToText(Dings(&hero));
  }
  EXPECT_EQ(dings, "001010100000");
}

TEST_F(MovementListeners, DodgesLeftGiveBuffs) {
  const std::string buff = Buff("AngleBundle", "");
  PutOnHero("DodgeTimesListener", Format("'_Type':'_Type_Current','_NumberType':'_NumberType_More','_Number':2,"
                                         "'_Target':{0},'_Buff':{1}",
                                         Targets("SelfOnly"), buff));
  PutOnHero("DodgeTimesListener", Format("'_Type':'_Type_Upper','_NumberType':'_NumberType_Equal','_Number':3,"
                                         "'_Target':{0},'_Buff':{1}",
                                         Targets("SelfOnly"), Buff("Mirage", "")));
  const auto has = [this](BehaviourKind kind) { return hero.buffMgr->HasBuffType(kind); };
  EXPECT_TRUE(has(BehaviourKind::behaviourAngleBundle)) << "from the start";
  for (const int times : {1, 1, 2, 1}) {
    hero.dodgeChargeEvent(hero, times, 0, 2, 0, false);
    EXPECT_EQ(has(BehaviourKind::behaviourAngleBundle), times == 2);
  }
  EXPECT_FALSE(has(BehaviourKind::behaviourMirage));
  hero.ChangeDodgeAttrs(0, 1, 0);
  EXPECT_TRUE(has(BehaviourKind::behaviourMirage));
}

TEST_F(MovementListeners, DodgesLeftGiveNamedBuffsBeforeThoseOfTheList) {
  const auto marked = [](std::string_view keyword) {
    return Buff("AngleBundle", "", Format(",'behaviourKeyword':'{0}'", keyword));
  };
  assets.documents["Named"] = marked("named");
  PutOnHero("DodgeTimesListener", Format("'_Type':'_Type_Current','_NumberType':'_NumberType_More','_Number':1,"
                                         "'_Target':{0},'_Buff':{1},'_Buff_Array':[{2}],'_Buff_Path':'Named'",
                                         Targets("SelfOnly"), marked("single"), marked("listed")));
  hero.dodgeChargeEvent(hero, 1, 0, 2, 0, false);
  int last = -1;
  for (const std::string_view keyword : {"single", "named", "listed"}) {
    const BaseBehaviour* buff = hero.buffMgr->GetBuffByKeyword(Keywords(keyword));
    ASSERT_TRUE(buff) << keyword;
    EXPECT_GT(buff->uid(), last) << keyword;
    last = buff->uid();
  }
}
}  // namespace

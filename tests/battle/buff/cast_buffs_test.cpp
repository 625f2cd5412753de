#include "battle/data/unit_data.h"
#include "battle/entity/components/magic_value_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/skill/base_skill.h"
#include "buff_world.h"

namespace {
class CastBuffs : public BuffWorld {
 protected:
  // Stacks of a buff that others watch.
  int Stack(int stacks) {
    return PutOnHero("AngleBundle", "",
                     Format(",'behaviourName':'a','behaviourKeyword':'ice','behaviourStackTimes':5,"
                            "'behaviourStackNumber':{0}",
                            stacks));
  }
};

TEST_F(CastBuffs, AMuzzleFiresAtIntervalsWhileARoomIsFoughtFor) {
  PutOnHero("CastSpell", R"('_TriggerType':'_TriggerType_InBattle','_Interval_Min':3,'_Interval_Max':3,'_Call':{
      'abilityShotPoint':{'effectType':'effectSearchPosition'},
      'abilityShotDirection':{'abilityShotDirection_SceneCoordinate':0},'abilityBulletCall':{'bulletSpeed':1000}})");
  Step(5);
  EXPECT_EQ(Bullets().size(), 0u);
  battle.bus.Send(RoomFlowMsg{.id = MessageId::kEnterRoom});
  Step(8);
  EXPECT_EQ(Bullets().size(), 2u);
  battle.bus.Send(RoomFlowMsg{.id = MessageId::kRoomMonsterClean});
  Step(8);
  EXPECT_EQ(Bullets().size(), 2u);
}

class MultipleCasts : public BattleWorld {
 protected:
  MultipleCasts() : BattleWorld({}, {{"spell", R"({"dataList":[{"id":1,"json":"Blast","energy":1}]})"}}) {
    assets.documents["Blast"] = R"({"spellCostEnergy":10})";
  }
  void OnReleaseSkillMsg(const ReleaseSkillMsg&) { ++casts; }

  int casts = 0;
  const Subscription listening = battle.bus.Listen(this, &MultipleCasts::OnReleaseSkillMsg);
};

TEST_F(MultipleCasts, ACastSkillIsCastAgainForNothing) {
  Hero& hero = AddHero();
  hero.spellMgr->AddSpellToList(1, false);
  hero.buffMgr->SetupBuffWithData(&hero, *battle.unitData->ParseData<BehaviourData>(R"({
      "behaviourType":"behaviourMultipleCast",
      "behaviourMultipleCast_Call":{"behaviourMultipleCast_Triple":1000,"behaviourMultipleCast_Interval":2}})"),
                                  nullptr);
  hero.spellMgr->TriggerSpell(1, {}, false);
  EXPECT_EQ(casts, 1);
  hero.magicMgr->UpdateMagicValue(50);
  const int mana = hero.magicMgr->GetCurMagicValue();
  ASSERT_GE(mana, 20);
  Step(10);
  EXPECT_EQ(casts, 3);
  EXPECT_EQ(hero.magicMgr->GetCurMagicValue(), mana);
}

TEST_F(CastBuffs, ANumberOfStacksIsReachedOnce) {
  PutOnHero("BuffNum", Format("'_Keyword':'ice','_Num':3,'_Target':{0},'_Effect':{1}", Targets("SelfOnly"), kDing));
  Stack(2);
  EXPECT_EQ(Dings(), 0);
  Stack(1);
  Stack(1);
  EXPECT_EQ(Dings(), 1);
  hero.buffMgr->RemoveStackTimesByKeyword(Keywords("ice"), Keywords("a"), 2);
  Stack(1);
  EXPECT_EQ(Dings(), 2);
}

TEST_F(CastBuffs, BuffsComeAndGoWithTheStacksOfAnother) {
  const auto isBuffed = [this] { return hero.buffMgr->HasBuffType(BehaviourKind::behaviourDecDmg); };
  const int uid =
      PutOnHero("StandardNum", Format("'_Keyword':'fire,ice','_Type':1,'_Num':3,'_Behaviour':{0}", Buff("DecDmg", "")));
  Stack(2);
  EXPECT_FALSE(isBuffed());
  Stack(1);
  EXPECT_TRUE(isBuffed());
  hero.buffMgr->RemoveStackTimesByKeyword(Keywords("ice"), Keywords("a"), 1);
  EXPECT_FALSE(isBuffed());
  Stack(1);
  EXPECT_TRUE(isBuffed());
  End(hero, uid);
  EXPECT_FALSE(isBuffed());
}
}  // namespace

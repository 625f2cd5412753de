#include "battle/bullet/base_surrounder.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/surrounder_mgr.h"
#include "effect_world.h"

namespace {
class SummonEffects : public EffectWorld {
 protected:
  // By nobody's weapon, so that no summons wait until it is in hand.
  int Summon(std::string_view ids, std::string_view rest = "", IEntity* sender = nullptr) {
    const std::string record = Effect(
        "Summon", Format("'effectSummon_Unit':'{0}','effectSummon_Position':{'effectType':'effectSearchPosition',"
                         "'effectSearchPosition_Call':{'effectSearchPosition_Type':"
                         "{'effectSearchPosition_Type_SceneCoordinate':'4,0'}}}{1}",
                         ids, rest));
    return hero.effectMgr->SetupEffectWithData(sender ? sender : &hero, Read<EffectUnitData>(record), nullptr);
  }
  std::vector<int> Summons() const {
    std::vector<int> ids;
    for (const auto& entity : battle.entities->LiveEntities()) {
      const Avatar* avatar = entity->AsAvatar();
      if (avatar && avatar->ownerId == hero.entityId && !avatar->IsDead()) ids.push_back(avatar->avatarData.tplId);
    }
    return ids;
  }
  Avatar& LastSummon() const { return *battle.entities->LiveEntities().back()->AsAvatar(); }
};

TEST_F(SummonEffects, CallAsManyAsTheirLimitAllows) {
  Summon("1,4,5", ",'effectSummon_UpperLimit':2");
  Step(2);
  EXPECT_EQ(Summons(), (std::vector{1, 4}));
  Summon("1,4,5", ",'effectSummon_UpperLimit':2");
  Step(2);
  EXPECT_EQ(Summons(), (std::vector{1, 4}));
  const auto drawn = battle.random.Drawn();
  Summon("5,5,5", ",'effectSummon_RandomSummon':1");
  Step(2);
  EXPECT_EQ(Summons(), (std::vector{1, 4, 5}));
  EXPECT_EQ(battle.random.Drawn(), drawn + 1);
  Summon("77");  // there is no such monster
  Step(2);
  EXPECT_EQ(Summons().size(), 3u);
}

TEST_F(SummonEffects, SharesOfTheSummonerMakeTheSummon) {
  Summon("1",
         ",'effectSummon_DelayTime':4,'effectSummon_LiveTime':10,'effectSummon_Attribute':{"
         "'effectSummon_Attribute_Atk':500,'effectSummon_Attribute_HP':300}");
  Step(2);
  EXPECT_TRUE(Summons().empty());
  Step();
  ASSERT_EQ(Summons().size(), 1u);
  Avatar& summon = LastSummon();
  EXPECT_EQ(summon.GetPosition(), (Vec2{4, 0}));
  EXPECT_EQ(summon.attrMgr->GetAttrValue(AttrType::AT_ATK_MAX), 50);
  EXPECT_EQ(Hp(summon), 300);
  EXPECT_EQ(summon.GetSpeed(), 2000);
  EXPECT_EQ(summon.logicEntityType(), EntityType::ET_PLAYER);
  EXPECT_TRUE(summon.IsInSameCamp(EntityType::ET_PLAYER));
  EXPECT_TRUE(summon.canAction);
  Step(5);
  EXPECT_TRUE(summon.IsDead());
}

TEST_F(SummonEffects, ComeForWhoeverFiredTheBulletThatCallsThem) {
  const auto bullet = Fire("{}");
  Summon("1", "", bullet);
  Step(2);
  EXPECT_EQ(Summons(), std::vector{1});
}

TEST_F(SummonEffects, MayGoWithTheWeaponOrTheirSummoner) {
  const std::string withWeapon = ",'effectSummon_DestroySwitchWeapon':1",
                    withOwner = ",'effectSummon_DestroyOwnerDead':1";
  Monster& other = AddMonster({9, 9});
  const UpdateWeaponMsg change{&hero, nullptr, nullptr}, othersChange{&other, nullptr, nullptr};
  Summon("1", withWeapon);
  Summon("5", withOwner);
  battle.bus.Send(othersChange);
  Step(2);
  EXPECT_EQ(Summons(), (std::vector{5, 1}));  // the newest effect comes first
  Summon("1", withWeapon);
  battle.bus.Send(change);
  Step(2);
  EXPECT_EQ(Summons(), std::vector{5}) << "neither those that were there nor those that were about to come";
  hero.RunDeadLogic();
  EXPECT_EQ(Summons(), std::vector<int>());
}

TEST_F(SummonEffects, BarriersAndSurroundersHaveTheirLimits) {
  assets.documents["Wall"] = assets.documents["OtherWall"] = "{}";
  const auto barriers = [&] {
    List<IEntity*> found;
    battle.entities->GetEntitiesByType(EntityType::ET_BARRIER, found);
    return found;
  };
  for (const char* wall : {"Wall", "OtherWall", "Wall"}) {
    Start(hero, Effect("Barrier", Format("'effectBarrier_Call':'{0}','effectBarrier_UpperLimit':2,'effectBarrier_"
                                         "FaceToward':1,'effectBarrier_Position':{'effectType':'effectSearchPosition',"
                                         "'effectSearchPosition_Call':{'effectSearchPosition_Type':"
                                         "{'effectSearchPosition_Type_SelfTowardCoordinate':'2,0'}}}",
                                         wall)));
  }
  ASSERT_EQ(barriers().size(), 2u);
  EXPECT_EQ(barriers().front()->GetPosition(), (Vec2{2, 0}));

  assets.documents["Moon"] = R"({"funnelKeyword":"moon","funnelSurroundRadius":2000})";
  const auto add = [&](std::string_view unit) {
    Start(hero, Effect("Funnel", Format("'effectFunnel_UpperLimit':1,{0}", unit)));
  };
  add("'effectFunnel_Unit_Path':'Moon'");
  add("'effectFunnel_Unit_Path':'Moon'");
  add("'effectFunnel_Unit':{'funnelKeyword':'sun'}");
  ASSERT_EQ(hero.surrounderMgr->curSurrounders().size(), 2u);
  EXPECT_EQ(hero.surrounderMgr->curSurrounders().front()->GetPosition(), (Vec2{2, 0}));
}
}  // namespace

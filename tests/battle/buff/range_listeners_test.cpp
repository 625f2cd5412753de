#include "buff_world.h"

namespace {
using RangeListeners = BuffWorld;

TEST_F(RangeListeners, ACrowdGivesBuffsWhileItStandsNear) {
  Monster& near = AddMonster({2, 0});
  Monster& edge = AddMonster({3, 0});
  PutOnHero("RangeEnemyListener",
            Format("'_Range':'0,3000','_NumberType':'_NumberType_More','_Number':2,'_Target':{0},'_Buff':{1},"
                   "'_Effect':{2},'_ArtEffect_Active':{3},'_ArtEffect_Disable':{4}",
                   Targets("SelfOnly"), Buff("AngleBundle", "", ",'behaviourStackTimes':5"), kDing,
                   Effect("ArtEffect", "'effectArtEffect_Prefab':'Crowded'"),
                   Effect("ArtEffect", "'effectArtEffect_Prefab':'Alone'")));
  const auto isBuffed = [this] { return hero.buffMgr->HasBuffType(BehaviourKind::behaviourAngleBundle); };
  Step(2);
  EXPECT_TRUE(isBuffed());
  EXPECT_EQ(Dings(&hero), 1);
  EXPECT_EQ(Last<EffectShown>()->path, "Crowded");
  Step();
  EXPECT_EQ(Dings(), 0);
  edge.SetupPosition({4, 0}, true);
  Step();
  EXPECT_FALSE(isBuffed());
  EXPECT_EQ(Last<EffectShown>()->path, "Alone");
  Step();
  EXPECT_FALSE(Last<EffectShown>());
  near.SetupPosition({3, 0}, true);
  edge.SetupPosition({0, 3}, true);
  Step();
  EXPECT_TRUE(isBuffed());
}

TEST_F(RangeListeners, ACrowdIsCountedByWhatItIs) {
  PutOn(AddMonster({1, 0}), Buff("AngleBundle", "", ",'behaviourKeyword':'marked'"));
  AddMonster({2, 0}, 2);
  AddMonster({9, 0});
  const struct {
    std::string_view conditions;
    int count;
  } cases[] = {{"", 2},
               {"'_Type':1", 1},  // the hero itself
               {"'_BuffType':'behaviourShield|behaviourAngleBundle'", 1},
               {"'_BuffKeyword':'lost|marked'", 1},
               {"'_SpecifyData':'0|2,5'", 1},
               {"'_SpecifyData':'1|1'", 2},
               {"'_SpecifyData':'2|marked'", 1},
               {"'_SpecifyData':'3|1'", 0}};
  for (const auto& [conditions, count] : cases) {
    const int uid = PutOnHero("RangeEnemyListener", Format("'_Range':'0,3000','_NumberType':'_NumberType_Equal',"
                                                           "'_Number':{0},'_Effect':{1},{2}",
                                                           count, kDing, conditions));
    Step(2);
    EXPECT_EQ(Dings(), 1) << conditions;
    End(hero, uid);
  }
}

TEST_F(RangeListeners, DistanceChangesDamage) {
  Monster& monster = AddMonster({});
  const struct {
    std::string_view type;
    int reference, rate;
    double distance;
    std::int64_t damage, bonus;
  } cases[] = {{"EnhanceAway", 5000, 500, 2.5, 100, 25},
               {"EnhanceAway", 5000, 500, 6, 100, 50},
               {"EnhanceAway", 5000, 500, 6, 40'000'000'000, 20'000'000'000},
               {"EnhanceAway", 3000, 1000, 1, 30, 10},
               {"EnhanceNear", 2000, 1000, 2, 100, 100},
               {"EnhanceNear", 2000, 1000, 4.5, 100, 50},
               {"EnhanceNear", 2000, 1000, 8, 100, 0},
               {"EnhanceNear", 2000, 1000, 1, 100, 120},
               {"SingleOut", 5000, 300, 0.0051, 100, 30},
               {"SingleIn", 5000, 300, 1, 100, 0},
               {"Other", 5000, 300, 1, 100, 0}};
  for (const auto& [type, reference, rate, distance, damage, bonus] : cases) {
    Step();
    const int uid = PutOnHero(
        "DistanceListener",
        Format("'_Type':'_Type_{0}','_Distance':{1},'_DamageRate':{2},'_ArtEffect':{3}", type, reference, rate, kDing));
    monster.SetupPosition({Fixed(distance), 0}, true);
    EXPECT_EQ(hero.buffMgr->ConvertDmg(damage, monster, {}), damage + bonus) << type << distance;
    EXPECT_EQ(Dings(&hero), bonus > 0);
    End(hero, uid);
  }
}
}  // namespace

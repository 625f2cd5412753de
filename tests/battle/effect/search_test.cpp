#include "battle/effect/search.h"

#include <algorithm>

#include "battle/entity/components/buff_mgr.h"
#include "bullet_world.h"

namespace {
class Searches : public BulletWorld {
 protected:
  // Ids of those that hero's search finds; the names lose what all of them begin with.
  std::vector<int> Find(std::string_view faction, int amount = 0, std::string_view param = "", IEntity* host = nullptr,
                        std::string_view type = "Character") {
    const TargetSearch search(&Target(type, faction, amount, param), {host ? *host : hero, &hero, weapon});
    EXPECT_TRUE(search);
    List<IEntity*> found;
    search.Find(found);
    std::vector<int> ids;
    for (const IEntity* entity : found) ids.push_back(entity->entityId);
    return ids;
  }
  const EffectUnitData& Target(std::string_view type, std::string_view faction, int amount = 0,
                               std::string_view param = "") {
    return Read<EffectUnitData>(Format(R"({"effectType":"effectSearchTarget","effectSearchTarget_Call":{
                   "effectSearchTarget_Type":"effectSearchTarget_Type_{0}",
                   "effectSearchTarget_Faction":"effectSearchTarget_Faction_{1}",
                   "effectSearchTarget_Amount":{2},"effectSearchTarget_Faction_Param":"{3}"}})",
                                       type, faction, amount, param));
  }
  Vec2 Place(std::string_view rule, const EffectOtherParam* params = nullptr) {
    const auto& record = Read<EffectUnitData>(
        R"({"effectType":"effectSearchPosition","effectSearchPosition_Call":{"effectSearchPosition_Type":{)" +
        std::string(rule).insert(1, "effectSearchPosition_Type_") + "}}}");
    return SearchPosition(&record, {hero, &hero, weapon, params}).position;
  }
};

TEST_F(Searches, FindTheNearestFirst) {
  const int self = hero.entityId;
  const int far = AddMonster({0, 3}).entityId, near = AddMonster({1, 0}).entityId, equal = AddMonster({0, 1}).entityId;
  const int trapLike = AddMonster({2, 0}, 4).entityId;
  EXPECT_EQ(Find("SourceOpponent"), (std::vector{near, equal, far}));
  EXPECT_EQ(Find("SourceOpponent", 2), (std::vector{near, equal}));
  EXPECT_EQ(Find("SelfOpponent", 9), (std::vector{near, equal, trapLike, far}));
  EXPECT_EQ(Find("Source"), std::vector{self});
  EXPECT_EQ(Find("Source_Camp"), std::vector<int>());
  EXPECT_EQ(Find("SelfOnly"), std::vector{self});
  EXPECT_EQ(Find("SpecifyData", 0, "0|4,7"), std::vector{trapLike});
  EXPECT_EQ(Find("SpecifyData", 2, "1|1"), (std::vector{far, near}));

  const auto drawn = battle.random.Drawn();
  EXPECT_EQ(Find("SpecifyData", 0, "3|1000"), std::vector<int>());
  EXPECT_EQ(battle.random.Drawn(), drawn);
  EXPECT_EQ(Find("SpecifyData", 0, "3|3500").size(), 1u);
  EXPECT_EQ(battle.random.Drawn(), drawn + 1);
}

TEST_F(Searches, FindWhoCarriesABuffOfThatName) {
  AddMonster({1, 0});
  Monster& burning = AddMonster({2, 0});
  burning.buffMgr->SetupBuffWithData(&hero, Read<BehaviourData>(R"({"behaviourKeyword":"fire"})"), weapon);
  EXPECT_EQ(Find("SpecifyData", 0, "2|fire"), std::vector{burning.entityId});
  EXPECT_EQ(Find("SpecifyData", 0, "2|ice,fire"), std::vector{burning.entityId});
  EXPECT_EQ(Find("SpecifyData", 0, "2|ice"), std::vector<int>());
}

TEST_F(Searches, FindBulletsAndWhoFiredThem) {
  const auto a = Fire("{}"), b = Fire("{}");
  EXPECT_EQ(Find("Self", 0, "", nullptr, "Bullet"), (std::vector{a->entityId, b->entityId}));
  EXPECT_EQ(Find("OwnAvatar", 0, "", a, "Bullet"), std::vector{hero.entityId});
  EXPECT_EQ(Find("OwnAvatar", 0, "", nullptr, "Bullet"), std::vector<int>());
}

TEST_F(Searches, MatchContacts) {
  using enum EntityType;
  struct Case {
    const char* type;
    const char* faction;
    EntityType hit, camp;
    bool matches;
  };
  for (const auto& [type, faction, hit, camp, matches] :
       {Case{"Character", "SelfOpponent", ET_MONSTER, ET_MONSTER, true},
        Case{"Character", "SelfOpponent", ET_PLAYER, ET_PLAYER, false},
        Case{"Character", "Self", ET_PLAYER, ET_PLAYER, true},
        Case{"Character", "SelfOpponent", ET_BULLET, ET_MONSTER, false},
        Case{"Character", "SelfOpponent", ET_WALL, ET_WALL, false},
        Case{"Bullet", "SelfOpponent", ET_BULLET, ET_MONSTER, true},
        Case{"Bullet", "SelfOpponent", ET_MONSTER, ET_MONSTER, false}, Case{"Wall", "Self", ET_WALL, ET_WALL, true},
        Case{"Barrier", "Self", ET_BARRIER, ET_WALL, true}, Case{"Surrounder", "Self", ET_WALL, ET_WALL, false}}) {
    EXPECT_EQ(TargetSearch(&Target(type, faction), {hero, &hero}).IsMatchTarget(hit, camp), matches)
        << type << faction << int(hit);
  }
  EXPECT_FALSE(TargetSearch(nullptr, {hero}));
  EXPECT_FALSE(TargetSearch(&Read<EffectUnitData>(R"({"effectType":"effectDamage"})"), {hero}));
  EXPECT_FALSE(TargetSearch(&Target("Nobody", "Self"), {hero}));
}

TEST_F(Searches, MeanThePointThatASkillWasAimedAt) {
  weapon->focus = {5, 6};
  const EffectOtherParam hit{.dir = {}, .hitPos = {3, 4}};
  EXPECT_EQ(Place(R"("Hit":"1,0")", &hit), (Vec2{5, 6}));
  EXPECT_EQ(Place(R"("SceneCoordinate":"2,1")"), (Vec2{5, 6}));
}

TEST_F(Searches, FindPlaces) {
  hero.SetupPosition({10, 0});
  const EffectOtherParam hit{.dir = {}, .hitPos = {3, 4}};
  EXPECT_EQ(Place(R"("SelfTowardCoordinate":"2,1")"), (Vec2{12, 1}));
  EXPECT_EQ(Place(R"("SceneCoordinate":"2,1")"), (Vec2{2, 1}));
  EXPECT_EQ(Place(R"("Hit":"1,0")", &hit), (Vec2{4, 4}));
  EXPECT_EQ(Place(R"("Weapon":"FirePoint")"), (Vec2{11, kHalf}));
  EXPECT_EQ(Place(R"("VictimCoordinate":"1,1")"), (Vec2{14, 0}));  // without a target
  const Vec2 around = Place(R"("CircularRandom":{"effectSearchPosition_Type_CircularRandom_Sector":"90,3000,60",
                                "effectSearchPosition_Type_CircularRandom_Center":{"effectType":"effectSearchPosition"}})");
  EXPECT_NEAR(Distance(around, {10, 0}).ToDouble(), 3, 1e-6);
  EXPECT_GT(around.y, Fixed(2));
}
}  // namespace

#include "battle/entity/components/surrounder_mgr.h"

#include "battle/bullet/base_surrounder.h"
#include "battle_world.h"

namespace {
class Surrounders : public BattleWorld {
 protected:
  Surrounders() {
    assets.documents["A"] = R"({"funnelKeyword":"a","funnelSurroundRadius":2000})";
    assets.documents["B"] = R"({"funnelKeyword":"b","funnelSurroundRadius":1000})";
  }
  BaseSurrounder& Add(std::string_view path) {
    const auto surrounder = battle.entities->CreateSurrounderEntity(hero, nullptr, path, nullptr);
    hero.surrounderMgr->AddSurrounder(surrounder);
    return *surrounder;
  }

  Hero& hero = AddHero({10, 0});
};

TEST_F(Surrounders, ShareTheRingOfTheirKeywordEvenly) {
  BaseSurrounder& first = Add("A");
  BaseSurrounder& other = Add("B");
  BaseSurrounder& second = Add("A");
  EXPECT_EQ(first.GetPosition(), (Vec2{12, 0}));
  EXPECT_EQ(second.GetPosition(), (Vec2{8, 0}));
  BaseSurrounder& third = Add("A");
  Add("A");
  EXPECT_EQ(second.GetPosition(), (Vec2{10, 2}));
  EXPECT_EQ(third.GetPosition(), (Vec2{8, 0}));
  EXPECT_EQ(other.GetPosition(), (Vec2{11, 0}));
  second.RunDeadLogic();
  third.RunDeadLogic();
  hero.surrounderMgr->Update();
  EXPECT_EQ(hero.surrounderMgr->GetSurrounderCount(Keywords("a")), 2);
  EXPECT_EQ(hero.surrounderMgr->curSurrounders()[2]->GetPosition(), (Vec2{8, 0}));
}

TEST_F(Surrounders, EndWithTheirOwner) {
  const Counted<BaseSurrounder> surrounder = &Add("A");
  hero.RunDeadLogic();
  EXPECT_TRUE(surrounder->IsDead());
  EXPECT_TRUE(hero.surrounderMgr->curSurrounders().empty());
  Step(3);
}
}  // namespace

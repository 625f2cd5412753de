#include "battle/entity/entity_manager.h"

#include <gmock/gmock.h>

#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/warning_mgr.h"
#include "battle_world.h"

namespace {
using testing::ElementsAre;
using testing::IsEmpty;

class Entities : public BattleWorld {
 protected:
  std::vector<int> Ids(const List<IEntity*>& entities) {
    std::vector<int> ids;
    for (const IEntity* entity : entities) ids.push_back(entity->entityId);
    return ids;
  }
  EntityManager& entities = *battle.entities;
  List<IEntity*> found;
};

TEST_F(Entities, ABodyLiesAroundFor300FramesAndThenGoes) {
  Hero& hero = AddHero();
  Monster& monster = AddMonster({20, 0});
  const int id = monster.entityId;
  monster.RunDeadLogic();
  EXPECT_EQ(entities.GetEntityByID(id), &monster) << "until the next frame";
  Step();
  EXPECT_FALSE(entities.GetEntityByID(id));
  Step(299);
  ASSERT_EQ(entities.DyingAvatars().size(), 1u);
  EXPECT_FALSE(Last<EntityRemoved>());
  Step();
  EXPECT_THAT(entities.DyingAvatars(), IsEmpty());
  ASSERT_TRUE(Last<EntityRemoved>());
  EXPECT_EQ(Last<EntityRemoved>()->entityId, id);
  EXPECT_EQ(entities.GetEntityByID(hero.entityId), &hero);
}

TEST_F(Entities, QueriesGoByCampAndId) {
  Hero& hero = AddHero();
  Monster& monster = AddMonster({20, 0});
  Monster& solidTrap = AddMonster({30, 0}, 2);
  Monster& trap = AddMonster({40, 0}, 3);
  EXPECT_THAT(entities.TrapActors(), ElementsAre(&trap));
  entities.GetEntitiesByCamp(hero, CampType::ENEMY, found);
  EXPECT_THAT(Ids(found), ElementsAre(monster.entityId, solidTrap.entityId));
  entities.GetEntitiesByCamp(hero, CampType::FRIEND, found);
  EXPECT_THAT(Ids(found), ElementsAre(hero.entityId));
  entities.GetEntitiesByCamp(hero, CampType(2), found);
  EXPECT_THAT(found, IsEmpty());
  List<Avatar*> avatars;
  entities.GetAllAvatars(avatars);
  EXPECT_THAT(avatars, ElementsAre(&hero, &monster));
  EXPECT_THAT(entities.AvatarsOfCamp(EntityType::ET_MONSTER), ElementsAre(&monster)) << "nobody aims at traps";

  monster.ChangeCampTypes(hero.GetSameCampTypes(), &hero, nullptr, EntityType::ET_MONSTER);
  entities.GetEntitiesByCamp(hero, CampType::ENEMY, found);
  EXPECT_THAT(Ids(found), ElementsAre(solidTrap.entityId));
  EXPECT_THAT(entities.AvatarsOfCamp(EntityType::ET_PLAYER), ElementsAre(&hero, &monster));
}

TEST_F(Entities, MissingRowsCreateNothing) {
  AvatarData data;
  data.tplId = 99;
  EXPECT_FALSE(entities.CreateHero(data, {}));
  EXPECT_FALSE(entities.CreateMonster(data, {}));
  EXPECT_FALSE(entities.CreatePlayerNpcEntity(data, {}, true));
  EXPECT_FALSE(entities.CreateBulletEntity(AddHero(), nullptr, "none", nullptr));
  Step();
}

TEST_F(Entities, AHeroComesBackAsTheSameEntity) {
  Hero& hero = AddHero();
  hero.RunDeadLogic();
  Step(5);
  ASSERT_TRUE(hero.IsDead());
  entities.RebirthHero(hero, {3, 4}, 500);
  EXPECT_FALSE(hero.IsDead());
  EXPECT_EQ(hero.healthMgr->curAvatarHp(), 500);
  EXPECT_EQ(hero.GetPosition(), (Vec2{3, 4}));
  EXPECT_EQ(entities.GetEntityByID(hero.entityId), &hero);
  EXPECT_THAT(entities.DyingAvatars(), IsEmpty());
  Step(400);
  EXPECT_EQ(entities.GetEntityByID(hero.entityId), &hero);
}

// ----- Whom an avatar sees -----

TEST_F(Entities, TargetsAreInRangeNearestFirst) {
  Hero& hero = AddHero();
  Monster& far = AddMonster({10, 0});
  Monster& near = AddMonster({0, 3});
  Monster& same = AddMonster({0, -3});
  AddMonster(Vec2{10 + Fixed::FromRaw(1), 0});
  Step();
  EXPECT_THAT(hero.warningMgr->GetTargets(), ElementsAre(&near, &same, &far));
  EXPECT_EQ(hero.GetTarget(), &near);
  near.canNotBeFocus.Set(true);
  EXPECT_EQ(hero.GetTarget(), &same);
  EXPECT_EQ(near.GetTarget(), &hero);
}

TEST_F(Entities, WhoTauntsIsTheOnlyTargetUntilItDies) {
  Hero& hero = AddHero();
  Monster& near = AddMonster({1, 0});
  Monster& loud = AddMonster({50, 0});
  const Counted<IEntity> taunting[] = {&loud};
  hero.warningMgr->SetupTauntTargets(1, taunting, false);
  const Counted<IEntity> late[] = {&near};
  hero.warningMgr->SetupTauntTargets(2, late, true);
  Step();
  EXPECT_THAT(hero.warningMgr->GetTargets(), ElementsAre(&loud));
  loud.RunDeadLogic();
  Step();
  EXPECT_THAT(hero.warningMgr->GetTargets(), ElementsAre(&near));
}

TEST_F(Entities, ASummonAimsAtTheTargetsOfItsOwner) {
  Hero& hero = AddHero();
  Monster& summon = AddMonster({100, 0});
  summon.ChangeCampTypes(hero.GetSameCampTypes(), &hero, nullptr, EntityType::ET_PLAYER);
  summon.ownerId = hero.entityId;
  Monster& left = AddMonster({-2, 0});
  Monster& right = AddMonster({3, 0});
  Step();
  EXPECT_THAT(summon.warningMgr->GetTargets(), ElementsAre(&right, &left));
  EXPECT_TRUE(summon.warningMgr->HasNoTargets());
}
}  // namespace

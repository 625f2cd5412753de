#include "battle/entity/entity_manager.h"

#include "battle/battle.h"
#include "battle/bullet/base_berrier.h"
#include "battle/bullet/base_surrounder.h"
#include "battle/bullet/whole_bullet.h"
#include "battle/entity/hero.h"

void EntityManager::Update() {}
IEntity* EntityManager::GetEntityByID(int) const { return {}; }
Avatar* EntityManager::GetAvatarByMonsterId(int) const { return {}; }
void EntityManager::GetEntitiesByCamp(const IEntity&, CampType, List<IEntity*>&) const {}
void EntityManager::GetEntitiesOfCamp(EntityType, List<IEntity*>&, bool) const {}
void EntityManager::GetEntitiesByType(EntityType, List<IEntity*>&, bool) const {}
void EntityManager::GetAllAvatars(List<Avatar*>&) const {}
bool EntityManager::IsHeroEntityId(int) const { return {}; }
Hero* EntityManager::CreateHero(AvatarData, Vec2, Vec2) { return {}; }
Hero* EntityManager::RebirthHero(Hero&, Vec2, int) { return {}; }
Avatar* EntityManager::CreateMonster(AvatarData, Vec2, Vec2) { return {}; }
Avatar* EntityManager::CreatePlayerNpcEntity(AvatarData, Vec2, bool) { return {}; }
Avatar* EntityManager::CreateTrapActor(AvatarData, Vec2) { return {}; }
BaseBullet* EntityManager::CreateBulletEntity(IEntity&, ILogicBase*, std::string_view, const BulletUnitData*) {
  return {};
}
WholeBullet* EntityManager::CreateWholeBullet(IEntity&, ILogicBase*, std::span<BaseBullet* const>, std::string_view,
                                              const BulletUnitData*) {
  return {};
}
BaseBerrier* EntityManager::CreateBerrierEntity(IEntity&, ILogicBase*, std::string_view, const BerrierUnitData*) {
  return {};
}
Counted<BaseSurrounder> EntityManager::CreateSurrounderEntity(IEntity&, ILogicBase*, std::string_view,
                                                              const SurrounderUnitData*) {
  return {};
}
void EntityManager::ClearAllAvatars() {}
void EntityManager::RetireDead() {}
void EntityManager::ClearOldBodies() {}

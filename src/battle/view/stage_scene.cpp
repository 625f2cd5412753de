#include "battle/view/stage_scene.h"

#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/flow/collision/collision_manager.h"
#include "core/resource_manager.h"
#include "engine/object.h"

const IEntity* StageScene::FindEntity(int entityId) const { return battle->entities->FindBody(entityId); }

bool StageScene::IsBeyondWall(const IEntity& shooter, Vec2f place) const {
  return !battle->collisions->IsWayFree(shooter.GetPosition(), {Fixed(place.x), Fixed(place.y)});
}

Object& StageScene::New(std::string_view path, Vec3f place) const {
  Object& object = ResourceManager::Instance().CreateNewObj(path);
  object.SetParent(root, false);
  object.angles = {};
  object.scale = {1, 1, 1};  // a bullet may have grown
  object.SetLocalPosition(place);
  return object;
}

Object& StageScene::ShowFor(float seconds, std::string_view path, Vec3f place, float size) const {
  Object& object = New(path, place);
  object.scale = {size, size, 1};
  ResourceManager::Instance().DelayDisposeObj(object, seconds);
  return object;
}

App& StageScene::GetApp() const { return root->GetApp(); }

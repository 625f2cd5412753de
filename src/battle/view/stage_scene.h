#pragma once
#include <string_view>

#include "engine/geometry.h"

class App;
class Battle;
class IEntity;
class Object;

// What all parts of a stage share: the battle that they show, whose eyes it is seen with, and the object below which
// everything is made.
struct StageScene {
  const Battle* battle = nullptr;
  int heroId = -1;
  Object* root = nullptr;

  const IEntity* FindEntity(int entityId) const;  // null for one that is gone
  // Who stands at a wall holds the gun into it: what leaves it there is never seen.
  bool IsBeyondWall(const IEntity& shooter, Vec2f place) const;
  Object& New(std::string_view path, Vec3f place) const;
  Object& ShowFor(float seconds, std::string_view path, Vec3f place, float size = 1) const;  // dust, sparks
  App& GetApp() const;
};

#pragma once
#include <vector>

#include "battle/events.h"
#include "battle/view/stage_scene.h"
#include "engine/object.h"

class BattleBodies;

// Marks on the ground where a blow will land. They fill up, and when they are full it lands. The battle announces those
// that fall from afar; whoever strikes near itself is seen to wind up for it.
class GroundWarnings {
 public:
  GroundWarnings(const StageScene& scene, BattleBodies& bodies) : scene_(scene), bodies_(bodies) {}

  void On(const WarningShown& event);
  void On(const AnimationPlayed& event);
  void On(const EntityDied& event) { End(event.entityId); }  // it won't strike any more
  void On(const EntityRemoved& event) { End(event.entityId); }
  void Place();  // every frame

 private:
  struct Warning {
    Weak<Object> object{};
    float start = 0, seconds = 0;
    int strikerId = -1;
  };
  Object& Add(std::string_view path, Vec2f place, Vec2f direction, Vec2f size, float seconds, int strikerId = -1);
  void End(int strikerId);

  const StageScene& scene_;
  BattleBodies& bodies_;
  std::vector<Warning> warnings_;
};

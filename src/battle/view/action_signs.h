#pragma once
#include <vector>

#include "battle/flow/action_points.h"
#include "battle/view/stage_scene.h"
#include "engine/object.h"

// Where something can be done in a room: portals with the sign of what waits behind them, stalls, altars. They follow
// the list of the battle's logic, and greet the hero who comes near.
class ActionSigns {
 public:
  explicit ActionSigns(const StageScene& scene) : scene_(scene) {}

  void Show();   // after a logic frame
  void Place();  // every frame

 private:
  struct Sign {
    int id;
    ActionPoint::State state;
    Weak<Object> object, icon;
    float nearness = 0;  // of the hero, 0 to 1
  };

  Sign Make(const ActionPoint& point) const;
  void ShowState(Sign& sign, ActionPoint::State state) const;

  const StageScene& scene_;
  std::vector<Sign> signs_;
};

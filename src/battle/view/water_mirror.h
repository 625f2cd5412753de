#pragma once
#include <cstddef>
#include <vector>

#include "battle/view/stage_scene.h"
#include "engine/camera.h"
#include "engine/visual.h"

class BattleBodies;

// Water shows who stands beside it. A second camera draws all bodies head down from their feet into a picture, and the
// water takes from it what lies at the same place of the screen. Rooms without water cost nothing.
class WaterMirror {
 public:
  explicit WaterMirror(const StageScene& scene) : scene_(scene) {}

  void Watch(const Object& rooms, SceneCamera& camera);                // that were just built
  void Follow(const BattleBodies& bodies, const SceneCamera& camera);  // every frame

 private:
  SpriteRenderer& ImageAt(std::size_t place);

  const StageScene& scene_;
  Weak<SceneCamera> mirror_;  // none: no room has water
  std::vector<Weak<SpriteField>> waters_;
  std::vector<Weak<SpriteRenderer>> images_;
};

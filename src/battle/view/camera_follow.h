#pragma once
#include <optional>

#include "engine/camera.h"

struct StageScene;

// The place nearest to the given one that the display of a battle leaves free, both seen from the middle of a screen of
// this half size. It is an oval, since the display's parts hang on corners and edges, and fill the corners most. They
// keep their size whatever the camera sees, so all is in the interface's units.
Vec2f InFreeMiddle(Vec2f place, Vec2f half);

// The camera of a battle. It looks ahead of the hero, stays inside the room that he is in, glides where it can't
// follow at once, looks at what the battle points to, and shakes. The hero stays in sight.
class CameraFollow {
 public:
  void Follow(const StageScene& scene, Vec2f hero, SceneCamera& camera);  // every frame
  void Kick(Vec2f by) { kick_ = kick_ + by; }                             // soon over
  void Shake(float level, float perSecond, float seconds);
  void LookAt(Vec2f place, float seconds, float size = 0) { focus_ = {place, seconds, size}; }  // 0: as wide as ever
  void LookAtHero() { focus_.reset(); }
  void Jump() { place_.reset(); }  // to where it should be

  Vec2f ScreenToWorld(const SceneCamera& camera, Vec2f screen) const;  // as if it stood still

 private:
  struct Focus {
    Vec2f place;
    float secondsLeft;
    float size;
  };
  void StepShake(SceneCamera& camera, float seconds);

  std::optional<Vec2f> hero_, place_;
  int room_ = -1;
  bool wasFocused_ = false;
  Vec2f ahead_, glide_, kick_;
  std::optional<Focus> focus_;
  std::optional<float> usualSize_;
  float shakeLevel_ = 0, shakeStep_ = 0, shakeLeft_ = 0, sinceShake_ = 0;
};

#pragma once
#include <string_view>

#include "battle/view/glide.h"
#include "engine/object.h"

struct StageScene;

// The weapon in a body's hand. It follows the aim, sinks while the hands are busy with it, and jumps back with every
// shot.
class HeldWeapon {
 public:
  explicit operator bool() const { return bool(object_); }
  const Weak<Object>& object() const { return object_; }

  void Take(const StageScene& scene, std::string_view model, Object& body);  // in place of the last; empty: none
  void PassTo(Object& body) const;                                           // the same body in another model
  void SetShown(bool isShown) const;
  void PutAway() const;

  void Reload(const StageScene& scene, float seconds);
  void Recoil(const StageScene& scene);
  void Aim(Vec2f forward);  // after each logic frame
  void Place(const StageScene& scene, float share) const;

  // Where a point beside the body comes to lie when the weapon is raised.
  Vec2f Turn(Vec2f point) const;

 private:
  Weak<Object> object_;
  Glide<float> angle_;
  double reloadStart_ = 0, lastShot_ = -1;
  float reloadSeconds_ = 0;
};

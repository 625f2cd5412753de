#pragma once
#include <optional>

#include "battle/view/glide.h"

class BaseBullet;
class Object;
struct StageScene;

// How a bullet is seen to fly. It leaves the gun in the hand that fired it, comes to its own way bit by bit, and
// arrives where it hurts, not before. A beam reaches from the gun to where it ends in the battle; both may move.
class BulletFlight {
 public:
  explicit BulletFlight(const BaseBullet& bullet);
  bool isBeam() const { return isBeam_; }

  // After each logic frame.
  void Fly(const StageScene& scene, const BaseBullet& bullet, Object& body, Glide<Vec2f>& way);
  void Reach(const StageScene& scene, const BaseBullet& beam, Vec2f gun, Object& body, Glide<Vec2f>& way);
  void Stretch(Object& beam, Vec2f start, float share) const;

  void PlaceAt(Vec2f place, Glide<Vec2f>& way);  // the battle put it elsewhere
  void StopAt(Vec2f place) { stop_ = place; }
  // Answers the seconds that it takes.
  float Arrive(const StageScene& scene, Object& body, const Glide<Vec2f>& way) const;

 private:
  bool isBeam_;
  bool isNew_ = true;          // it has yet to leave the gun
  Vec2f aside_{};              // from where it is in the battle
  std::optional<Vec2f> stop_;  // where it ends its flight
  Glide<Vec2f> end_;           // of a beam
};

#pragma once
#include <optional>

#include "engine/geometry.h"

class BaseBullet;
class Object;
struct StageScene;

// What a body glides along between two logic frames.
struct Glide {
  Vec2f from{}, to{};
  Vec2f At(float share) const { return Mix(from, to, share); }
};

// How a bullet is seen to fly. It leaves the gun in the hand that fired it, comes to its own way bit by bit, and
// arrives where it hurts, not before. A beam reaches from the gun to where it ends in the battle; both may move.
class BulletFlight {
 public:
  explicit BulletFlight(const BaseBullet& bullet);
  bool isBeam() const { return isBeam_; }

  // After each logic frame.
  void Fly(const StageScene& scene, const BaseBullet& bullet, Object& body, Glide& way);
  void Reach(const StageScene& scene, const BaseBullet& beam, Vec2f gun, Object& body, Glide& way);
  void Stretch(Object& beam, Vec2f start, float share) const;

  void PlaceAt(Vec2f place, Glide& way);  // the battle put it elsewhere
  void StopAt(Vec2f place) { stop_ = place; }
  float Arrive(const StageScene& scene, Object& body, const Glide& way) const;  // answers the seconds that it takes

 private:
  bool isBeam_;
  bool isNew_ = true;          // it has yet to leave the gun
  Vec2f aside_{};              // from where it is in the battle
  std::optional<Vec2f> stop_;  // where it ends its flight
  Glide end_;                  // of a beam
};

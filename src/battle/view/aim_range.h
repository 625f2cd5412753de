#pragma once
#include "battle/view/stage_scene.h"
#include "engine/object.h"

class SpriteRenderer;

// What a skill that is being aimed will cover: how far it reaches around the hero, and its area where the player
// points. Sizes are in units.
struct Aim {
  enum class Shape { kCircle = 1, kLane, kSector };  // as skills number them
  Shape shape;
  float reach = 0;
  bool isLimited = false;       // by what the skill says: a ring around the hero shows it
  float length = 0, width = 0;  // a circle is as wide as long; a sector is `width` degrees wide
  Vec2f direction{};
  float strength = 0;  // of the reach: where a circle lies
};

// Cuts a sector, about its middle and open to the right, out of a square picture.
void ShowSector(SpriteRenderer& square, float angle);

class AimRange {
 public:
  explicit AimRange(const StageScene& scene) : scene_(scene) {}

  void Show(const Aim& aim, Vec2f feet);  // every frame
  void Hide();

 private:
  Object& Part(Weak<Object>& part, std::string_view path, Vec2f place);

  const StageScene& scene_;
  Weak<Object> reach_, area_;
  Aim::Shape shape_{};
};

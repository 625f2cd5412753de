#pragma once
#include <vector>

#include "engine/visual.h"

// Small things that move by themselves and mean nothing: snow, leaves, glints on water. Their places follow from the
// time, so nothing is kept up, and all are drawn as one.
class Motes final : public Visual {
 public:
  struct Mote {
    Sprite sprite;
    Vec2f place;
    float phase = 0;  // from 0 to 1: no two do the same
  };
  std::vector<Mote> motes;
  bool isWeather = false;  // fills what the camera sees; otherwise each mote comes and goes in its place
  Vec2f speed;             // units a second
  float sway = 0;          // units to each side

  void Draw(const Placement& place, float alpha) override;

 private:
  void DrawWeather(const Placement& place, Renderer::Look look) const;
};

#pragma once
#include <vector>

#include "engine/component.h"
#include "engine/visual.h"

// Afterimages of a moving sprite: at even intervals a copy stays behind, changes its colour and vanishes.
class SpriteTrail final : public Component {
 public:
  // So many copies at most, each of which shows for the whole time.
  void Setup(int segments, float seconds, const Color& start, const Color& end);
  void SetEnabled(bool enabled, SpriteRenderer* leading);
  void Disposes() { GetObject().Destroy(); }  // with all copies

  void OnFrame() override;

 private:
  struct Segment {
    Weak<SpriteRenderer> renderer{};
    float shown = -1;  // seconds; negative: idle
  };
  void Lay(Segment& segment);

  std::vector<Segment> segments_;
  float seconds_ = 0, sinceLast_ = 0;
  Color start_, end_;
  bool isLaying_ = false;
  Weak<SpriteRenderer> leading_;
};

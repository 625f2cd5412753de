#pragma once
#include "engine/component.h"

// Somebody who takes a walk: a few steps to a place nearby, a rest, and on. They move by their clips "stand" and
// "move".
class Stroller final : public Component {
 public:
  Vec2f middle;  // of where they walk

  void OnStart() override;
  void OnFrame() override;

 private:
  void ChooseWay();

  Vec2f goal_;
  double restUntil_ = 0;  // game time
};

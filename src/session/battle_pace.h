#pragma once
#include <algorithm>

// The pace of a battle, 15 steps a second, whatever the client draws. There is one step a rendered frame at most: after
// a long frame the battle goes on where it was instead of jumping.
class BattlePace {
 public:
  bool IsStepDue(float seconds) {  // that have passed since the last question
    unsimulated_ = std::min(unsimulated_ + seconds, 2 * kStepSeconds);
    if (unsimulated_ < kStepSeconds) return false;
    unsimulated_ -= kStepSeconds;
    return true;
  }
  float Share() const { return std::min(unsimulated_ / kStepSeconds, 1.0f); }  // of the way to the next step

 private:
  static constexpr float kStepSeconds = 0.0666f;
  float unsimulated_ = 0;  // seconds that no step has covered yet
};

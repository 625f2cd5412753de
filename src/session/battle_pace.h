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

// The pace of a team's room, whose steps come a little early or late. Views glide through that a quarter of a step
// behind, so much faster or slower that it stays a quarter.
class TeamPace {
 public:
  void Pass(float seconds) { part_ = std::min(part_ + seconds * kStepsPerSecond * speed_, 1.0f); }
  void Step() {
    constexpr float kBehind = 0.25f, kPull = 0.2f;
    speed_ = 1 + kPull * (1 - kBehind - part_);
    part_ = std::max(part_ - 1, -1.0f);
  }
  float Part() const { return part_; }  // of the way to the next step; below 0 of the one before

 private:
  static constexpr float kStepsPerSecond = 15;
  float part_ = 0, speed_ = 1;
};

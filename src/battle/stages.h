#pragma once
#include <array>
#include <string_view>

#include "battle/memory.h"

// Profiles over time: stages joined by "|", each a few numbers joined by ",", as movers, rushes, barriers and
// surrounders have them. Missing numbers are 0.
template <int N>
List<std::array<int, N>> ReadStages(std::string_view text);
extern template List<std::array<int, 3>> ReadStages<3>(std::string_view);
extern template List<std::array<int, 5>> ReadStages<5>(std::string_view);

// Stages of three numbers are values that go from the first to the second up to a time, the third. All times count from
// the start of the profile, so a later stage doesn't begin at its own first value.
const std::array<int, 3>* FindStage(const List<std::array<int, 3>>& stages, int time);  // null beyond the last
int StageValue(const std::array<int, 3>& stage, int time);

// How far something has gone round another, by a profile of speeds in thousandths of a degree a second.
class Orbit {
 public:
  void Setup(std::string_view speeds, int now);
  void SetAngle(int degrees) { angle_ = degrees; }
  bool Step(int now);  // false: it stands still
  int angle() const { return angle_; }

 private:
  int Speed(int now);

  List<std::array<int, 3>> speeds_;
  int startTime_ = 0;
  int angle_ = 0;  // whole degrees
};

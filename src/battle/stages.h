#pragma once
#include <array>
#include <string_view>

#include "base/integer.h"
#include "battle/memory.h"

// Profiles over time: stages joined by "|", each a few numbers joined by ",", as movers, rushes, barriers and
// surrounders have them. Missing numbers are 0.
template <int N>
List<std::array<int, N>> ReadStages(std::string_view text);
extern template List<std::array<int, 3>> ReadStages<3>(std::string_view);
extern template List<std::array<int, 4>> ReadStages<4>(std::string_view);
extern template List<std::array<int, 5>> ReadStages<5>(std::string_view);

// Most stages are values that go from the first number to the second up to a time, the third. All times count from the
// start of the profile, so a later stage doesn't begin at its own first value.
template <std::size_t N>
const std::array<int, N>* FindStage(const List<std::array<int, N>>& stages, int time) {  // null beyond the last
  for (const auto& stage : stages) {
    if (time <= stage[2]) return &stage;
  }
  return nullptr;
}
template <std::size_t N>
int StageValue(const std::array<int, N>& stage, int time) {
  return stage[0] + Div((stage[1] - stage[0]) * time, stage[2]);
}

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

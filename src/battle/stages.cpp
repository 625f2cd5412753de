#include "battle/stages.h"

#include "base/text.h"
#include "battle/frames.h"

template <int N>
List<std::array<int, N>> ReadStages(std::string_view text) {
  List<std::array<int, N>> stages;
  for (std::string_view part : Split(text, '|')) {
    if (part.empty()) continue;
    std::array<int, N> stage{};
    for (int& value : stage) value = ToInt(NextPart(part, ','));
    stages.push_back(stage);
  }
  return stages;
}
template List<std::array<int, 3>> ReadStages<3>(std::string_view);
template List<std::array<int, 4>> ReadStages<4>(std::string_view);
template List<std::array<int, 5>> ReadStages<5>(std::string_view);

void Orbit::Setup(std::string_view speeds, int now) {
  speeds_ = ReadStages<3>(speeds);
  startTime_ = now;
}

bool Orbit::Step(int now) {
  const int speed = Speed(now);
  if (speed < 1) return false;
  angle_ += speed / kOneAFrame;
  if (angle_ >= 360) angle_ = 0;  // what is beyond a full turn is dropped
  return true;
}

int Orbit::Speed(int now) {
  if (speeds_.empty()) return 0;
  if (const auto* stage = FindStage(speeds_, now - startTime_)) return StageValue(*stage, now - startTime_);
  startTime_ = now;
  return speeds_.front()[0];
}

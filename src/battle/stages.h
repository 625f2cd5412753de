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

// A value that goes from start to end while the stage lasts. Its time, like that of the stages, counts from the start
// of the whole profile, so a later stage doesn't begin at its own start value.
struct Stage {
  int start = 0, end = 0, time = 0;
  int At(int frames) const;
};
using Stages = List<Stage>;
Stages ReadValueStages(std::string_view text);
// The first stage that reaches that far; null when none does.
const Stage* FindStage(const Stages& stages, int frames);

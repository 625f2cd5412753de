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

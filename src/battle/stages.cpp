#include "battle/stages.h"

#include "config/cells.h"

template <int N>
List<std::array<int, N>> ReadStages(std::string_view text) {
  List<std::array<int, N>> stages;
  for (const auto& stage : CellList<std::array<std::int32_t, N>>(text)) stages.push_back(stage);
  return stages;
}
template List<std::array<int, 3>> ReadStages<3>(std::string_view);
template List<std::array<int, 5>> ReadStages<5>(std::string_view);

#include "battle/stages.h"

#include "base/integer.h"
#include "base/text.h"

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
template List<std::array<int, 5>> ReadStages<5>(std::string_view);

int Stage::At(int frames) const { return start + Div((end - start) * frames, time); }

Stages ReadValueStages(std::string_view text) {
  Stages stages;
  for (const auto& [start, end, time] : ReadStages<3>(text)) stages.push_back({start, end, time});
  return stages;
}

const Stage* FindStage(const Stages& stages, int frames) {
  for (const Stage& stage : stages) {
    if (frames <= stage.time) return &stage;
  }
  return nullptr;
}

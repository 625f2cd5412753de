#pragma once
#include <algorithm>

// What waits at a stage of a run: a fight, a rich one, its boss.
inline const char* StageSign(int stageTag) {
  constexpr const char* kSigns[] = {"Journey|swords", "Ui|bag", "Ui|skull"};
  return kSigns[std::clamp(stageTag, 1, 3) - 1];
}

#pragma once
#include <algorithm>
#include <string>
#include <vector>

#include "base/text.h"
#include "config/tables/mainrogue.h"
#include "player/user_info_manager.h"

// How far the player came in the runs of a grade.
namespace MainRogue {
inline int World(const MainrogueData& grade) { return Int(grade.uiGroup); }
inline MainLine RushStage(const MainrogueData& grade) { return MainLinePosition(grade.rushUnlock); }

inline bool HasLevel(const MainrogueData& grade) {
  return static_cast<int>(UserInfoManager::Instance().guardianData.protectorLevel) >= grade.guadianLv;
}
inline bool HasPassedPrevious(const MainrogueData& grade) {
  return grade.preMain.empty() || MainLinePosition(grade.preMain) <= UserInfoManager::Instance().bestRun;
}
inline bool IsLocked(const MainrogueData& grade) { return !HasLevel(grade) || !HasPassedPrevious(grade); }
// Passed once, it can be swept.
inline bool CanSweep(const MainrogueData& grade) { return RushStage(grade) <= UserInfoManager::Instance().bestRun; }

inline std::vector<const MainrogueData*> GradesOf(int world) {
  std::vector<const MainrogueData*> grades;
  for (const MainrogueData& grade : GetConfigDic<MainrogueData>()) {
    if (World(grade) == world) grades.push_back(&grade);
  }
  return grades;
}
// How many of a world's grades the player has passed: "2 / 7".
inline std::string ProgressIn(int world) {
  const auto grades = GradesOf(world);
  const auto passed = std::ranges::count_if(grades, [](const auto* grade) { return CanSweep(*grade); });
  return Format("{0} / {1}", passed, grades.size());
}

inline const MainrogueData* LastOpen() {
  const MainrogueData* last = nullptr;
  for (const MainrogueData& grade : GetConfigDic<MainrogueData>()) {
    if (!IsLocked(grade)) last = &grade;
  }
  return last;
}
}  // namespace MainRogue

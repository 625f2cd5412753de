#pragma once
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
inline bool CanSweep(const MainrogueData& grade) { return RushStage(grade) <= UserInfoManager::Instance().bestRun; }

inline const MainrogueData* LastOpen() {
  const MainrogueData* last = nullptr;
  for (const MainrogueData& grade : GetConfigDic<MainrogueData>()) {
    if (!IsLocked(grade)) last = &grade;
  }
  return last;
}
}  // namespace MainRogue

#include "player/rules/main_rogue.h"

#include <algorithm>

#include "base/text.h"
#include "player/user_info_manager.h"

namespace MainRogue {

int World(const MainrogueData& grade) { return Int(grade.uiGroup); }
MainLine RushStage(const MainrogueData& grade) { return MainLinePosition(grade.rushUnlock); }

bool HasLevel(const MainrogueData& grade) {
  return static_cast<int>(User().guardianData.guardianLevel) >= grade.guardianLevel;
}
bool HasPassedPrevious(const MainrogueData& grade) {
  return grade.preMain.empty() || MainLinePosition(grade.preMain) <= User().bestRun;
}
bool IsLocked(const MainrogueData& grade) { return !HasLevel(grade) || !HasPassedPrevious(grade); }
bool CanSweep(const MainrogueData& grade) { return RushStage(grade) <= User().bestRun; }

std::vector<const MainrogueData*> GradesOf(int world) {
  std::vector<const MainrogueData*> grades;
  for (const MainrogueData& grade : GetConfigDic<MainrogueData>()) {
    if (World(grade) == world) grades.push_back(&grade);
  }
  return grades;
}

std::string ProgressIn(int world) {
  const auto grades = GradesOf(world);
  const auto passed = std::ranges::count_if(grades, [](const auto* grade) { return CanSweep(*grade); });
  return Format("{0} / {1}", passed, grades.size());
}

const MainrogueData* LastOpen() {
  const MainrogueData* last = nullptr;
  for (const MainrogueData& grade : GetConfigDic<MainrogueData>()) {
    if (!IsLocked(grade)) last = &grade;
  }
  return last;
}

const MainrogueData* LastSwept() {
  const MainrogueData* last = nullptr;
  for (const MainrogueData& grade : GetConfigDic<MainrogueData>()) {
    if (!last || CanSweep(grade)) last = &grade;
  }
  return last;
}

}  // namespace MainRogue

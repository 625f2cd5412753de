#include "player/guardian.h"

#include <algorithm>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/guardiangrade.h"
#include "net/messages/records.pb.h"
#include "player/item_manager.h"
#include "player/rules/tasks.h"

void GuardianInfoData::Init(int level, int grade, const Tasks& tasks) {
  guardianLevel = level;
  guardianGrade = grade;
  guardianTaskDatas.clear();
  UpdateProgress(tasks);
}

void GuardianInfoData::UpdateProgress(const Tasks& tasks) {
  for (const Messages::GuardianLevelTask& task : tasks) {
    const int id = static_cast<int>(task.taskid()), progress = static_cast<int>(task.curcount());
    const auto held = std::ranges::find(guardianTaskDatas, id, &GuardianTaskData::taskId);
    if (held == guardianTaskDatas.end()) {
      guardianTaskDatas.push_back({id, progress});
    } else {
      held->progress = progress;
    }
  }
}

int GuardianInfoData::GetTaskProgress(int taskId) const {
  const auto task = std::ranges::find(guardianTaskDatas, taskId, &GuardianTaskData::taskId);
  return task == guardianTaskDatas.end() ? 0 : task->progress;
}

bool GuardianInfoData::CanGuardianBreakUp() const {
  const Ref<const GuardiangradeData> grade = ConfigUtility::GetGuardiangradeData(guardianGrade);
  if (guardianLevel < grade->gradeLimit) return false;
  for (std::string_view task : Split(grade->task, '&')) {
    const int id = Int(NextPart(task, '|'));
    const auto held = std::ranges::find(guardianTaskDatas, id, &GuardianTaskData::taskId);
    if (held == guardianTaskDatas.end() || held->progress < GetTaskNeedProgress(id, task)) return false;
  }
  return true;
}

bool GuardianInfoData::IsMaxLevel() const {
  const auto& grades = GetConfigDic<GuardiangradeData>();
  const auto grade = grades.Find(guardianGrade);
  const bool isLastGrade = grade && !grades.Find(guardianGrade + 1);
  return guardianLevel >= Int(Arg(GameArg::kGuardianMaxLevel)) || (isLastGrade && guardianLevel >= grade->gradeLimit);
}

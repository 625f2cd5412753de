#include "player/guardian.h"

#include <algorithm>

#include "config/cells.h"
#include "config/tables/guardiangrade.h"
#include "config/tables/guardianlevel.h"
#include "net/messages/records.pb.h"
#include "player/item_manager.h"
#include "player/rules/tasks.h"

void ProtecterInfoData::Init(int level, int grade, const Tasks& tasks) {
  protectorLevel = level;
  protectorGrade = grade;
  protectorTaskDatas.clear();
  UpdateProgress(tasks);
}

void ProtecterInfoData::UpdateProgress(const Tasks& tasks) {
  for (const Messages::GuardianLevelTask& task : tasks) {
    const int id = static_cast<int>(task.taskid()), progress = static_cast<int>(task.curcount());
    const auto held = std::ranges::find(protectorTaskDatas, id, &ProtectorTaskData::taskId);
    if (held == protectorTaskDatas.end()) {
      protectorTaskDatas.push_back({id, progress});
    } else {
      held->progress = progress;
    }
  }
}

int ProtecterInfoData::GetTaskProgress(int taskId) const {
  const auto task = std::ranges::find(protectorTaskDatas, taskId, &ProtectorTaskData::taskId);
  return task == protectorTaskDatas.end() ? 0 : task->progress;
}

bool ProtecterInfoData::IsProtectorCanLevelUp(ItemManager& bag) const {
  const auto level = GetConfigDic<GuardianlevelData>().Find(protectorLevel);
  if (!level || protectorLevel >= ConfigUtility::GetGuardiangradeData(protectorGrade)->gradeLimit) return false;
  return bag.Has(SingleItem(level->cost));
}

bool ProtecterInfoData::IsProtectorCanBreakUp() const {
  const Ref<const GuardiangradeData> grade = ConfigUtility::GetGuardiangradeData(protectorGrade);
  if (protectorLevel < grade->gradeLimit) return false;
  for (std::string_view task : Split(grade->task, '&')) {
    const int id = Int(NextPart(task, '|'));
    const auto held = std::ranges::find(protectorTaskDatas, id, &ProtectorTaskData::taskId);
    if (held == protectorTaskDatas.end() || held->progress < GetTaskNeedProgress(id, task)) return false;
  }
  return true;
}

bool ProtecterInfoData::IsMaxLevel() const { return !GetConfigDic<GuardianlevelData>().Find(protectorLevel + 1); }

#include "player/rules/tasks.h"

#include "base/text.h"
#include "config/cells.h"
#include "config/tables/dailytask.h"
#include "config/tables/stagetaskgroup.h"
#include "config/tables/taskcondition.h"
#include "config/tables/themeracetask.h"
#include "config/text_reference.h"
#include "player/models/task_model.h"

namespace {
template <class Row>
std::string_view ArgIn(int taskId) {
  const auto row = GetConfigDic<Row>().Find(taskId);
  return row ? row->taskArg : std::string_view();
}
}  // namespace

int GetTaskNeedProgress(int condition, std::string_view parameters) {
  const auto row = GetConfigDic<TaskconditionData>().Find(condition);
  if (row && row->clientShow == 1) return 1;  // it is met or not
  const CellList<std::string_view, ','> fields(parameters);
  return Int(fields.AtOrLast(fields.size()));
}

std::string GetTaskContentInfo(int condition, std::string_view parameters) {
  const auto row = GetConfigDic<TaskconditionData>().Find(condition);
  if (!row) return {};
  const std::string_view text = Utility::GetLangValueByLine(row->InfoText);
  const CellList<std::string_view, ','> fields(parameters);
  if (fields.size() == 2) return Format(text, fields[0], fields[1]);
  if (fields.size() == 3) return Format(text, fields[0], fields[1], fields[2]);
  return Format(text, parameters);
}

std::string_view TaskArgOf(TaskFamily family, int taskId) {
  switch (family) {
    case TaskFamily::Daily:
      return ArgIn<DailytaskData>(taskId);
    case TaskFamily::Stage:
      return ArgIn<StagetaskgroupData>(taskId);
    case TaskFamily::ThemeRace:
      return ArgIn<ThemeracetaskData>(taskId);
    default:
      return {};
  }
}

bool IsTaskFinished(TaskFamily family, const TaskInfoData& task) {
  const std::string_view cell = TaskArgOf(family, task.taskId);
  if (cell.empty()) return task.taskStatus != StageTaskStatus::UnFinished;
  std::string_view parameters = cell;
  const int condition = Int(NextPart(parameters, '|'));
  return task.taskProgress >= GetTaskNeedProgress(condition, parameters);
}

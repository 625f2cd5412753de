#pragma once
#include <array>
#include <cstdint>
#include <vector>

#include <google/protobuf/repeated_field.h>

#include "config/enums/stagetaskstatus.h"
#include "config/enums/taskfamily.h"

namespace Messages {
class DailyTaskReward;
class GetTaskInfoResponse;
class StageTask;
class Task;
}  // namespace Messages

struct TaskInfoData {
  std::int32_t taskId = 0;
  std::int32_t taskProgress = 0;
  StageTaskStatus taskStatus{};  // daily tasks have none: their progress tells
};

// The player's tasks, one list for each family. A screen asks the server for its family and hands in the reply; then it
// sends TaskMsg::kRefreshMsg. What a task asks for is told by player/rules/tasks.h.
class TaskModel {
 public:
  using Tasks = google::protobuf::RepeatedPtrField<Messages::Task>;
  using StageTasks = google::protobuf::RepeatedPtrField<Messages::StageTask>;
  using ScoreRewards = google::protobuf::RepeatedPtrField<Messages::DailyTaskReward>;

  struct ScoreReward {
    std::int32_t taskId = 0;
    bool isFinished = false;  // taken
  };

  void Setup(const Messages::GetTaskInfoResponse& reply);  // the daily and the stage tasks
  void Setup(TaskFamily family, const StageTasks& tasks);
  void SetupDailyScoreTasks(const ScoreRewards& rewards);

  std::vector<TaskInfoData>& operator[](TaskFamily family) { return lists_[std::size_t(family)]; }
  const std::vector<TaskInfoData>& operator[](TaskFamily family) const { return lists_[std::size_t(family)]; }

  std::vector<ScoreReward> taskScoreDatas;  // of the daily score
  std::int32_t dailyScore = 0;
  std::int32_t stage = 0;          // of the stage tasks: row of stageTask
  bool showSoulStoryTask = false;  // the lobby shows the way to them

 private:
  std::array<std::vector<TaskInfoData>, std::size_t(TaskFamily::SurviveCaps) + 1> lists_;
};

TaskModel& OwnTasks();

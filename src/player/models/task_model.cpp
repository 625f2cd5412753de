#include "player/models/task_model.h"

#include "net/messages/task.pb.h"

void TaskModel::Setup(const Messages::GetTaskInfoResponse& reply) {
  std::vector<TaskInfoData>& daily = (*this)[TaskFamily::Daily];
  daily.clear();
  for (const Messages::Task& task : reply.tasklist()) {
    daily.push_back({.taskId = task.tplid(), .taskProgress = static_cast<int>(task.progress())});
  }
  SetupDailyScoreTasks(reply.rewardlist());
  dailyScore = static_cast<int>(reply.score());
  Setup(TaskFamily::Stage, reply.stagetasklist());
  stage = static_cast<int>(reply.stage());
}

void TaskModel::Setup(TaskFamily family, const StageTasks& tasks) {
  std::vector<TaskInfoData>& list = (*this)[family];
  list.clear();
  for (const Messages::StageTask& task : tasks) {
    list.push_back({task.tplid(), static_cast<int>(task.progress()), static_cast<StageTaskStatus>(task.state())});
  }
}

void TaskModel::SetupDailyScoreTasks(const ScoreRewards& rewards) {
  taskScoreDatas.clear();
  for (const Messages::DailyTaskReward& reward : rewards) taskScoreDatas.push_back({reward.tplid(), reward.has()});
}

#pragma once
#include <cstdint>
#include <vector>

#include <google/protobuf/repeated_field.h>

namespace Messages {
class GuardianLevelTask;
}

class ItemManager;

// The guardian is the player's own progress: its level opens features and sets how much energy there can be; its grade
// limits the level until the grade's tasks are done.
struct GuardianInfoData {
  using Tasks = google::protobuf::RepeatedPtrField<Messages::GuardianLevelTask>;
  struct GuardianTaskData {
    std::int32_t taskId = 0;  // also its row of the task conditions
    std::int32_t progress = 0;
  };

  std::int32_t guardianLevel = 0;
  std::int32_t guardianGrade = 0;
  std::vector<GuardianTaskData> guardianTaskDatas;

  void Init(int level, int grade, const Tasks& tasks);
  void UpdateProgress(const Tasks& tasks);

  int GetTaskProgress(int taskId) const;
  bool CanGuardianBreakUp() const;  // to the next grade
  bool IsMaxLevel() const;
};

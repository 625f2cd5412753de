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
struct ProtecterInfoData {
  using Tasks = google::protobuf::RepeatedPtrField<Messages::GuardianLevelTask>;
  struct ProtectorTaskData {
    std::int32_t taskId = 0;  // also its row of the task conditions
    std::int32_t progress = 0;
  };

  std::int32_t protectorLevel = 0;
  std::int32_t protectorGrade = 0;
  std::vector<ProtectorTaskData> protectorTaskDatas;

  void Init(int level, int grade, const Tasks& tasks);
  void UpdateProgress(const Tasks& tasks);

  int GetTaskProgress(int taskId) const;
  bool IsProtectorCanLevelUp(ItemManager& bag) const;
  bool IsProtectorCanBreakUp() const;  // to the next grade
  bool IsMaxLevel() const;
};

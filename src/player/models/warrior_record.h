#pragma once
#include <cstdint>
#include <vector>

#include "base/ref.h"
#include "config/tables/warriorrecordevent.h"

namespace Messages {
class EnterPlaceResponse;
class GetWarriorRecordInfoResponse;
class PlayerAttrUpdate;
}  // namespace Messages

// The warrior's records: chains of tasks, worked through one after the other. The model holds the player's place in
// them, and the rewards that wait.
struct HeroRecordInfo {
  // A task by its record and its place there.
  struct RecordTask {
    std::int32_t recordId = 0;
    std::int32_t taskId = 0;
    auto operator<=>(const RecordTask&) const = default;
  };

  HeroRecordInfo() = default;
  explicit HeroRecordInfo(const Messages::EnterPlaceResponse& login);
  explicit HeroRecordInfo(const Messages::GetWarriorRecordInfoResponse& reply);
  void Update(const Messages::PlayerAttrUpdate& update);

  RecordTask current;
  std::int32_t curProgress = 0;
  std::vector<RecordTask> rewardTasks;  // finished, their rewards not yet taken

  bool HasRewardTask() const { return !rewardTasks.empty(); }
  bool HasReward(RecordTask task) const;
  void GetReward(RecordTask task);  // it was taken
  bool HasFinish(RecordTask task) const { return task < current; }
  bool HasLock(RecordTask task) const { return task > current; }
  int FinishedTasks(int recordId) const;

  static int GetRecordTaskCount(int recordId);
  static Ref<const WarriorrecordeventData> GetTaskConfigData(RecordTask task);

 private:
  template <class Ids>
  void SetRewards(const Ids& ids);
};

HeroRecordInfo& OwnHeroRecord();

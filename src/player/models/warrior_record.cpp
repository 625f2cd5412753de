#include "player/models/warrior_record.h"

#include <algorithm>

#include "net/messages/session.pb.h"
#include "net/messages/trial.pb.h"

HeroRecordInfo::HeroRecordInfo(const Messages::EnterPlaceResponse& login)
    : current{static_cast<int>(login.warriorcurgroupid()), static_cast<int>(login.warriorcursort())},
      curProgress(static_cast<int>(login.warriorprogress())) {
  SetRewards(login.warriorrewardtplidlist());
}

HeroRecordInfo::HeroRecordInfo(const Messages::GetWarriorRecordInfoResponse& reply)
    : current{static_cast<int>(reply.curgroupid()), static_cast<int>(reply.cursort())},
      curProgress(static_cast<int>(reply.progress())) {
  SetRewards(reply.rewardtplidlist());
}

template <class Ids>
void HeroRecordInfo::SetRewards(const Ids& ids) {
  for (const int id : ids) {
    const auto row = GetConfigDic<WarriorrecordeventData>().Find(id);
    if (row) rewardTasks.push_back({row->groupId, row->sort});
  }
}

void HeroRecordInfo::Update(const Messages::PlayerAttrUpdate& update) {
  if (update.warriorcurgroupid() != -1) current.recordId = update.warriorcurgroupid();
  if (update.warriorcursort() != -1) current.taskId = update.warriorcursort();
}

bool HeroRecordInfo::HasReward(RecordTask task) const {
  return std::ranges::find(rewardTasks, task) != rewardTasks.end();
}

void HeroRecordInfo::GetReward(RecordTask task) {
  const auto found = std::ranges::find(rewardTasks, task);
  if (found != rewardTasks.end()) rewardTasks.erase(found);
}

int HeroRecordInfo::FinishedTasks(int recordId) const {
  if (recordId == current.recordId) return std::max(current.taskId - 1, 0);
  return recordId < current.recordId ? GetRecordTaskCount(recordId) : 0;
}

int HeroRecordInfo::GetRecordTaskCount(int recordId) {
  return static_cast<int>(std::ranges::count_if(GetConfigDic<WarriorrecordeventData>(), [&](const auto& task) {
    return task.groupId == recordId && task.type != 0;
  }));
}

Ref<const WarriorrecordeventData> HeroRecordInfo::GetTaskConfigData(RecordTask task) {
  for (const WarriorrecordeventData& row : GetConfigDic<WarriorrecordeventData>()) {
    if (row.groupId == task.recordId && row.sort == task.taskId) return &row;
  }
  return {};
}

/*
 * Copies a reply into draw limits, id lists and the task progress of each group, and turns the
 * time left into an end time.
 */
#include "player/models/survive_info.h"

#include "core/common/time_manager.h"
#include "net/messages/rogue.pb.h"

// The time left is added to the current time, so this should be built when the reply arrives: at
// 1000 with 600 left, endTime is 1600.
SurviveInfo::SurviveInfo(const Messages::SurviveRogueGetInfoResponse& reply)
    : normal{static_cast<int>(reply.gachalimitnomalcur()), static_cast<int>(reply.gachalimitnomalmax())},
      timed{static_cast<int>(reply.gachalimittimelcur()), static_cast<int>(reply.gachalimittimelmax())},
      endTime(static_cast<std::uint64_t>(TimeManager::Instance().GetCurrentTime()) + reply.lefttime()),
      groupIdList(reply.groupidlist().begin(), reply.groupidlist().end()),
      timeGroupIdList(reply.timegroupidlist().begin(), reply.timegroupidlist().end()),
      recordFightIdList(reply.recordfightidlist().begin(), reply.recordfightidlist().end()) {
  for (const auto& group : reply.grouptaskprogresslist()) {
    groupTaskProgressList.push_back(
        {static_cast<int>(group.groupid()), static_cast<int>(group.cur()), static_cast<int>(group.total())});
  }
}

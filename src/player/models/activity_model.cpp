#include "player/models/activity_model.h"

#include <algorithm>

#include "base/message_bus.h"
#include "base/messages/activitymsg.h"
#include "config/tables/trialeventgroup.h"
#include "config/text_reference.h"
#include "core/common/time_manager.h"
#include "net/messages/session.pb.h"
#include "net/messages/task.pb.h"
#include "player/changes.h"
#include "player/user_info_manager.h"

void ActivitySource::Read(const Messages::ActivityInfo& record) {
  tplId = record.tplid();
  tplData = GetConfigDic<ActivityData>().Find(tplId);
  jsonData = record.info();
  redTip = record.istip();
  endTime = record.endtime() ? TimeManager::Instance().GetTime(static_cast<std::int64_t>(record.endtime())) : kNoEnd;
}

ActivityRankModel::ActivityRankData::ActivityRankData(const Messages::Rank& record)
    : rankNum(record.rank()), rankValue(record.value()), userInfo(ToUserInfo(record.role())) {
  ReadJson(record.meta(), jsonData);
}

ActivityRankModel::ActivityRankModel(const ActivitySource& activity, const Messages::ActivityRankGetListResponse& reply)
    : activityId(activity.tplId),
      logicType(activity.tplData->logicType),
      allRankList(reply.ranklist().begin(), reply.ranklist().end()) {
  if (reply.has_myrank() && reply.myrank().rank()) thisPlayerRank.emplace(reply.myrank());
}

ActivityModel::ActivityModel(const Messages::EnterPlaceResponse& login) { RefreshActivityInfo(login.activitylist()); }

bool ActivitySource::IsMarked() const {
  constexpr int kTrial = 5;
  if (!redTip || tplData->type != kTrial) return redTip;
  const auto trial = GetConfigDic<TrialeventgroupData>().Find(Int(tplData->param));
  return trial && User().guardianData.guardianLevel >= trial->lvLimit;
}

void ActivityModel::RefreshActivityInfo(const Records& records) {
  PlayerState::Changed();
  sources.clear();
  for (const Messages::ActivityInfo& record : records) sources.push_back(std::make_unique<ActivitySource>(record));
}

void ActivityModel::Update(const Messages::PlayerAttrUpdate& update) {
  bool hasChanged = !update.addactivitylist().empty() || !update.delactivitylist().empty();
  for (const Messages::ActivityInfo& record : update.addactivitylist()) {
    if (ActivitySource* known = Find(record.tplid())) {
      known->Read(record);
    } else {
      sources.push_back(std::make_unique<ActivitySource>(record));
    }
  }
  for (const int id : update.delactivitylist()) {
    const auto known = std::ranges::find(sources, id, [](const auto& source) { return source->tplId; });
    if (known != sources.end()) sources.erase(known);
  }
  // An update with marks tells of changed marks alone.
  if (!update.activitytips().empty()) hasChanged = false;
  for (const Messages::ActivityTip& tip : update.activitytips()) {
    ActivitySource* known = Find(tip.tplid());
    if (!known || known->redTip == tip.istip()) continue;
    known->redTip = tip.istip();
    hasChanged = true;
  }
  if (hasChanged) Tell(ActivityMsg::ActivityRedSignUpdate());
}

ActivitySource* ActivityModel::Find(int tplId) const {
  const auto found = std::ranges::find(sources, tplId, [](const auto& source) { return source->tplId; });
  return found == sources.end() ? nullptr : found->get();
}

std::vector<ActivitySource*> ActivityModel::GetActivitySourcesByType(ActivityType type) const {
  std::vector<ActivitySource*> found;
  for (const auto& source : sources) {
    if (source->tplData && source->tplData->UiType == static_cast<int>(type)) found.push_back(source.get());
  }
  std::ranges::stable_sort(found, {}, [](const ActivitySource* source) { return source->tplData->UiSort; });
  return found;
}

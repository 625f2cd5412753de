#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include <google/protobuf/repeated_field.h>

#include "base/owner.h"
#include "base/ref.h"
#include "config/cells.h"
#include "config/enums/activitytype.h"
#include "config/tables/activity.h"
#include "core/common/date_time.h"
#include "net/activity_records.h"
#include "player/player_info.h"

namespace Messages {
class ActivityInfo;
class ActivityRankGetListResponse;
class EnterPlaceResponse;
class PlayerAttrUpdate;
class Rank;
}  // namespace Messages

// An open activity. Pages hold it as Weak<ActivitySource>: each refresh makes new ones.
struct ActivitySource : Owner {
  explicit ActivitySource(const Messages::ActivityInfo& record) { Read(record); }
  void Read(const Messages::ActivityInfo& record);

  std::int32_t tplId = 0;
  Ref<const ActivityData> tplData;
  std::string jsonData;   // see net/activity_records.h
  bool redTip = false;    // something can be taken
  bool IsMarked() const;  // and the player may take it: a trial can ask for a level
  DateTime endTime;       // or kNoEnd

  template <class Record>
  Record Json() const {
    Record record{};
    ReadJson(jsonData, record, nullptr, JsonKeys::AnyCase);
    return record;
  }
};

// The ranking of an activity that was asked for last.
struct ActivityRankModel {
  struct ActivityRankData {
    explicit ActivityRankData(const Messages::Rank& record);

    std::uint32_t rankNum = 0;
    std::uint64_t rankValue = 0;
    UserInfo userInfo;
    ActivityRankGetJson jsonData;  // how the player looks

    MainLine Stage() const { return {int(rankValue / 1000), int(rankValue % 1000)}; }  // of a ranking by stages
  };

  std::int32_t activityId = 0;
  std::int32_t logicType = 0;  // what the ranking is about
  std::vector<ActivityRankData> allRankList;
  std::optional<ActivityRankData> thisPlayerRank;

  ActivityRankModel() = default;
  ActivityRankModel(const ActivitySource& activity, const Messages::ActivityRankGetListResponse& reply);
};

// The activities that are open now.
struct ActivityModel {
  using Records = google::protobuf::RepeatedPtrField<Messages::ActivityInfo>;

  ActivityModel() = default;
  explicit ActivityModel(const Messages::EnterPlaceResponse& login);
  void RefreshActivityInfo(const Records& records);  // GetActivityInfo
  void Update(const Messages::PlayerAttrUpdate& update);

  std::vector<std::unique_ptr<ActivitySource>> sources;
  ActivitySource* Find(int tplId) const;
  std::vector<ActivitySource*> GetActivitySourcesByType(ActivityType type) const;  // as the hub shows them
  bool IsOpen(ActivityType type) const { return !GetActivitySourcesByType(type).empty(); }

  ActivityRankModel activityRankModel;
};

ActivityModel& OwnActivities();
ActivityRankModel& LastRanking();

#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "base/json.h"
#include "base/type_name.h"
#include "config/tables/activity.h"
#include "net/messages/session.pb.h"
#include "net/result_codes.h"
#include "servers/game/caller.h"

// The activities that are open for a player stand in his state, each with the text that its page reads: a record of
// net/activity_records.h. Pages of one view id share a kind of record, which enters itself here with what makes it
// follow the player. It is called before and behind each command, also for the empty record of a new activity, and says
// whether there is something to take:
//
//   static const ActivityPage<WebGoActivityJson> web(1015, [](Caller&, const ActivityData&, WebGoActivityJson& page) {
//     return page.reward.size() < page.scan.size();
//   });
//
// and a claim is
//
//   return ChangePage<SevenDayActivityJson>(caller, request.tplid(), [&](const ActivityData& row, auto& page) {
//     if (...) return ERR_ACTIVITY_REWARD_COMPLETE;
//     page.hasRewardDays.push_back(day);
//     return SUCCESSED;
//   });
class ActivityPageKind {
 public:
  static const ActivityPageKind* Of(int viewId);

  virtual bool Follow(Caller& caller, const ActivityData& row, std::string& text) const = 0;
  virtual std::string_view Record() const = 0;

 protected:
  explicit ActivityPageKind(int viewId) : viewId_(viewId), next_(first_) { first_ = this; }
  ~ActivityPageKind() = default;

 private:
  int viewId_;
  const ActivityPageKind* next_;
  inline static const ActivityPageKind* first_ = nullptr;
};

template <class T>
class ActivityPage final : public ActivityPageKind {
 public:
  using Change = std::function<bool(Caller&, const ActivityData&, T& page)>;
  ActivityPage(int viewId, Change follow) : ActivityPageKind(viewId), follow_(std::move(follow)) {}

  bool Follow(Caller& caller, const ActivityData& row, std::string& text) const override {
    T page{};
    if (!text.empty()) ReadJson(text, page);
    const bool hasTip = follow_(caller, row, page);
    text = WriteJson(page);
    return hasTip;
  }
  std::string_view Record() const override { return TypeName<T>(); }

 private:
  Change follow_;
};

void FollowPlayer(Caller& caller);                // all pages; done before and behind each command
int DayOfActivity(Caller& caller, int activity);  // the first day of the player's is 1
std::uint64_t BeginOfActivity(Caller& caller, int activity);

// Rankings and hunts end a day before their activity, which then shows how it went, and places are paid for.
std::uint64_t EndOfRanking(Caller& caller, const ActivityData& row);

// Null unless it is open for the player and its page has such a record.
Messages::ActivityInfo* OpenActivity(Caller& caller, int activity, std::string_view record);

template <class T, class Change>
ErrorCodeEnum ChangePage(Caller& caller, int activity, Change change) {
  Messages::ActivityInfo* info = OpenActivity(caller, activity, TypeName<T>());
  T page{};
  if (!info || !ReadJson(info->info(), page)) return ERR_ACTIVITY_NOT_OPEN;
  const ErrorCodeEnum result = change(*ConfigUtility::GetActivityData(activity), page);
  if (result == SUCCESSED) info->set_info(WriteJson(page));
  return result;
}

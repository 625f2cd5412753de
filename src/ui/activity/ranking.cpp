#include "ui/activity/ranking.h"

#include <algorithm>

#include "config/texts/activity.h"
#include "config/texts/themerace.h"
#include "core/common/time_manager.h"
#include "player/models/activity_model.h"
#include "player/user_info_manager.h"
#include "ui/parts/time_left.h"

namespace {
// What a ranking counts depends on what it is about; some count nothing that is shown.
std::string ProgressText(int logicType, const ActivityRankModel::ActivityRankData& entry) {
  switch (logicType) {
    case 6:
      return Format(Lang::Activity::RogueProgress.Get(), entry.Stage().grade, entry.Stage().stage);
    case 8:
    case 9:
    case 14:
      return Format(Lang::ThemeRace::Score.Get(), entry.rankValue);
    case 19:
    case 20:
    case 21:
    case 22:
      return Format(Lang::Activity::ActivityScore.Get(), entry.rankValue);
    default:
      return {};
  }
}
}  // namespace

void ShowRanking(Podium& podium, RowList<RankRow>& ranks, RankRow& own) {
  Podium::Places first;
  for (const auto& entry : LastRanking().allRankList) {
    if (entry.rankNum < 1 || entry.rankNum > first.size()) continue;
    Podium::Place& place = first[entry.rankNum - 1].emplace();
    place.name = Plain(entry.userInfo.name);
    place.value = ProgressText(LastRanking().logicType, entry);
    ActivityRankGetJson look = entry.jsonData;
    look.skinId = std::max(look.skinId, 1);
    place.Dress(look);
  }
  podium.Show(first);
  ranks.Renew(static_cast<int>(LastRanking().allRankList.size()), [](RankRow& row, int i) {
    const auto& entry = LastRanking().allRankList[i];
    row.Show(entry.rankNum, entry.userInfo, ProgressText(LastRanking().logicType, entry));
  });
  const auto& mine = LastRanking().thisPlayerRank;
  own.Show(mine ? mine->rankNum : 0, User().OwnUserInfo(),
           mine ? ProgressText(LastRanking().logicType, *mine) : std::string());
}

std::string RankingTimeText(DateTime settled, DateTime gone) {
  constexpr TimeLeftRow kRanking[] = {{kDay, Lang::Activity::RankEndDaysHours},
                                      {kHour, Lang::Activity::RankEndHoursMinutes},
                                      {kMinute, Lang::Activity::RankEndMinutesSeconds},
                                      {kSecond, Lang::Activity::RankEndSeconds}};
  constexpr TimeLeftRow kRest[] = {{kDay, Lang::Activity::EventEndDaysHours},
                                   {kHour, Lang::Activity::EventEndHoursMinutes},
                                   {kMinute, Lang::Activity::EventEndMinutesSeconds},
                                   {kSecond, Lang::Activity::EventEndSeconds}};
  const TimeManager& time = TimeManager::Instance();
  const TimeSpan ranking = time.GetLeftTimeSpan(settled), rest = time.GetLeftTimeSpan(gone);
  if (ranking > TimeSpan()) return TimeLeftText(ranking, kRanking);
  return gone != kNoEnd && rest > TimeSpan() ? TimeLeftText(rest, kRest) : std::string();
}

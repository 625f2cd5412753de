#include "ui/activity/ranking.h"

#include <algorithm>

#include "config/tables/dressequip.h"
#include "config/tables/hero.h"
#include "config/texts/activity.h"
#include "config/texts/themerace.h"
#include "core/common/time_manager.h"
#include "player/hero_build.h"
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

// Unlike the podiums of a season, these show the trail that every hero has, and the dress of the weapon.
void Dress(Podium::Place& place, ActivityRankGetJson look) {
  look.skinId = std::max(look.skinId, 1);
  if (look.equipTplId == 0) look.equipTplId = ConfigUtility::GetHeroData(1)->defaultWeapon;
  place.Dress(look);
  if (!place.hero) return;
  HeroBuild::AddPlainDresses(place.hero->avatarSkins);
  EquipInfoData& weapon = place.hero->equipDatas.front();
  for (const std::int32_t id : look.dressList) {
    const auto dress = GetConfigDic<DressequipData>().Find(id);
    if (dress && dress->weaponID == weapon.equipId) weapon.skinId = id;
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
    Dress(place, entry.jsonData);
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

/*
 * Draws a season page from the RaceSeason a mode supplies, and keeps its clocks running. Ask
 * fetches the season, Renew draws the whole page, and Tick redraws only the times once a second.
 * When the moment awaited in the present state has passed, Tick asks the server again. The season
 * state decides what is shown: podium, ranking and fights while fights are open, else a countdown
 * to the next week or season.
 */
#include "ui/race/season_view.h"

#include "config/arguments.h"
#include "config/texts/themerace.h"
#include "core/common/date_text.h"
#include "core/common/time_manager.h"
#include "engine/app.h"
#include "player/rules/races.h"
#include "ui/parts/page.h"
#include "ui/parts/time_left.h"

namespace {
constexpr TimeLeftRow kWeekEnd[] = {{kDay, Lang::ThemeRace::WeekEndDaysHours},
                                    {kHour, Lang::ThemeRace::WeekEndHoursMinutes},
                                    {kMinute, Lang::ThemeRace::WeekEndMinutesSeconds},
                                    {kSecond, Lang::ThemeRace::WeekEndSeconds}};

// Negative once the moment has passed, which Tick and ShowClosed test for.
TimeSpan LeftUntil(std::uint64_t moment) {
  const TimeManager& clock = TimeManager::Instance();
  return clock.GetLeftTimeSpan(clock.GetTime(std::int64_t(moment)));
}

// Of a cell such as "2026-1-1".
std::string DayOf(std::string_view cell) {
  const auto [year, month, day] = CellFields<int, 3, '-'>(cell);
  return DateText(DateTime::On(year, month, day));
}
}  // namespace

SeasonView::SeasonView(ViewType rewardView, ViewType taskView, TipPlace tip)
    : taskMark(*this, "raceTasks/mark", tip), rewardView_(rewardView), taskView_(taskView) {
  backdrop = Backdrop::Room;
  showMode = ViewShowMode::WaitNetwork;
}

void SeasonView::OnCreate() {
  View::OnCreate();
  ranking.emptyText = Lang::ThemeRace::NoRankings;
}

void SeasonView::Renew() {
  const RaceSeason& season = Season();
  const Titles titles = GetTitles();
  const bool isOpen = season.seasonState == RaceSeasonState::FightOpen;
  heading.Set(Utility::GetLangValueByLine(titles.season));
  // The start is empty when the season's row was not found, and DayOf needs a cell with three
  // numbers.
  dates.Set(titles.start.empty() ? std::string() : DayOf(titles.start) + " - " + DayOf(titles.end));
  week.Set(Format(Lang::ThemeRace::PeriodTitle.Get(), Utility::GetLangValueByLine(titles.week)));
  closed.Show(!isOpen);
  open.Show(isOpen);
  // Has to come before the return below, for it also sets the countdown shown while closed.
  ShowTimes();
  if (!isOpen) return;
  ShowPodium();
  ranking.Renew(int(season.rankInfoList.size()), [this](RankRow& row, int i) {
    const RaceSeason::RankInfo& rank = Season().rankInfoList[i];
    row.Show(rank.rank, rank.user, Format(Lang::ThemeRace::Score.Get(), rank.score), NoteOf(rank));
  });
  ownRank.Set(season.rank < 1 ? std::string(Lang::ThemeRace::NoRank)
                              : Format(Lang::ThemeRace::OwnRank.Get(), season.rank));
  Fill();
}

void SeasonView::ShowPodium() {
  Podium::Places places;
  for (const RaceSeason::RankInfo& rank : Season().rankInfoList) {
    // Place 2 goes to index 1. Places off the steps are skipped, as they have no index here, and
    // of two users with the same place the first in the list stays.
    if (rank.rank < 1 || rank.rank > places.size() || places[rank.rank - 1]) continue;
    Podium::Place& place = places[rank.rank - 1].emplace();
    place.name = rank.user.name;
    place.value = Format(Lang::ThemeRace::Score.Get(), rank.score);
    place.Dress(rank.look);
  }
  podium->Show(places);
}

// ----- The clock -----

// Only here is the server asked again, so that an answer whose moment has passed already asks once a second at most.
void SeasonView::Tick() {
  RaceSeason& season = Season();
  // A pointer, so that the season's own moment can be set to 0 below. Then the next tick does not
  // ask again until an answer has brought a new one.
  std::uint64_t* moment = season.seasonState == RaceSeasonState::SeasonClose      ? &season.nextSeasonTime
                          : season.seasonState == RaceSeasonState::WeekFightClose ? &season.nextWeekTime
                          : season.seasonState == RaceSeasonState::FightOpen      ? &season.weekEndTime
                                                                                  : nullptr;
  if (!moment) return;
  if (*moment != 0 && LeftUntil(*moment) < TimeSpan{}) {
    *moment = 0;
    Ask(false);
  }
  if (season.seasonState == RaceSeasonState::FightOpen && season.weekEndTime != 0) {
    // Runs before ShowTimes, so that a fight regained at this tick is counted in the text at once.
    RecoverFight(season, std::uint64_t(TimeManager::Instance().GetCurrentTime()),
                 Int(Arg(ThemeRaceArg::kStartTimesMax)), Int(Arg(ThemeRaceArg::kStartTimesRe)));
  }
  ShowTimes();
}

void SeasonView::ShowTimes() {
  const RaceSeason& season = Season();
  if (season.seasonState == RaceSeasonState::SeasonClose) return ShowClosed(season.nextSeasonTime, true);
  if (season.seasonState == RaceSeasonState::WeekFightClose) return ShowClosed(season.nextWeekTime, false);
  weekEnd.Set(season.weekEndTime == 0 ? std::string() : TimeLeftText(LeftUntil(season.weekEndTime), kWeekEnd));
  fights.Set(Format(FightsLeft().Get(), season.fightCount));
  const TimeSpan next = LeftUntil(season.fightCountRecoverTime);
  // 0 means no recovery is awaited; a moment already past also leaves the text empty rather than
  // showing negative numbers.
  const bool isComing = season.fightCountRecoverTime != 0 && next >= TimeSpan{};
  recovery.Set(isComing ? Format(Lang::ThemeRace::RecoverTime.Get(), next.Hours(), next.Minutes(), next.Seconds())
                        : "");
}

// Until the next season all hours are counted, until the next week only those of the day.
void SeasonView::ShowClosed(std::uint64_t moment, bool withDays) {
  const TimeSpan left = LeftUntil(moment);
  if (moment == 0 || left < TimeSpan{}) return closedTime.Set("");
  const auto two = [](std::int64_t number) { return (number < 10 ? "0" : "") + std::to_string(number); };
  // With 1 day, 2 hours, 3 minutes and 4 seconds left this is "26:03:04" with days and "02:03:04"
  // without.
  const std::string time =
      two(withDays ? left.TotalHours() : left.Hours()) + ":" + two(left.Minutes()) + ":" + two(left.Seconds());
  closedTime.Set(Format(Lang::ThemeRace::OpensIn.Get(), time));
}

// ----- Ways -----

void SeasonView::OpenRankRewards() { OpenScreen(rewardView_, GetTitles().rankGroup); }
void SeasonView::OpenTasks() { OpenScreen(taskView_); }

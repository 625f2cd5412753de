#pragma once
#include <string>
#include <string_view>

#include "config/cells.h"
#include "config/text_reference.h"
#include "config/texts/lobby.h"
#include "config/texts/themerace.h"
#include "player/models/race_season.h"
#include "ui/framework/view.h"
#include "ui/parts/help_view.h"
#include "ui/parts/player_row.h"
#include "ui/parts/podium.h"
#include "ui/parts/red_point.h"

enum class TipPlace : std::int32_t;

// The page of a mode that is fought in seasons of weeks: the first three on their steps, the ranking with the player's
// own place, how many fights are left, and when the next ones come back. Between seasons and weeks it only counts down.
class SeasonView : public View {
 public:
  Button back{*this, "back", &SeasonView::HideView};
  Text heading{*this, "heading"};
  Text dates{*this, "dates"};
  Text week{*this, "week"};
  Node open{*this, "open"};  // all that is there only while there are fights
  PanelOf<Podium> podium{*this, "open/podium"};
  Node table{*this, "open/table"};
  Picture board{*this, "open/table/board", "Ui|glass"};
  Text weekEnd{*this, "open/table/weekEnd"};
  RowList<RankRow> ranking{*this, "open/table/ranking", RankRow::kHeight};
  Picture own{*this, "open/table/own", "Ui|cardChosen"};
  Text ownRank{*this, "open/table/own/rank"};
  Text ownScore{*this, "open/table/own/score"};
  Button rankRewards{*this, "rankRewards", Lang::ThemeRace::RankReward, &SeasonView::OpenRankRewards};
  Button tasks{*this, "raceTasks", Lang::Lobby::Tasks, &SeasonView::OpenTasks};
  RedPoint taskMark;
  Text fights{*this, "open/fights"};
  Text recovery{*this, "open/recovery"};
  Picture closed{*this, "closed", "Ui|panel"};
  Text closedTime{*this, "closed/time"};
  Every tick{*this, 1, &SeasonView::Tick};

  void OnCreate() override;
  void BeginShow(const Args&) override { Ask(true); }
  void Renew() override;

 protected:
  SeasonView(ViewType rewardView, ViewType taskView, TipPlace tip);

  struct Titles {
    std::string_view season, start, end, week;  // texts of the season's and the week's row
    int rankGroup = 0;
  };
  template <class SeasonRow, class WeekRow>
  static Titles TitlesOf(const RaceSeason& race) {
    Titles titles;
    if (const auto row = GetConfigDic<SeasonRow>().Find(race.seasonTplId)) {
      titles = {row->seasonName, row->seasonStartTime, row->seasonEndTime, {}};
    }
    if (const auto row = GetConfigDic<WeekRow>().Find(race.timeLineTplId)) {
      titles.week = row->timeTitle;
      titles.rankGroup = row->rankGroup;
    }
    return titles;
  }

  virtual RaceSeason& Season() = 0;
  virtual Titles GetTitles() const = 0;
  virtual LangText FightsLeft() const { return Lang::ThemeRace::AttemptsLeft; }
  virtual void Ask(bool isFirst) = 0;  // the server for all of it; the first time the screen waits
  virtual std::string NoteOf(const RaceSeason::RankInfo&) const { return {}; }  // below a name of the ranking
  virtual void Fill() = 0;  // what the mode has besides, while there are fights

 private:
  void ShowTimes();
  void Tick();
  void ShowClosed(std::uint64_t moment, bool withDays);
  void ShowPodium();
  void OpenRankRewards();
  void OpenTasks();

  ViewType rewardView_, taskView_;
};

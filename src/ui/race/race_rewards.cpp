/*
 * Supplies what differs between two races to shared screens: the rank reward list gets its table,
 * titles and own place, and the task list gets its commands, table, mark and texts through a mode
 * struct. Loading, drawing and claiming are done by RankRewardView and RaceTaskView.
 */
#include "config/marks/fightracetask.h"
#include "config/marks/themeracetask.h"
#include "config/tables/battlearenarank.h"
#include "config/tables/battlearenatask.h"
#include "config/tables/themeracerank.h"
#include "config/tables/themeracetask.h"
#include "config/texts/battlearena.h"
#include "config/texts/themerace.h"
#include "net/commands/race.h"
#include "net/messages/race.pb.h"
#include "player/models/race_season.h"
#include "ui/race/race_task_view.h"
#include "ui/race/rank_reward_view.h"

// What theme race and arena bring beside their fights.

class ThemeRaceRankRewardView final : public RankRewardView<ThemeracerankData> {
 public:
  ThemeRaceRankRewardView() : RankRewardView(Lang::ThemeRace::RankRewardTitle, Lang::ThemeRace::MyReward) {
    // Renew takes the first row whose rank is at least the player's: with ranks 1, 3 and 10, place
    // 2 gets the row of 3. This needs ids that rise with the rank.
    isSortedById_ = true;
  }
  int OwnRank() const override { return OwnThemeRace().rank; }
};
REGISTER_VIEW(ThemeRaceRankRewardView);

class FightRaceRankRewardView final : public RankRewardView<BattlearenarankData> {
 public:
  FightRaceRankRewardView() : RankRewardView(Lang::BattleArena::RankRewardTitle, Lang::BattleArena::MyRankLabel) {
    isSortedById_ = true;
  }
  int OwnRank() const override { return OwnArena().rank; }
};
REGISTER_VIEW(FightRaceRankRewardView);

namespace {
struct ThemeRaceTasks {
  using Info = ThemeRaceGetTaskInfo;
  using Reward = ThemeRaceGetTaskReward;
  using Row = ThemeracetaskData;
  // Picks the list within OwnTasks(), so the two races must not share a family.
  static constexpr TaskFamily kFamily = TaskFamily::ThemeRace;
  // After a claim this mark stays lit only while some task is in the Finish state.
  static constexpr TipPlace kTip = Marks::ThemeRaceTask;
  static constexpr LangText kTitle = Lang::ThemeRace::TaskTitle, kHint = Lang::ThemeRace::TaskHint;
};
struct FightRaceTasks {
  using Info = BattleArenaGetTaskInfo;
  using Reward = BattleArenaGetTaskReward;
  using Row = BattlearenataskData;
  static constexpr TaskFamily kFamily = TaskFamily::Arena;
  static constexpr TipPlace kTip = Marks::FightRaceTask;
  static constexpr LangText kTitle = Lang::BattleArena::TaskTitle, kHint = Lang::BattleArena::TaskHint;
};
}  // namespace

class ThemeRaceTaskView final : public RaceTaskView<ThemeRaceTasks> {};
REGISTER_VIEW(ThemeRaceTaskView);

class FightRaceTaskView final : public RaceTaskView<FightRaceTasks> {};
REGISTER_VIEW(FightRaceTaskView);

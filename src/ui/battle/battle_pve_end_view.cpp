#include <algorithm>

#include "config/tables/basictrial.h"
#include "config/tables/trialmapscoregroup.h"
#include "config/texts/battlepve.h"
#include "config/texts/chapter.h"
#include "config/texts/customtrial.h"
#include "core/common/screens/trialmapview.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "player/models/trial_info.h"
#include "player/rules/sort_orders.h"
#include "session/start_trial.h"
#include "ui/battle/result_view.h"
#include "ui/parts/stage_info_panel.h"

// A stage: time, hits, goals, loot. Argument: whether it was won.
class BattlePveEndView final : public ResultView {
 public:
  void BeginShow(const Args& args) override {
    const bool hasWon = HasWon(args);
    ResultSummary summary{.hasWon = hasWon};
    summary.verdict = hasWon ? std::string() : std::string(Lang::BattlePve::LoseComment);
    summary.loot = Result().winItems;
    std::ranges::stable_sort(summary.loot, kEquipQualityOrder);
    if (Result().guild) {
      AddGuild(summary);
    } else {
      AddFight(summary);
    }
    OfferMore(hasWon);
    Show(std::move(summary));
  }

 private:
  static void AddFight(ResultSummary& summary) {
    const BattleResult& result = Result();
    summary.figures = TimeAndHits();
    if (!summary.hasWon) return;
    if (result.maxScoreCount > 0) {
      summary.figures.push_back(
          {"Ui|star", Percentage(result.completeCount, result.maxScoreCount), Lang::BattlePve::Completion});
    }
    if (result.hitScore > 0 && Trial() && !Fought().inSimulator) {  // the main trial gives it back for few hits
      summary.figures.push_back({"Ui|energy", "+" + std::to_string(result.hitScore), Lang::CustomTrial::Provisions});
    }
    for (const TrialmapscoregroupData* row : ScoreGoals(Fought())) {
      summary.goals.emplace_back(row, std::ranges::count(result.completeSortValues, row->sort) > 0);
    }
  }

  // How far this fight brought the guild.
  static void AddGuild(ResultSummary& summary) {
    const BattleResult::GuildFight& guild = *Result().guild;
    const float share = guild.total > 0 ? float(guild.before - guild.after) / float(guild.total) : 0;
    const int tenths = int(share * 1000 + 0.5f);
    summary.figures = {{"Ui|guild", Format("{0}.{1}%", tenths / 10, tenths % 10), Lang::BattlePve::Completion}};
    summary.verdict = std::string(Lang::BattlePve::GuildPointsGained) + std::to_string(guild.gainPoint);
  }

  // Another fight of the same trial can begin right here; what it needs is copied first, since it ends this one.
  void OfferMore(bool hasWon) {
    const BattleData& fought = Fought();
    const bool canGoOn = hasWon && fought.battleType == BattleType::BT_PVE && !fought.inSimulator &&
                         !BattleManager::Instance().battleRecord().setup.isTeam && Trial();
    result->onAgain = result->onNext = nullptr;
    if (!canGoOn) return;
    result->onAgain = [this, map = fought.battleMapId] { Fight(map, true); };
    if (IsShowNextBtn()) result->onNext = [this, map = fought.battleMapId + 1] { Fight(map, false); };
  }

  static const BattleData& Fought() { return BattleManager::Instance().battleRecord().setup.data; }
  static TrialStruct* Trial() {
    const BattleData& fought = Fought();
    return OwnTrials().GetTrialStruct(TrialType(fought.trialType), fought.trialTplId);
  }
  // Where blessings are sold first, the way leads over the trial's map.
  static bool IsShowNextBtn() {
    const int map = Fought().battleMapId;
    const auto sellsBlessings = [map](const TrialMap& next) { return next.mapId == map + 1 && next.isSupply; };
    return map == Trial()->curMapId && map != Trial()->maxTrialMapId() &&
           std::ranges::none_of(Trial()->trialMapInfos, sellsBlessings);
  }

  void Fight(int mapId, bool isRepeat) {
    const TrialStruct* trial = Trial();
    if (!trial) return;
    const auto map = std::ranges::find(trial->trialMapInfos, mapId, &TrialMap::mapId);
    const auto row = GetConfigDic<BasictrialData>().Find(trial->tplId);
    if (map == trial->trialMapInfos.end() || !row) return;
    const bool isSpent = isRepeat && row->totalBattleTimes >= 0 && trial->repeatFightNum >= row->totalBattleTimes;
    if (Refuses({LacksEnergy(IntList(row->apCost)[int(map->type)]), {isSpent, Lang::Chapter::RepeatLimit}})) return;
    next_ = Fought();
    next_.battleId = map->mapTplId;
    next_.battleMapId = mapId;
    MainTrialFightRequest request;
    request.set_index(std::uint32_t(mapId));
    request.set_type(std::uint32_t(next_.trialType));
    request.set_subtype(std::uint32_t(next_.trialTplId));
    Send<MainTrialFight>(std::move(request), &BattlePveEndView::OnStarted);
  }

  void OnStarted(const MainTrialFightResponse& reply) {
    if (TrialStruct* trial = Trial()) {
      if (next_.battleMapId == Fought().battleMapId) ++trial->repeatFightNum;
      trial->curMapId = std::max(trial->curMapId, next_.battleMapId);
    }
    StartTrial({.battleMapId = next_.battleMapId,
                .battleType = BattleType::BT_PVE,
                .battleId = next_.battleId,
                .trialType = next_.trialType,
                .trialTplId = next_.trialTplId},
               Screens::TrialMapView::kType, reply);
  }

  BattleData next_;
};
REGISTER_VIEW(BattlePveEndView);

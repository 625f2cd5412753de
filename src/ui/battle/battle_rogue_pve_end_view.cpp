#include <algorithm>

#include "battle/battle.h"
#include "battle/mode/survive/survive_rogue_battle_logic.h"
#include "config/tables/surviverogue.h"
#include "config/tables/surviveroguesub.h"
#include "config/texts/battlepve.h"
#include "core/common/screens/battleroguepveendview.h"
#include "player/models/survive_info.h"
#include "player/rules/sort_orders.h"
#include "ui/battle/result_view.h"
#include "ui/parts/clock_text.h"

// A run: how far it came, and what it brought. Arguments: whether it was won, and where a run that was saved is given
// up in the lobby, the share of its stages, per cent.
class BattleRoguePveEndView final : public ResultView {
 public:
  void BeginShow(const Args& args) override {
    const bool hasWon = HasWon(args);
    ResultSummary summary{.hasWon = hasWon, .loot = Result().winItems};
    std::ranges::stable_sort(summary.loot, kRunLootOrder);
    summary.verdict = hasWon ? Lang::BattlePve::WinDialogue : Lang::BattlePve::LoseComment;
    std::string progress = Percentage(Screens::BattleRoguePveEndView(args).progress, 100);
    std::string overrun;  // by so many monsters of so many
    if (const Battle* battle = BattleManager::Instance().battle()) {
      int seconds = Result().fightSeconds;
      if (const auto* run = SurviveRunOf(*battle)) {
        seconds = run->GetBattleLiveTime();
        progress = Percentage(seconds, run->stage().winTime);
        AddCoins(run->stage(), summary);
        if (run->overrunBy() > 0) overrun = Format("{0}/{1}", run->overrunBy(), run->stage().failMonster);
      } else {
        const int reached = std::max(battle->data.run.stageIndex - (hasWon ? 0 : 1), 0);
        progress = Percentage(reached, int(battle->data.run.stages.size()));
      }
      summary.figures = {{"Ui|clock", ClockText(seconds), Lang::BattlePve::FightTime}};
    }
    summary.figures.push_back({"Ui|flag", progress, Lang::BattlePve::Completion});
    if (!overrun.empty()) {
      summary.figures.push_back({"Ui|skull", overrun, Format(Lang::BattlePve::MonsterCount.Get(), "")});
    }
    Show(std::move(summary));
  }

 private:
  // How many coins such runs may still yield.
  static void AddCoins(const SurviveroguesubData& stage, ResultSummary& summary) {
    constexpr int kOrdinary = 1;
    const auto group = GetConfigDic<SurviverogueData>().Find(stage.groupId);
    if (!group) return;
    const bool isOrdinary = group->type == kOrdinary;
    const SurviveInfo& info = OwnSurvive();
    const SurviveInfo::Coins& coins = isOrdinary ? info.normal : info.timed;
    summary.progress = {coins.current, coins.cap};
    summary.progressLabel = isOrdinary ? Lang::BattlePve::SurviveNormalCoins : Lang::BattlePve::SurviveTimeCoins;
  }
};
REGISTER_VIEW(BattleRoguePveEndView);

#pragma once
#include <string>
#include <utility>
#include <vector>

#include "config/texts/battlepve.h"
#include "core/common/screens/battlepveendview.h"
#include "session/battle_manager.h"
#include "ui/battle/battle_exit.h"
#include "ui/battle/result_panel.h"
#include "ui/framework/back_button.h"
#include "ui/framework/navigation.h"
#include "ui/parts/clock_text.h"

// What the screens share that tell how a battle went. They read BattleManager::result, which outlives the battle: what
// was swept in the lobby is shown there, and then only the screen closes.
class ResultView : public View {
 public:
  PanelOf<ResultPanel> result{*this, "result"};

  ResultView() { backdrop = Backdrop::World; }

 protected:
  std::string_view LayoutName() const override { return "ResultView"; }
  static const BattleResult& Result() { return BattleManager::Instance().result; }
  static bool HasWon(const Args& args) {
    const Screens::BattlePveEndView opened = args;  // the other results open with the same
    return opened.hasWon;
  }
  static std::vector<ResultSummary::Figure> TimeAndHits() {
    return {{"Ui|clock", ClockText(Result().fightSeconds), Lang::BattlePve::FightTime},
            {"Ui|hit", std::to_string(Result().hitCount), Lang::BattlePve::HitsTaken}};
  }
  static std::string Percentage(int part, int whole) {
    return Format(Lang::BattlePve::Percent.Get(), whole > 0 ? std::int64_t(part) * 100 / whole : 0);
  }

  void Show(ResultSummary summary) {
    result->onLeave = [this](ViewType next) {
      const bool isSwept = !BattleManager::Instance().end();
      LeaveResult(*this, next);
      if (isSwept) LinkToView(int(next));
    };
    GetObject().template GetOrAdd<UiBackButtonNode>().backTargetObj = &result->leave.GetObject();
    result->Show(std::move(summary));
  }
};

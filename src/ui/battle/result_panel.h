#pragma once
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "config/texts/battlepve.h"
#include "core/common/screens/heroview.h"
#include "core/common/screens/servantdisplayview.h"
#include "core/common/screens/skillbookmainview.h"
#include "core/common/screens/weapontalentmainview.h"
#include "ui/battle/score_cell.h"
#include "ui/parts/item_cells.h"
#include "ui/rewards/reward_light.h"

// A figure of a result: what it counts, and how many.
class ResultFigure final : public UiPart {
 public:
  Picture plate{*this, "plate", "Ui|glass"};
  Picture icon{*this, "icon"};
  Text value{*this, "value"};
  Text label{*this, "label"};
};

// What a battle came to, as all result screens tell it. A part that has nothing to say takes no room.
struct ResultSummary {
  struct Figure {
    std::string icon, value, label;
  };
  bool hasWon = false;
  std::string verdict{};
  std::vector<Figure> figures{};                                        // up to four
  std::vector<std::pair<const TrialmapscoregroupData*, bool>> goals{};  // and whether they were reached
  std::vector<Item> loot{};
  std::pair<int, int> progress{};  // of coins that can be won in a season: so many of so many
  std::string progressLabel{};
};

// It comes step by step: the outcome, the hero between the figures and the stars, the loot. After a defeat it shows
// ways to get stronger.
class ResultPanel final : public UiPart {
 public:
  Picture words{*this, "words"};
  Node page{*this, "page"};
  Text verdict{*this, "page/verdict"};
  Node middle{*this, "page/middle"};
  Node figureColumn{*this, "page/middle/figures"};
  PanelOf<ResultFigure> figures[4]{{*this, "page/middle/figures/first"},
                                   {*this, "page/middle/figures/second"},
                                   {*this, "page/middle/figures/third"},
                                   {*this, "page/middle/figures/fourth"}};
  Node hero{*this, "page/middle/hero"};
  RowList<BattleScoreCellNode> goals{*this, "page/middle/goals", BattleScoreCellNode::kHeight};
  Text lootTitle{*this, "page/lootTitle", Lang::BattlePve::LootTitle};
  ItemCells loot{*this, "page/loot", {132, 132}, 16};
  Text progressLabel{*this, "page/progressLabel"};
  ProgressBar progress{*this, "page/progress"};
  Text waysTitle{*this, "page/waysTitle", Lang::BattlePve::WaysToStrengthen};
  Node ways{*this, "page/ways"};
  Button gear{*this, "page/ways/gear", Lang::BattlePve::StrengthenGear, Way<Screens::HeroView>};
  Button servants{*this, "page/ways/servants", Lang::BattlePve::StrengthenServants, Way<Screens::ServantDisplayView>};
  Button talents{*this, "page/ways/talents", Lang::BattlePve::StrengthenTalents, Way<Screens::WeaponTalentMainView>};
  Button books{*this, "page/ways/books", Lang::BattlePve::StrengthenSkillBooks, Way<Screens::SkillBookMainView>};
  Node buttons{*this, "page/buttons"};
  Button leave{*this, "page/buttons/leave", Lang::BattlePve::ExitBattle,
               [](ResultPanel& panel) { panel.onLeave(kNoScreen); }};
  Button again{*this, "page/buttons/again", Lang::BattlePve::FightAgain, [](ResultPanel& panel) { panel.onAgain(); }};
  Button next{*this, "page/buttons/next", Lang::BattlePve::NextStage, [](ResultPanel& panel) { panel.onNext(); }};

  std::function<void(ViewType next)> onLeave;
  std::function<void()> onAgain, onNext;  // the buttons are there where these are

  void Show(ResultSummary summary);
  void OnCreate() override;

 private:
  template <class Screen>
  static void Way(ResultPanel& panel) {
    panel.onLeave(Screen::kType);
  }
  void ShowFigures(const ResultSummary& summary);
  void ShowHero(bool hasWon);
  void ShowGoals();
  void ShowLoot(const ResultSummary& summary);
  void ShowButtons(bool hasWon);

  ResultSummary summary_;
  Weak<RewardLight> light_;
};

#pragma once
#include <deque>
#include <functional>
#include <string>

#include "base/messages/battleviewmsg.h"
#include "ui/battle/score_cell.h"
#include "ui/framework/view.h"

struct HeroicsoulData;
struct MonsterData;

// Announces who or what comes: the stage and what its score asks for, the blessings that a run is about, a strong foe,
// a servant. One card at a time, at the upper edge below the bars: the fight stays in sight.
class HeraldPanel final : public UIPanelBase {
 public:
  Node card{*this, "card"};
  Node figure{*this, "card/figure"};
  Text heading{*this, "card/heading"};
  Text name{*this, "card/name"};
  Text words{*this, "card/words"};
  PanelOf<BattleScoreCellNode> goals[3]{{*this, "card/goal1"}, {*this, "card/goal2"}, {*this, "card/goal3"}};

  On elite{*this, &HeraldPanel::OnEliteMonsterShowMsg};

  void OnCreate() override;
  void OnFrame() override;
  void ShowStage();  // the battle begins
  void ShowFoe(const MonsterData& row, bool isBoss);
  void ShowServant(const HeroicsoulData& row);  // whose form the hero takes

 private:
  struct Card {
    std::string figure{};  // a sprite, or the template of a picture
    std::string heading{}, name{}, words{}, sound{};
    float seconds = 2, delay = 0;
    std::vector<const TrialmapscoregroupData*> goals{};
  };
  void OnEliteMonsterShowMsg(const BattleViewMsg::EliteMonsterShow& message);
  void ShowSeries();
  void Show(const Card& card);
  void ShowFigure(const std::string& path);

  std::deque<Card> waiting_;
  float left_ = 0;   // seconds
  float place_ = 0;  // of the card, upwards
};

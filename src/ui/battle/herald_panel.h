#pragma once
#include <deque>
#include <functional>
#include <string>

#include "base/messages/battleviewmsg.h"
#include "ui/battle/score_cell.h"
#include "ui/framework/view.h"

struct HeroicsoulData;
struct MonsterData;
class Monster;

// Announces who or what comes: the stage and what its score asks for, the blessings that a run is about, a strong foe,
// a servant. One card at a time, at the upper edge below the bars, or at the lower one where a boss stands up there:
// the fight stays in sight.
class HeraldPanel final : public UiPart {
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
  void ShowBoss(const Monster& boss);
  void ShowServant(const HeroicsoulData& row);  // whose form the hero takes

 private:
  struct Card {
    std::string figure{};  // a sprite, or the template of a picture
    std::string heading{}, name{}, words{}, sound{};
    float seconds = 2, delay = 0;
    std::vector<const TrialmapscoregroupData*> goals{};
    int boss = -1;  // its entity
  };
  static Card FoeCard(const MonsterData& row);
  void OnEliteMonsterShowMsg(const BattleViewMsg::EliteMonsterShow& message);
  void ShowSeries();
  void Show(const Card& card);
  void ShowFigure(const std::string& path);
  bool StandsAbove(int entity) const;  // in the upper half of the screen

  std::deque<Card> waiting_;
  float left_ = 0;      // seconds
  Area above_, below_;  // where the card lies
};

#pragma once
#include <functional>

#include "config/texts/battlepve.h"
#include "ui/battle/rogue_buff_node.h"
#include "ui/battle/score_cell.h"
#include "ui/framework/lists.h"

// While the battle stands: how the fight goes, and the ways on. Shown, it holds the battle; a team fights on behind it.
class PausePanel final : public UiPart {
 public:
  Picture veil{*this, "veil", "Ui|white"};
  Picture card{*this, "card", "Ui|panel"};
  Text title{*this, "card/title", Lang::BattlePve::PauseTitle};
  Text stage{*this, "card/head/stage"};
  Picture timeIcon{*this, "card/head/timeIcon", "Ui|clock"};
  Text time{*this, "card/head/time"};
  Picture hitIcon{*this, "card/head/hitIcon", "Ui|hit"};
  Text hits{*this, "card/head/hits"};
  RowList<BattleScoreCellNode> goals{*this, "card/goals", BattleScoreCellNode::kHeight};
  Text blessings{*this, "card/blessings", Lang::BattlePve::PauseBlessings};
  GridList<RogueBuffNode> buffs{*this, "card/buffs", {92, 92}, 14};
  Button home{*this, "card/buttons/home", Lang::BattlePve::BackToLobby, &PausePanel::GoHome};
  Button settings{*this, "card/buttons/settings", Lang::BattlePve::Settings, &PausePanel::OpenSettings};
  Button resume{*this, "card/buttons/resume", Lang::BattlePve::ResumeBattle, &PausePanel::Resume};

  std::function<void()> onHome;

  void Open();
  void Resume();

  void OnCreate() override;
  void OnFrame() override;
  void OnDisable() override;

 private:
  void ShowFight();
  void GoHome();
  void OpenSettings();

  std::vector<HeldBuff> held_;
  bool holdsBattle_ = false, isShared_ = false;
};

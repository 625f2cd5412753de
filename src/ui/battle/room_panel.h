#pragma once
#include <functional>

#include "config/texts/battlepve.h"
#include "ui/battle/way_signs.h"
#include "ui/framework/view.h"

class Battle;
class SurviveRogueBattleLogic;

// Where the fight stands: wave, hits taken, enemies left, time in the room; the way on once the room is clear; and the
// pause. Between two fights, time and hits are those of the whole run.
class RoomPanel final : public UiPart {
 public:
  Node heading{*this, "heading"};  // what is there closes up, and so do the figures below
  Picture scoreIcon{*this, "heading/scoreIcon", "Ui|star"};
  Text score{*this, "heading/score"};  // of a room's game
  Text wave{*this, "heading/wave"};
  Node figures{*this, "figures"};
  Picture hitIcon{*this, "figures/hitIcon", "Ui|hit"};
  Text hits{*this, "figures/hits"};
  Picture enemyIcon{*this, "figures/enemyIcon", "Ui|skull"};
  Text enemies{*this, "figures/enemies"};
  Picture timeIcon{*this, "figures/timeIcon", "Ui|clock"};
  Text time{*this, "figures/time"};
  Text timeLimit{*this, "figures/timeLimit"};                         // how long one has to survive
  Text simulation{*this, "simulation", Lang::BattlePve::Simulation};  // a fight that costs nothing and brings nothing
  Button pause{*this, "pause", " ", [](RoomPanel& panel) { panel.onPause(); }};
  Picture pauseIcon{*this, "pause/icon", "Ui|pause"};
  PanelOf<WaySigns> ways{*this, "ways"};
  Picture wayOn{*this, "wayOn", "Ui|right"};

  std::function<void()> onPause;

  void OnFrame() override;

 private:
  void ShowRoom(const Battle& battle, int left);
  void ShowRun(const SurviveRogueBattleLogic& run, int left);
  void ShowHits(const Battle& battle);
  void ShowScore(const Battle& battle);
  void ShowTime(int seconds);
  void ShowWayOn(const Battle& battle, bool isClear);

  bool isFight_ = false;  // the music is softer between fights
  int shownEnemies_ = 0, shownHits_ = 0;
  float waited_ = 0;  // seconds, for the others' end
};

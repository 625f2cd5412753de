#pragma once
#include <functional>

#include "ui/battle/way_signs.h"
#include "ui/framework/view.h"

class Battle;
class SurviveRogueBattleLogic;

// Where the fight stands: wave, enemies left, time in the room; the way on once the room is clear; and the pause.
class RoomPanel final : public UIPanelBase {
 public:
  Text wave{*this, "wave"};
  Picture enemyIcon{*this, "enemyIcon", "Ui|skull"};
  Text enemies{*this, "enemies"};
  Picture timeIcon{*this, "timeIcon", "Ui|clock"};
  Text time{*this, "time"};
  Button pause{*this, "pause", " ", [](RoomPanel& panel) { panel.onPause(); }};
  Picture pauseIcon{*this, "pause/icon", "Ui|pause"};
  PanelOf<WaySigns> ways{*this, "ways"};
  Picture wayOn{*this, "wayOn", "Ui|right"};

  std::function<void()> onPause;

  void OnFrame() override;

 private:
  void ShowRoom(const Battle& battle, int left);
  void ShowRun(const SurviveRogueBattleLogic& run, int left);
  void ShowTime(int seconds);
  void ShowWayOn(const Battle& battle, bool isClear);

  bool isFight_ = false;  // the music is softer between fights
  int shownEnemies_ = 0;
};

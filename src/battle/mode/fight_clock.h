#pragma once
#include "base/messages/battleviewmsg.h"
#include "battle/battle.h"
#include "battle/signal.h"

// The time that a fight may take. It runs from the moment when a room's monsters come, and only while they are there.
class FightClock {
 public:
  explicit FightClock(Battle& battle) : battle_(battle) {}

  void Start(int frames) {
    start_ = battle_.frameCount();
    limit_ = frames;
    isRunning_ = true;
  }
  int Stop() {  // answers what it showed
    const int elapsed = Elapsed();
    isRunning_ = false;
    return elapsed;
  }
  int Elapsed() const { return isRunning_ ? battle_.frameCount() - start_ : 0; }

  // True once, when it is up; the screens hear so.
  bool RunsOut() {
    if (Elapsed() <= limit_) return false;
    isRunning_ = false;
    battle_.Show(BattleViewMsg::LiveTimeOut());
    return true;
  }

 private:
  Battle& battle_;
  int start_ = 0, limit_ = 0;  // frames
  bool isRunning_ = false;
};

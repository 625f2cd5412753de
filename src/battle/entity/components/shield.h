#pragma once
#include <cstdint>

#include "battle/signal.h"

class Avatar;

// What takes hits in place of an avatar's health, as long as it is on and holds something. A buff gives it, turns it on
// and off, and may fill it; besides it recovers by itself when its owner wasn't hurt for a while.
class Shield {
 public:
  explicit Shield(Avatar& owner) : owner_(owner) {}

  struct Strength {
    int element = 0;
    std::int64_t addValue = 0;
    int addRate = 0;      // per mille of AT_SHIELD_VALUE
    int recovery = 0;     // per mille of the maximum in each frame
    int pause = 0;        // frames without recovery after the owner was hurt
    int initRate = 1000;  // per mille of the maximum that it begins with
  };
  void Set(const Strength& strength);  // with neither addValue nor addRate it holds what it held
  void SetRecovery(int recovery, int pause);
  void TurnOn(bool isOn);
  void Change(std::int64_t change);  // tells the bus when it is empty or full
  void BeginPause();                 // its owner was hurt
  void EndPause();
  void Update();  // recovery

  bool IsUp() const { return isOn_ && value_ > 0; }
  int element() const { return IsUp() ? element_ : 0; }
  std::int64_t value() const { return value_; }
  std::int64_t maximum() const { return maximum_; }

  // These two change nothing.
  void Show(bool isOn) const;
  void TellRecovery() const;  // it begins

  Signal<std::int64_t, std::int64_t, std::int64_t> changed;  // per mille, now, maximum
  Signal<> recovers;

 private:
  void Tell() const;

  Avatar& owner_;
  bool isOn_ = false;
  int element_ = 0;
  std::int64_t value_ = 0, maximum_ = 0;
  int recovery_ = 0, pause_ = 0;
  int hurtTime_ = 0;  // the frame from which the pause counts
  int rest_ = 0;      // thousandths that the last recovery left over
};

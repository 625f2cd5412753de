#pragma once
#include <optional>
#include <vector>

#include "battle/inputs.h"

// Where the steps of a battle come from, and what the players do in each: the client's own clock, a record, or the room
// of a team. Whoever shows the battle asks every rendered frame, and steps it as often as it is told to.
class StepSource {
 public:
  virtual ~StepSource() = default;

  // The battle has loaded. Whether it may be shown; asked every frame until then.
  virtual bool Begin() { return true; }

  virtual void Input(BattleInput input) = 0;  // of the local player

  // The inputs of the next step, or nothing while there is none. `seconds` have passed since the last question; those
  // of one frame have 0 behind the first.
  virtual std::optional<std::vector<BattleInput>> Next(float seconds) = 0;
  // Of the way to the next step, where views show the bodies; below 0 of the way before.
  virtual float Part() const = 0;

  virtual bool IsOver() const { return false; }  // a record has ended

  // Whether the result counts now; asked every frame until it does.
  virtual bool IsSettled(bool isBattleOver) { return isBattleOver; }
};

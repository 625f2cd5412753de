#pragma once
#include "base/vector.h"

// What the starter of an effect tells it, handed on to all that it starts. Copy it to change it: siblings read the
// same.
struct EffectOtherParam {
  Vec2 dir;                     // of travel
  Vec2 hitPos;                  // zero: none
  bool isDeadState = false;     // started by a death: damage runs on through it
  int elementReactionType = 0;  // row of an element reaction
  int damageDecay = 0;          // per mille, below 0
};

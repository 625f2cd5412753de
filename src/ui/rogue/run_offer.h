#pragma once
#include <vector>

#include "config/enums.h"

// What a run offers the player, of which one may be taken.
struct RunCard {
  int id = 0;  // row of randomBuffBasic, or of surviveBuffBasic
  int level = 1, quality = 1;
};
struct RunOffer {
  BuffSelectType kind{};
  std::vector<RunCard> cards;
  int bigType = 0;  // the series: 1 flame, 2 frost...
};

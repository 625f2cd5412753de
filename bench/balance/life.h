#pragma once
#include <functional>
#include <string_view>
#include <vector>

#include "fights.h"

// How often a player comes, and what he leaves out.
struct Habit {
  std::string_view name;            // as `balance` is asked for it
  int visits = 3, daysBetween = 1;  // on each day on which he comes, and from one to the next
  bool fightsOnlyRuns = false;      // expeditions
  std::string_view raises = {};     // only what has such a mark; see MarkFollower
};

// The days of a player who logs in, takes what waits, follows the red marks, spends what there is, and fights until his
// energy is gone. New expeditions are fought as in `Fight`; all else is won by whoever has the Power that it asks for.
// Prints how he gets on, and where everything came from and went. Each day ends with
// `keep`, which gets him as he was at each step of his growth.
using Keep = std::function<void(const std::vector<GrownHero>&)>;
void Live(int days, const Habit& habit, const std::vector<Stage>& stages, const Keep& keep);

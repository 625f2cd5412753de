#pragma once
#include <string>
#include <utility>
#include <vector>

#include "battle/setup.h"

// A stage as a player enters it.
struct Stage {
  std::string name;            // as `--battle` has it; expeditions are run:1, trials trial:1:1
  BattleSetup setup = {};      // without the hero
  int power = 0, ability = 0;  // what it asks for
  std::vector<std::vector<BattleRogueLayerData>> runs = {};  // of an expedition: another way for each fight
  int role = 0;                                              // of a race, which brings a hero of its own
  std::vector<std::pair<std::string, int>> rows = {};        // tables and ids that say the power
};

constexpr int kMostFights = 10;  // of a stage

// Where monsters grow with the player's best expedition, its number follows: 15:1@7.
std::vector<Stage> AllStages();

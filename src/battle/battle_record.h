#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "battle/inputs.h"
#include "battle/setup.h"

// A battle that can be fought again: how it was set up, and what the players did. Whoever steps the battle adds the
// inputs of each step; fed in again in the same steps, they give the same battle, state hash for state hash.
//
//   Battle again(record.setup, assets);
//   for (int step = 0; step < record.steps; ++step) again.Step(record.Inputs(step));
struct BattleRecord {
  struct Input {
    std::int32_t step = 0;
    BattleInput input;
  };

  BattleSetup setup;  // as it was at the start
  std::int32_t steps = 0;
  std::vector<Input> inputs{};  // in the order given
  std::uint64_t hash = 0;       // of the battle behind its last step; 0 where it isn't known

  void Add(std::span<const BattleInput> ofStep);
  std::vector<BattleInput> Inputs(int step) const;
};

std::string WriteBattleRecord(const BattleRecord& record);  // JSON
// Throws std::runtime_error for text that is no such record.
BattleRecord ReadBattleRecord(std::string_view text);

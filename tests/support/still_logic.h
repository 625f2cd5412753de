#pragma once
#include <memory>
#include <utility>

#include "battle/battle.h"
#include "battle/flow/battle_logic.h"

// The logic of a battle in which nothing happens by itself. Its answers are for the tests to set.
class StillLogic final : public BaseBattleLogic {
 public:
  using BaseBattleLogic::BaseBattleLogic;
  static StillLogic& PutInto(Battle& battle) {
    auto logic = std::make_unique<StillLogic>(battle);
    StillLogic& kept = *logic;
    battle.battleLogic = std::unique_ptr<BaseBattleLogic>(std::move(logic));
    return kept;
  }

  void LoadBattle() override {}
  std::pair<int, int> GetGrowthAbilityDatas(bool isDmg) override { return isDmg ? growthOfDefence : growthOfAttack; }

  std::pair<int, int> growthOfDefence, growthOfAttack;  // per level, base

 private:
  void Begin() override {}
  bool IsGameEnd() const override { return false; }
  void End() override {}
};

#pragma once
#include "battle/flow/pve_battle_logic.h"

// The record of a warrior: a fight without trial, scores or map buffs.
class WarriorPveLogic final : public PveBattleLogic {
 public:
  using PveBattleLogic::PveBattleLogic;

 protected:
  void SetupScore() override {}
};

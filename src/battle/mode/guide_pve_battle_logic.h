#pragma once
#include "battle/flow/pve_battle_logic.h"

// The first battle of a new player. A guide leads through it: nobody loses here, and it is over when the guide says so.
class GuidePveBattleLogic final : public PveBattleLogic {
 public:
  using PveBattleLogic::PveBattleLogic;

  void LoadBattle() override;
  void OnInput(const BattleInput& input) override;

 protected:
  void Begin() override;
  void SetupPlayerExtDatas(Hero& hero, bool isRevive) override;
  void OnAvatarDeadMsg(const AvatarDeadMsg&) override {}  // the guide decides what follows
};

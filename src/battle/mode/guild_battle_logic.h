#pragma once
#include "battle/flow/pve_battle_logic.h"

// A fight of a guild's action. All members bring one number down together; what counts for it depends on the stage: the
// boss's health, kills, a figure that was guarded, points, hits taken or time.
class GuildBattleLogic final : public PveBattleLogic {
 public:
  using PveBattleLogic::PveBattleLogic;

 protected:
  void OnAvatarDeadMsg(const AvatarDeadMsg& message) override;
  void End() override;

 private:
  int GetGuildActionProgress() const;  // after this fight

  int killScore_ = 0;
};

#pragma once
#include "battle/flow/pve_battle_logic.h"
#include "battle/mode/fight_clock.h"

struct BattlearenastageData;

// A fight of the arena, against monsters and against time: what is left of it makes the score.
class ArenaBattleLogic final : public PveBattleLogic {
 public:
  explicit ArenaBattleLogic(Battle& battle);

  int GetBattleLiveTime() const override;  // the score, which falls while the player watches

 protected:
  void RegisterMsgs() override;
  void Frame() override;
  void SetupScore() override;

 private:
  void OnRoomStartSpawnMsg(const RoomFlowMsg&);
  int GetBattleScore() const;

  const BattlearenastageData& stage_;
  FightClock clock_;
};

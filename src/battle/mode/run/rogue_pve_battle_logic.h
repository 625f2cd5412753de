#pragma once
#include "battle/mode/run/room_events.h"
#include "battle/mode/run/run_battle_logic.h"

// A rogue run: a row of stages, each with a room or more whose contents the game server decides. After its fight a room
// has an event; then portals show what waits behind them, and signs lead to what else the stage has. Screens read the
// run in Battle::data, and answer for the server with a RunAnswer.
//   rogue_pve_battle_logic.cpp  rooms and their events
//   rogue_buffs.cpp             what the hero keeps from room to room
class RoguePveBattleLogic final : public RunBattleLogic {
 public:
  using RunBattleLogic::RunBattleLogic;

  const BattleRogueRoomData* CurRoomData() const;    // null: there is none
  bool IsHealTaken() const { return isHealTaken_; }  // the free one of a supply

  std::int64_t GetPlayerMaxDps() const { return bestDamage_; }

  void OnInput(const BattleInput& input) override;
  void CountDamage(int attackerId, std::int64_t damage) override;
  bool IsRewarded() const override;
  void RenewExtraTypeBuffs(Avatar& avatar, bool isSwitchWeapon) override;
  BattleViewShowBuffData GetBattleViewShowBuffData() const override;
  BattleViewShowBuffData GetWeaponShowBuffData(int equipPos) const override;

 protected:
  Room& BuildRoom(int roomId, Vec2 corner, bool isFirst) override;
  int FirstRoom() const override;
  bool IsResumed() const override;
  bool WasRoomOver() const override;
  void OnRoomBegin(Room& room) override;
  void OnRoomOver(bool isCleared) override;
  std::optional<RogueEventType> BehindDoor(int roomId) const override;
  void OnAction(ActionPoint& point) override;
  void LoadHeroRes() override;
  void Begin() override;

  void SetupOtherSpells(Hero& hero) override;
  void SetupPlayerExtDatas(Hero& hero, bool isRevive) override;
  bool SendRebirthMsg() override;

 private:
  // Rooms and events.
  const BattleRogueLayerData* Stage(int stageIndex) const;
  int StageOf(int roomId) const;
  void ShowSigns();
  Routine ActLater();
  void ActiveEvent();
  void EndEvent(bool isForced);
  void OnAnswer(const RunAnswer& answer);
  void TakeRun(const RunState& run);
  void Apply(const RunAnswer& answer, RogueEventType type, std::string_view params);
  void OnGoodsBought(const RunAnswer& answer);
  void OnSmallShopAdd(int row);
  void OnOrdealBuff(int row);

  // Buffs.
  void ProgressTimeBuffs();
  void AddExtraTypeBuffs(Hero& hero, bool isTold);
  void RemoveExtraBuffs(Avatar& avatar, bool isSwitchWeapon);

  RoutineHandle acting_;
  int eventPoint_ = 0;   // ActionPoint of an event that waits for the player
  int damageStart_ = 0;  // frame
  std::int64_t damage_ = 0, bestDamage_ = 0;
  bool isOpen_ = false, isComplete_ = false, isHealTaken_ = false;
};

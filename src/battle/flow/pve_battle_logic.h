#pragma once
#include <map>
#include <memory>

#include "base/routine.h"
#include "battle/flow/battle_logic.h"

class BattleRoomEndLogic;
class Room;
struct BasictrialData;

// Battles through rooms against monsters, alone or in a team; the base of most modes.
//   pve_battle_logic.cpp  life cycle and room flow
//   pve_loading.cpp       map, heroes and what they bring along
//   pve_end.cpp           death, revival, victory and defeat
//   pve_strength.cpp      monster strength and map buffs
class PveBattleLogic : public BaseBattleLogic {
 public:
  explicit PveBattleLogic(Battle& battle);
  ~PveBattleLogic() override;

  void LoadBattle() override;
  void OnInput(const BattleInput& input) override;
  std::pair<std::string, std::string> GetMonsterAbility() override;
  void SetupMonsterMapBuffs(Avatar& monster) override;
  std::pair<int, int> GetGrowthAbilityDatas(bool isDmg) override;
  Hero* curPlayer() const { return curPlayer_; }

 protected:
  void RegisterMsgs() override;
  void StartGame() override;
  void InRun() override;
  bool IsGameEnd() const override { return isGameOver_; }
  void EndGame() override;
  void OnRoomEnterMsg(const RoomFlowMsg& message) override;

  // Loading.
  virtual void LoadMapResources();
  virtual void LoadHeroRes();
  virtual void SetupBlessBuff(Hero& hero, const BattlePlayerData& player);
  virtual void SetupMapBuffs(Hero& hero);
  virtual void SetupOtherSpells(Hero&) {}
  virtual void SetupPlayerExtDatas(Hero&, bool /*isRevive*/) {}
  void SetupRoomBounds();
  void SetupAllRoomAStarDatas();
  void SetupAllRoomFsms();
  void UpdateRoomFsms();

  // Death, revival and end.
  virtual void OnAvatarDeadMsg(const AvatarDeadMsg& message);
  virtual void GameOver(const RoomFlowMsg& message);
  void OnGameFailedOver(const RoomFlowMsg& message);
  virtual void OnRoomEndMsg(const RoomFlowMsg& message);
  virtual bool SendRebirthMsg();
  virtual void SetupScore();
  void StartReviveState(Hero& hero);
  void RebirthPlayer(Hero& hero);
  void CleanAllMonsters();
  void ResetBattleDatas();

  std::unique_ptr<BattleRoomEndLogic> endLogic_;
  List<Room*> roomFsms_;  // whose graphs are stepped, in this order, each with its joined doors
  Counted<Hero> curPlayer_;
  bool isGameOver_ = false, hasWin_ = false;

 private:
  Routine OnReviveCoroutine(int frames, Counted<Hero> hero);

  int rebornTime_ = 0, rebornStepTime_ = 0, rebornHpRate_ = 0;  // seconds, seconds, per mille
  RoutineHandle revive_;
  std::map<int, int> reviveState_;  // team revives so far, by entity id
  std::string gameOverStr_;
};

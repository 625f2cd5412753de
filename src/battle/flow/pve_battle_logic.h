#pragma once
#include <array>
#include <map>
#include <memory>
#include <optional>
#include <utility>

#include "base/routine.h"
#include "battle/flow/battle_logic.h"

class BattleRoomEndLogic;
class RoomGame;

// Battles through rooms against monsters, alone or in a team; the base of most modes.
//   pve_battle_logic.cpp  life cycle and room flow
//   pve_loading.cpp       map, heroes and what they bring along
//   pve_end.cpp           death, revival, victory and defeat
//   pve_strength.cpp      how strong monsters are, by mode/stage_strength.h
class PveBattleLogic : public BaseBattleLogic {
 public:
  explicit PveBattleLogic(Battle& battle);
  ~PveBattleLogic() override;

  void LoadBattle() override;
  void OnInput(const BattleInput& input) override;
  std::pair<std::string, std::string> GetMonsterAbility() override;
  void SetupMonsterMapBuffs(Avatar& monster) override;
  std::pair<int, int> GetGrowthAbilityDatas(bool isDmg) override;
  const RoomGame* game() const override { return game_.get(); }

 protected:
  void RegisterMsgs() override;
  void OnRoomEnterMsg(const RoomFlowMsg& message) override;
  void Begin() override;
  void Frame() override;
  bool IsGameEnd() const override { return isGameOver_; }
  void End() override;

  // Loading.
  virtual void LoadMapResources();
  virtual void LoadHeroRes();
  virtual void SetupBlessBuff(Hero& hero, const BattlePlayerData& player);
  virtual void SetupMapBuffs(Hero& hero);
  virtual void SetupOtherSpells(Hero&) {}
  virtual void SetupPlayerExtDatas(Hero&, bool /*isRevive*/) {}
  Hero* CreateHeroInstance(const BattlePlayerData& player, Vec2 position);
  // What a hero wears and knows, when it comes and when it comes back.
  void EquipHero(Hero& hero, const BattlePlayerData& player, bool isRevive);

  // Death, revival and end. The first outcome decides.
  virtual void OnAvatarDeadMsg(const AvatarDeadMsg& message);
  virtual void GameOver(const RoomFlowMsg&);
  virtual void OnRoomEndMsg(const RoomFlowMsg& message);
  virtual bool SendRebirthMsg();  // offers a revival to a player who has none else; false: there is none
  virtual void SetupScore();
  void OnGameFailedOver(const RoomFlowMsg&);
  void RebirthPlayer(Hero& hero);
  void CleanAllMonsters();
  int BossHp() const;  // per mille; what it was when the battle began, while there is no boss

  std::unique_ptr<BattleRoomEndLogic> endLogic_;
  std::unique_ptr<RoomGame> game_;
  bool isGameOver_ = false;

 private:
  Hero* FindLivingHero(const Hero* except = nullptr) const;
  const BattlePlayerData* PlayerOf(const Hero& hero) const;
  void EndBattle(bool isWin);
  void LoseBattle();
  void StartReviveState(Hero& hero);
  Routine OnReviveCoroutine(int frame, Counted<Hero> hero);
  void ResetBattleDatas();
  void OnBossShowMsg(const RoomFlowMsg&);
  void OnBossShowEndMsg(const RoomFlowMsg&);

  int rebornTime_ = 0, rebornStepTime_ = 0, rebornHpRate_ = 0;  // seconds, seconds, per mille
  struct Revival {
    int count = 0;  // so far
    RoutineHandle next;
  };
  std::map<int, Revival> revivals_;  // in a team, by entity id
  Counted<Hero> offered_;            // dead, while its player is asked for a revival
  Counted<Avatar> boss_;             // the last one that came
  std::optional<std::array<std::pair<int, int>, 2>> growth_;
};

#pragma once
#include <set>

#include "battle/flow/pve_battle_logic.h"

// The hall between battles. Heroes walk about and can't be hurt, and nothing that they do uses anything up. In the
// training area around the room's point "dummy" stands one that takes every blow and never dies. Who steps in there has
// mana and a servant's energy to try, and loses both on the way out.
class HallLogic final : public PveBattleLogic {
 public:
  using PveBattleLogic::PveBattleLogic;

  const Avatar* trainingMonster() const;  // null where the hall has no training area
  Box TrainingArea() const;
  bool IsTraining(int heroId) const { return training_.contains(heroId); }
  Hero* HeroOf(std::uint64_t userId) const;  // null while he isn't there

  void OnInput(const BattleInput& input) override;
  // With the next step.
  void RenewHero(BattlePlayerData player);               // he wears something else
  void AddHero(BattlePlayerData player, Vec2 position);  // of another member of the team; kLeave takes him away

 protected:
  void LoadMapResources() override;
  void LoadHeroRes() override;
  void Frame() override;
  void SetupMapBuffs(Hero&) override {}
  void SetupPlayerExtDatas(Hero& hero, bool isRevive) override;

 private:
  Routine Renew(Counted<Hero> hero, BattlePlayerData player);
  Routine Add(BattlePlayerData player, Vec2 position);
  void CreateDummy();
  void FaceNearest(IEntity& dummy);
  void BeginTraining(Hero& hero);
  void EndTraining(Hero& hero);

  int dummyId_ = -1;
  std::set<int> training_;  // entity ids
};

#pragma once
#include <optional>

#include "battle/flow/pve_battle_logic.h"
#include "battle/mode/survive/s_rogue_action_mgr.h"
#include "battle/mode/survive/s_rogue_event_mgr.h"
#include "battle/mode/survive/s_rogue_spawn_logic.h"

// A survive run: one hero on ground without end, hunted by more and more monsters. He wins when the time is over, and
// loses when there are too many of them, or by his death.
//   s_rogue_spawn_logic   what comes: monsters, boxes, a wall that closes in
//   s_monster_move_mgr    how the hunters move
//   s_rogue_action_mgr    experience and levels
//   s_rogue_event_mgr     what levels and boxes bring, and the choices among it
// Screens read the parts below; what the run asks its player stands in events().choice().
class SurviveRogueBattleLogic final : public PveBattleLogic {
 public:
  explicit SurviveRogueBattleLogic(Battle& battle);

  const SurviveRogueBattleLogic* AsSurviveRun() const override { return this; }
  const SurviveroguesubData& stage() const { return stage_; }
  const SRogueSpawnLogic& spawns() const { return spawns_; }
  const SRogueActionMgr& levels() const { return actions_; }
  const SRogueEventMgr& events() const { return events_; }
  int LeftTime() const;                         // seconds until the run is won
  int GetBattleLiveTime() const override;       // seconds
  int overrunBy() const { return overrunBy_; }  // so many monsters, which ended the run; else 0
  BattleViewShowBuffData GetBattleViewShowBuffData() const override;

  void OnInput(const BattleInput& input) override;
  bool IsRelocateCollision(Vec2 position) const override;

 protected:
  void LoadMapResources() override;
  void LoadHeroRes() override;
  void SetupOtherSpells(Hero& hero) override;
  void Begin() override;
  void Frame() override;
  void End() override;
  void SetupScore() override {}

 private:
  Hero* player() const { return events_.player(); }
  void FollowHero(const Hero& hero);
  void PlaceField(Vec2 center);

  const SurviveroguesubData& stage_;
  SRogueEventMgr events_;
  SRogueActionMgr actions_;
  SRogueSpawnLogic spawns_;
  Vec2 fieldCenter_;
  int startFrame_ = 0;
  std::optional<int> liveFrames_;  // of a run that is over
  int overrunBy_ = 0;
};

// The stage of a run. Throws where there is none.
const SurviveroguesubData& GetSurviveroguesubData(int groupId, int grade);

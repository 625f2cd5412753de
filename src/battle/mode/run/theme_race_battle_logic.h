#pragma once
#include <string>
#include <vector>

#include "base/json.h"
#include "battle/data/build/theme_race_build.h"
#include "battle/mode/fight_clock.h"
#include "battle/mode/run/run_battle_logic.h"

JSON_FIELDS(ThemeRaceBagItem, type, paramList, tplId)

// What the server said to a step of a race. It reaches the battle as the text of InputKind::kChoice.
struct RaceAnswer {
  enum class Step {
    kSupplies,   // what the player took from the box; nothing where he left it
    kNextLayer,  // the server lets him pass, and offers supplies there
    kStay        // or doesn't
  };
  Step step{};
  std::vector<ThemeRaceBagItem> items;
  std::vector<std::int32_t> supplies;  // rows of themeRaceSup
};
JSON_FIELDS(RaceAnswer, step, items, supplies)

// How a hero came out of a fight, as the server keeps it for the next one.
struct BattleRemainHpAvatarData {
  std::int32_t hpRate = 1000, magicRate = 1000;      // per mille
  std::int32_t servantRate = 0, servantRateTwo = 0;  // energies, by the weapons' slots
};
JSON_FIELDS(BattleRemainHpAvatarData, hpRate, magicRate, servantRate, servantRateTwo)

std::string HeroRemains(const Hero* hero);                      // BattleRemainHpAvatarData; of the dead all is whole
const ThemeRaceLayerData* CurLayer(const ThemeRaceData& race);  // null: there is none

// A race against time through layers of one room each. Only fights take time: not the choice of a supply, nor the way
// to the next layer. The last room wins the stage.
class ThemeRaceBattleLogic final : public RunBattleLogic {
 public:
  explicit ThemeRaceBattleLogic(Battle& battle) : RunBattleLogic(battle), clock_(battle) {}

  int GetBattleLiveTime() const override;  // seconds left
  void OnInput(const BattleInput& input) override;

 protected:
  Room& BuildRoom(int roomId, Vec2 corner, bool isFirst) override;
  int FirstRoom() const override;
  bool IsResumed() const override;
  bool WasRoomOver() const override;
  void OnRoomOver(bool isCleared) override;
  std::optional<RogueEventType> BehindDoor(int roomId) const override;
  void OnAction(ActionPoint& point) override;

  void RegisterMsgs() override;
  void LoadHeroRes() override;
  void Frame() override;
  void SetupScore() override;
  void SetupOtherSpells(Hero& hero) override;
  void SetupPlayerExtDatas(Hero& hero, bool isRevive) override;
  bool SendRebirthMsg() override;

 private:
  void OnRoomStartSpawnMsg(const RoomFlowMsg&);
  void TakeSupplies(const std::vector<ThemeRaceBagItem>& items);
  int LeftSeconds() const;
  int Budget() const { return battle_.data.race.secondsLeft * kFramesPerSecond; }

  FightClock clock_;
  int cost_ = 0;  // frames of all fights that are over
  bool isTimeUp_ = false;
};

#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <utility>

#include "battle/flow/action_points.h"
#include "battle/flow/boss_death.h"
#include "battle/inputs.h"
#include "battle/memory.h"
#include "battle/messages.h"
#include "battle/phase.h"
#include "battle/setup.h"
#include "battle/signal.h"

class Avatar;
class Battle;
class Hero;
struct BattleViewShowBuffData;
class RoomGame;
class SurviveRogueBattleLogic;

// The course of a battle of one type, by the hooks of battle/phase.h. Battle makes it from the setup and steps it first
// in each frame. Screens, requests and files are the session's part: it follows the events and answers with inputs.
class BaseBattleLogic {
 public:
  explicit BaseBattleLogic(Battle& battle) : battle_(battle), bossDeath_(battle) {}
  virtual ~BaseBattleLogic() = default;

  virtual void LoadBattle() = 0;  // map and heroes; throws where there can be no battle
  void Start();                   // the hero has been shown; once
  void Update();
  Phase phase() const { return phase_; }
  bool isWin() const { return isWin_; }

  virtual void OnInput(const BattleInput&) {}  // the answers of screens
  void EndBossDeath() { bossDeath_.End(); }    // a player has seen enough of it
  bool IsBossDying() const { return bossDeath_.IsRunning(); }
  bool IsDecided() const { return IsGameEnd() || IsBossDying(); }  // though it may go on for a moment

  // What screens and the session want to know.
  struct Passage {
    int roomId = 0;
    std::string doorId{};  // that it leads through; a room of the same stage has none
    bool isBuilt = false;  // the next room waits
  };
  virtual const Passage* passage() const { return nullptr; }  // while the player is between two rooms of a run
  virtual List<int> SpawnsToCome() const { return {}; }       // rows of monsterSpawn, beside those of the map's rooms
  virtual const RoomGame* game() const { return nullptr; }    // of the room that the players are in
  virtual const SurviveRogueBattleLogic* AsSurviveRun() const { return nullptr; }
  const ActionPoints& actionPoints() const { return actionPoints_; }
  virtual int GetBattleLiveTime() const { return 0; }
  virtual bool IsRewarded() const { return true; }                           // nothing follows the victory any more
  virtual BattleViewShowBuffData GetBattleViewShowBuffData() const;          // of a run, with the weapon in hand
  virtual BattleViewShowBuffData GetWeaponShowBuffData(int equipPos) const;  // with that of this slot

  // What the simulation asks.
  virtual std::pair<std::string, std::string> GetMonsterAbility() { return {}; }  // group and extra attributes
  virtual void SetupMonsterMapBuffs(Avatar&) {}
  virtual std::pair<int, int> GetGrowthAbilityDatas(bool /*isDmg*/) { return {0, 0}; }
  virtual bool IsRelocateCollision(Vec2) const { return true; }  // false: nothing is touched there
  virtual bool HasRogueEvent() const { return false; }  // the event of a rogue room is over, its reward is shown
  virtual void CountDamage(int /*attackerId*/, std::int64_t /*damage*/) {}  // of each hit
  virtual void RenewExtraTypeBuffs(Avatar&, bool /*isSwitchWeapon*/) {}     // of a rogue run

 protected:
  virtual void RegisterMsgs();
  virtual void Begin() = 0;
  virtual void Frame() {}
  virtual bool IsGameEnd() const = 0;
  virtual void End() = 0;
  // Summons follow their owners, to the place that the message may give.
  virtual void OnRoomEnterMsg(const RoomFlowMsg& message);

  Battle& battle_;
  Subscriptions subscriptions_;
  ActionPoints actionPoints_;
  bool isWin_ = false;

 private:
  void OnShowHitWhiteMsg(const ShowHitWhiteMsg& message);
  void OnWaveCountMsg(const RoomFlowMsg&);
  void OnStartWaveCountMsg(const RoomFlowMsg&);

  Phase phase_ = Phase::kNone;
  BossDeath bossDeath_;
};

// The logic for a battle type; null, with a line in the log, for a type that has none.
std::unique_ptr<BaseBattleLogic> GetBattleLogic(Battle& battle, BattleType type);

// The same of any battle: the hall and the test room have no rules to ask.
const BaseBattleLogic::Passage* PassageOf(const Battle& battle);
const RoomGame* GameOf(const Battle& battle);
const SurviveRogueBattleLogic* SurviveRunOf(const Battle& battle);

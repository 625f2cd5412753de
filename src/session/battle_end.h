#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "base/message_bus.h"
#include "config/enums/battletype.h"
#include "core/common/view_type.h"
#include "session/battle_report.h"

class BattleManager;
class Preferences;
class StepSource;

// Whoever leaves one of these gives it up.
constexpr bool IsRun(BattleType type) {
  return type == BattleType::BT_ROGUE_PVE || type == BattleType::BT_SURVIVE_ROGUE;
}

// The end of a battle, from the last blow to the way out: what is decided, what the game server knows of it, and when
// the result opens. Screens show it, and say what the player wants; nobody else keeps a part of it.
class BattleEnd final : public Owner {
 public:
  // In this order; only a refused report goes back, to be sent again.
  enum class Stage : std::uint8_t {
    kFighting,  // also while a boss dies, a fallen hero may come back, or the others of a team fight on
    kInUse,     // won, but the last room has a shop or a wheel: the server hears of it when the player goes on
    kTelling,   // the report is on its way
    kRefused,   // and may go out again
    kTold,      // BattleManager::result has what was granted
    kShown,     // on the screen of the result
  };

  BattleEnd(BattleManager& battles, StepSource& steps, Preferences& device);

  void Update(float seconds);  // every rendered frame: the only place where the battle itself moves the stage

  Stage stage() const { return stage_; }
  bool IsGivenUp() const;    // the battle stands still behind the result
  bool IsAnnounced() const;  // the player reads "Victory" or "Defeat"...
  bool CanGoOn() const;      // ...and has a button below it

  // The button: opens the result, for a whole team, or tells the server again. True for a run that was won: its result
  // waits a moment, so that there is time for a farewell.
  bool GoOn();

  // The player looks away: what is decided counts, though nobody has seen it out.
  void Settle();
  // The client ends: the server hears of it now, also of a last room that is still in use, or once more.
  void Close();

  // The way out, from wherever the player is. A run that is still fought is given up, and what is decided leads over
  // its result. Behind that, or where there is none, comes the lobby, with `next` or what the battle was begun from.
  void Leave(ViewType next = {});

 private:
  const Battle& Fought() const;
  bool IsWonRun() const;
  bool IsInRoom() const;  // of a team
  bool OffersBlessing() const;
  bool IsFought() const;  // nothing is decided yet
  bool IsDecided() const;
  bool IsDone() const;  // also what follows a victory
  void Become(Stage stage);
  void Conclude();
  void NoteResult();
  void Tell();
  void OnTold(bool isTaken);
  void OpenIn(float seconds);
  void OpenIfDue();
  void OnTeamGoesOn();
  void OnTeamLeaves();

  BattleManager& battles_;
  StepSource& steps_;
  Preferences& device_;
  BattleReport report_;
  Stage stage_ = Stage::kFighting;
  std::optional<float> opensIn_;  // seconds until the result opens; none: when the player wants it
  std::vector<MessageManager::Subscription> subscriptions_;
};

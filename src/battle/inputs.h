#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "base/vector.h"

// Nothing but inputs acts on a battle. They are applied at the start of a frame, in the order given; recorded and fed
// in again, they give the same battle.

enum class InputKind : std::uint8_t {
  // The controls of a player.
  kStickEnter,
  kStickMove,  // direction; zero: the stick is held in its middle
  kStickExit,
  kAimEnter,  // direction, flag: whether the aim is held
  kAimExit,
  kFireDown,
  kFireUp,
  kDodge,         // direction
  kReleaseSpell,  // id, direction: the aim; target: the stick; flag: the range was shown
  kChangeWeapon,  // serverId
  kReload,
  // The answers of screens.
  kStart,        // the hero has been shown: the battle begins
  kPause,        // flag
  kRevive,       // flag: accepted; id: 1 by item, 2 by advert
  kChoice,       // id, text: of a room's event
  kPurchase,     // id: offer
  kActionLimit,  // id: BattleActionLimitType, flag: forbidden
  kMiniGame,     // id, text: a move in the room's mini-game
  kTeleport,     // direction: the place in the hall
  kLeave,        // the player has left the team for good
  kAction,       // id: of the ActionPoint where the hero stands
  kSceneOver,    // the player has seen enough of a boss that dies
};

struct BattleInput {
  InputKind kind{};
  std::uint64_t userId = 0;
  Vec2 direction = {};
  Vec2 target = {};
  std::int32_t id = 0;
  std::uint64_t serverId = 0;
  bool flag = false;
  std::string text = {};
};

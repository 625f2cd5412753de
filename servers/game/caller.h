#pragma once
#include <cstdint>

#include "base/random.h"
#include "servers/game/player.h"
#include "servers/game/players.h"
#include "servers/game/records.h"

class RoomServer;

// Who sent a command, and all that it may change. The player and `own` are kept together: a crash can't take the price
// without giving the goods. A command changes no other player: what others did to somebody (a mail, an application, a
// private line) waits in `world` until that player's next command.
struct Caller {
  std::uint64_t id = 0;
  std::uint64_t now = 0;  // seconds since 1970
  Player& player;
  GameRecords& own;                   // what the player's state has no room for
  GameRecords& world;                 // what players share
  const Players& players;             // everybody here, to look at
  const RoomServer* rooms = nullptr;  // where teams meet; none in tests without a line
};

// For the player's next draw of a kind, of which so many were made. No two players have the same luck.
inline Random LuckOf(const Caller& caller, std::uint32_t kind, std::uint32_t draws) {
  constexpr std::uint32_t kApart = 2654435761;  // odd and large, so that neighbours' seeds lie far from each other
  return Random(kind + 77 * draws + static_cast<std::uint32_t>(caller.id) * kApart);
}

#pragma once
#include <cstdint>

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

#pragma once
#include <cstdint>
#include <string>

#include "base/json.h"

// An invitation to a team: the private chat line that carries it says where the team is.
struct TeamInviteData {
  std::string ip;
  std::uint32_t port = 0;
  std::uint64_t roomId = 0;
  std::uint64_t time = 0;  // server seconds
  std::int32_t type = 0;   // 1: for a stage that was chosen; whoever comes sees the room's screen
};
JSON_FIELDS(TeamInviteData, ip, port, roomId, time, type)

#pragma once
#include <string>
#include <string_view>

#include "config/enums/rogueeventtype.h"

// The sign of what waits in a room of a run, or is sold as goods; params: as the game server gives them.
std::string EventIcon(RogueEventType type, std::string_view params);

#pragma once
#include <cstdint>

// What the screens of the guild's action share.

enum class GuildActionRewardType { Person = 1, Guild = 2 };

int TicketsLeft();  // that the player may still claim

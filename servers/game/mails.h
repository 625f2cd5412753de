#pragma once
#include <cstdint>
#include <string_view>

#include "servers/game/caller.h"

constexpr int kRankingMail = 8;  // the row of what a place in a ranking brings
constexpr int kPassMail = 9;     // of a pass that ended before all was taken

// Sends a mail of the table, with these items; it comes with the next look into the mailbox.
void SendMail(Caller& caller, int mail, std::string_view items);

// Sends what the caller wrote to another player, or to himself.
void SendLetter(Caller& caller, std::uint64_t to, std::string_view title, std::string_view text);

#pragma once
#include <string_view>

#include "servers/game/caller.h"

// Sends a mail of the table, with these items; it comes with the next look into the mailbox.
void SendMail(Caller& caller, int mail, std::string_view items);

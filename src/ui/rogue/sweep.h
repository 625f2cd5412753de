#pragma once
#include "config/tables/mainrogue.h"
#include "core/screen_manager.h"

// A sweep brings what a grade yields without its fight, for energy and a ticket.

ItemCount SweepTicketOf(const MainrogueData& grade);  // that the player has; the last kind where he has none

// Says what is missing, or asks the player and then sweeps. One that will find a wild boss says so.
void AskForSweep(const MainrogueData& grade, const NoticeAction& sweep, bool findsBoss = false);

void TellOfSweep(const MainrogueData& grade);  // the analytics, of one that was done

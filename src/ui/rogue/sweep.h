#pragma once
#include "config/cells.h"
#include "config/tables/mainrogue.h"
#include "core/screen_manager.h"

// A sweep brings what a grade yields without its fight, for energy and a ticket.

ItemCount SweepTicketOf(const MainrogueData& grade);  // that the player has; the last kind where he has none

struct SweepOffer {
  int energy = 0;
  std::string_view rushCost;  // kinds of tickets
  std::string_view name;      // of what is swept, as the player reads it
  bool findsBoss = false;     // a wild one
};
// Says what is missing, or asks the player and then sweeps.
void AskForSweep(const SweepOffer& offer, const NoticeAction& sweep);
void AskForSweep(const MainrogueData& grade, const NoticeAction& sweep, bool findsBoss = false);

void TellOfSweep(const MainrogueData& grade);  // the analytics, of one that was done

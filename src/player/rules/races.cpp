/*
 * Moves a season's fight counter on when a fight is due, and copies bag records of the server into
 * the player's own structs.
 */
#include "player/rules/races.h"

#include "net/messages/records.pb.h"
#include "player/models/race_season.h"

void RecoverFight(RaceSeason& season, std::uint64_t now, int most, int interval) {
  // A recover time of 0 means that no fight is on its way.
  if (season.fightCountRecoverTime == 0 || season.fightCountRecoverTime >= now) return;
  ++season.fightCount;
  if (season.fightCount < most) {
    // Counted from the due moment, not from now: due at 100 with an interval of 60, a call at 130
    // sets 160.
    season.fightCountRecoverTime += static_cast<std::uint64_t>(interval);
  } else {
    season.fightCount = most;
    season.fightCountRecoverTime = 0;
  }
}

std::vector<ThemeRaceBagItem> ToBagItems(const google::protobuf::RepeatedPtrField<Messages::ThemeRaceBag>& records) {
  std::vector<ThemeRaceBagItem> items;
  for (const Messages::ThemeRaceBag& record : records) {
    items.push_back({static_cast<ThemeRaceSupplyType>(record.type()),
                     {record.paramlist().begin(), record.paramlist().end()},
                     {record.tplid().begin(), record.tplid().end()}});
  }
  return items;
}

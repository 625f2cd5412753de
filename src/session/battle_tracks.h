#pragma once

class BattleManager;

// What the analytics count of a player's battles, by the names that they know. Replays and simulated battles don't
// count.
namespace BattleTracks {
void Begin(const BattleManager& battles);
void RoomDone(const BattleManager& battles);  // of a run
void End(const BattleManager& battles);       // the server has taken the result
}  // namespace BattleTracks

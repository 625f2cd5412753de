#pragma once

enum class GuideLevelP : std::int32_t;

struct ProductionData;

// The ways from one screen to a feature.

// The screen of a link in the data, whose id is that of the screen; the mark names a page in it, -1 for none. Screens
// that links can't reach stay closed, and so does the hall of a guild for those who have none. An open tip of an item
// closes.
void LinkToView(int link, int mark = -1);

// The hall of the player's guild, or the way to one.
void OpenGuild();

// The expeditions, in place of all that is open: who lacks something finds it there.
void OpenExpeditions();

// Where something can be had or done: closes what the row says, walks the hero to a building, opens the screen. False
// if it is closed as yet, of which a tip then tells.
bool FollowProduction(const ProductionData& way);

// True for a function that is still closed, and a tip that says what it waits for. 0 and less: none, which is open.
bool RefuseClosedFunction(int function);
inline bool RefuseClosedFunction(GuideLevelP function) { return RefuseClosedFunction(static_cast<int>(function)); }

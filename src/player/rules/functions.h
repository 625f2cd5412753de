#pragma once
#include <string>
#include <string_view>

#include "config/cells.h"

enum class GuideLevelP : std::int32_t;

// The functions of the game open one after another, as the guardian's level rises and the player comes further in the
// rogue runs. A function is a row of the table guideLevel.

bool IsFunctionOpen(int id);  // also one without a row, and all of them before the login
inline bool IsFunctionOpen(GuideLevelP id) { return IsFunctionOpen(static_cast<int>(id)); }

// Whether the player came as far as a stage of the rogue runs. An empty cell asks for nothing.
bool IsReached(MainLine stage);
bool IsReached(std::string_view mainLineCell);

std::string LockText(int id);  // what a closed function waits for, for a tip
inline std::string LockText(GuideLevelP id) { return LockText(static_cast<int>(id)); }

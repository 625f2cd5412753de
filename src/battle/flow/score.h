#pragma once
#include <string_view>

#include "base/fixed.h"

class Avatar;
class Battle;
struct TrialmapscoregroupData;

// What a battle is worth: energy for few hits taken, and a score for each condition of the stage that holds.

int HitsTaken(const Battle& battle);
int SecondsFought(const Battle& battle);
int SecondsInRoom(const Battle& battle);    // of them, in the current one
bool IsFought(const Battle& battle);        // the current room: its monsters come, or came
Fixed PathProgress(const Avatar& monster);  // per mille of its way that lies behind it
int GetHitEnergy(const Battle& battle, std::string_view hitMapScore);
void SetupScoreData(Battle& battle, int groupId);                                          // fills the battle's result
bool IsConditionCompleted(const Battle& battle, const TrialmapscoregroupData& condition);  // now

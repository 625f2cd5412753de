#pragma once
#include <cstdint>
#include <string_view>

#include "servers/game/caller.h"

// What tasks ask for is counted once, whoever asks: tasks of a day or a stage, of races, passes, records and activities
// derive their progress from the same counters.
//
//   Count(caller, TaskCondition::Kills, request.killcount());
//   task.set_progress(Progress(caller, row.taskArg, kToday));

// Rows of the table taskCondition.
enum class TaskCondition {
  GuardianLevel = 1,  // told by the player's state, as is the next but one: nobody counts them
  Kills = 2,
  Expedition = 3,
  Victories = 4,
  Summons = 5,
  Purchases = 6,    // in shops, whatever was paid
  RaceStages = 11,  // of the theme race, that were won
  ArenaAttacks = 12,
  Forgings = 13,
  SurviveSeconds = 21,  // kind: row of surviveRogueSub
  SurviveRuns = 22,     // likewise
};

// A kind is what a task can name besides the number: "5|3,10" asks for condition 5, kind 3, ten times.
void Count(Caller& caller, TaskCondition condition, std::uint32_t amount = 1, int kind = 0);

// A fight was won on that map, and its monsters with it.
void CountVictoryOn(Caller& caller, int map);

// Since when something counts. Features name periods of their own, and begin them.
constexpr std::string_view kEver, kToday = "day", kThisWeek = "week";
void BeginPeriod(Caller& caller, std::string_view period);

// How far the player is with a cell taskArg.
std::uint32_t Progress(Caller& caller, std::string_view taskArg, std::string_view since = kEver);
bool IsDone(Caller& caller, std::string_view taskArg, std::string_view since = kEver);

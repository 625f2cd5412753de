#pragma once
#include <string>
#include <string_view>
#include <vector>

class App;
struct RecordNode;

// Conditions and actions of guides as their document writes them: "0@5|1@1001,3" are the first with 5, and the second
// with 1001 and 3.
struct ConditionData {
  int id = 0;
  std::vector<std::string> args;
};
std::vector<ConditionData> ConditionParse(std::string_view text);

// Whether all conditions of a guide hold. One that nobody knows, or with too few arguments, doesn't.
//
//   0 level              the player's level is at least that
//   1 chapter, map       the player has passed that map of the main trial
//   2 screen             it is in front
//   3 level              the guardian's level is at least that
//   4 record, task       the task of the warrior record is done
//   5 chapter, map       the player has won on that map of the main trial
//   6 grade, stage       the run's battle there was won
//   7 grade, stage       the player has come that far in the runs
//   8 grade, stage       a battle is fought there
//   9 count              at least so many monsters are there
//   10 monster, permille the first of that kind lives, and has no more health than that
//   11                   a hero is dead
bool CanBegin(App& app, const RecordNode& guide);
bool IsKnown(const ConditionData& condition);

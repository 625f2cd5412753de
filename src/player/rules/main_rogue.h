#pragma once
#include <string>
#include <vector>

#include "config/cells.h"
#include "config/tables/mainrogue.h"

// How far the player came in the runs. Their grades lie in worlds, one behind the other.
namespace MainRogue {

int World(const MainrogueData& grade);
std::vector<const MainrogueData*> GradesOf(int world);
MainLine RushStage(const MainrogueData& grade);  // that has to be passed before it can be swept

bool HasLevel(const MainrogueData& grade);
bool HasPassedPrevious(const MainrogueData& grade);
bool IsLocked(const MainrogueData& grade);
bool CanSweep(const MainrogueData& grade);

std::string ProgressIn(int world);  // how many of its grades were passed: "2 / 7"
const MainrogueData* LastOpen();    // null where none is
const MainrogueData* LastSwept();   // the last that can be swept; the first, still locked, where none can

}  // namespace MainRogue

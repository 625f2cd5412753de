#pragma once
#include "config/rules/buildings.h"
#include "player/models/building_model.h"

// The buildings of the lobby are raised step by step. A step asks for items, for a stage of the runs, and often for
// another building.
namespace Buildings {

int Level(const BuildmanagerData& building);
bool HasRunFor(const BuildlevelgroupData& step);
bool HasBuildingFor(const BuildlevelgroupData& step);
bool CanRaise(const BuildmanagerData& building);

BuildingModel::SmelterHallData* Smelter(int id);  // as the player has it; null where the hall hasn't opened it

}  // namespace Buildings

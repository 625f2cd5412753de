#include "player/rules/buildings.h"

#include <algorithm>

#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"

int Buildings::Level(const BuildmanagerData& building) {
  return OwnBuildings().GetBuildingLv(static_cast<BuildingType>(building.id));
}

bool Buildings::HasRunFor(const BuildlevelgroupData& step) {
  return MainLinePosition(step.buildMainStage) <= User().bestRun;
}

bool Buildings::HasBuildingFor(const BuildlevelgroupData& step) {
  const auto [building, level] = CellFields<int, 2>(step.buildCondition);
  return OwnBuildings().GetBuildingLv(static_cast<BuildingType>(building)) >= level;
}

bool Buildings::CanRaise(const BuildmanagerData& building) {
  const int level = Level(building);
  const BuildlevelgroupData* step = LevelOf(building, level);
  return level < building.maxLevel && step && HasBuildingFor(*step) && HasRunFor(*step) && CanPay(step->cost);
}

BuildingModel::SmelterHallData* Buildings::Smelter(int id) {
  auto& smelters = OwnBuildings().smelterHallDatas;
  const auto found = std::ranges::find(smelters, id, &BuildingModel::SmelterHallData::tplId);
  return found == smelters.end() ? nullptr : &*found;
}

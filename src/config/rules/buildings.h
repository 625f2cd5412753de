#pragma once
#include "config/cells.h"
#include "config/config_manager.h"
#include "config/tables/buildlevelgroup.h"
#include "config/tables/buildmanager.h"
#include "config/tables/idlesmelter.h"
#include "config/tables/roguecontrol.h"
#include "config/tables/roguecontrollv.h"

// The buildings of the lobby in the tables, as client and server read them. A row of a level tells what that level
// gives, and what the step beyond it asks for; where the data ends there is none.

inline const BuildlevelgroupData* LevelOf(const BuildmanagerData& building, int level) {
  for (const BuildlevelgroupData& row : GetConfigDic<BuildlevelgroupData>()) {
    if (row.groupId == building.upLvGroup && row.level == level) return &row;
  }
  return nullptr;
}

inline const RoguecontrollvData* LevelOf(const RoguecontrolData& control, int level) {
  for (const RoguecontrollvData& row : GetConfigDic<RoguecontrollvData>()) {
    if (row.group == control.lvGroup && row.lv == level) return &row;
  }
  return nullptr;
}

// What one more slot costs: "200000002|1000,500" is 1000 coins, and 500 more for each, itself included.
inline ItemCount SlotPrice(const IdlesmelterData& smelter, int slots) {
  std::string_view cell = smelter.zoneCost;
  const int item = Int(NextPart(cell, '|'));
  const auto [base, step] = CellFields<std::int64_t, 2>(cell);
  return {item, base + step * (slots + 1)};
}

// By which the level of the smelters' hall changes the time or the yield of a plan: "1,0.9|2,0.8".
inline double SmelterFactor(std::string_view cell, int plan) {
  for (const auto& [named, factor] : CellList<std::array<double, 2>>(cell)) {
    if (static_cast<int>(named) == plan) return factor;
  }
  return 1;
}

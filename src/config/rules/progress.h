#pragma once
#include "config/cells.h"
#include "config/config_manager.h"

// Tables that grow stronger with the player name a stage of the rogue runs in each row, an earlier one first. What
// counts is the last row before the first that the player hasn't reached; the first, where none is reached. A row 0
// only holds a place.
template <class Row>
const Row* RowOfProgress(MainLine bestRun) {
  const Row* reached = nullptr;
  for (const Row& row : GetConfigDic<Row>()) {
    if (row.id < 1) continue;
    if (reached && MainLinePosition(row.mainRogue) > bestRun) break;
    reached = &row;
  }
  return reached;
}

#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "config/cells.h"
#include "config/enums/lockstate.h"
#include "config/enums/stagestate.h"
#include "config/tables/spacetowermain.h"
#include "config/tables/spacetowerstage.h"
#include "core/common/date_time.h"

namespace Messages {
class GetSpaceTowerInfoResponse;
}

struct TowerStage {
  const SpacetowerstageData* configData = nullptr;
  std::vector<std::uint32_t> finishStarList;  // the numbers of the stars, 1 to 3
  bool passed = false;
};

struct SpaceTower {
  enum class StageState { Locked, Passed, Open, LockedByRogue };

  std::int32_t towerId = 0;
  const SpacetowermainData* spacetowermainData = nullptr;
  std::vector<TowerStage> stageDatas;
  DateTime openTime, endTime;               // of a timed one
  std::int32_t progress = 0;                // stages before it are passed
  std::int32_t leftTime = 0;                // seconds
  std::vector<std::int32_t> starHadReward;  // the thresholds whose rewards were taken

  bool IsTimed() const;
  int GetTotalStarNum() const;
  StageState StateOf(const TowerStage& stage, MainLine bestRun) const;
  // The next stage with a greater reward; null where none is ahead.
  const SpacetowerstageData* KeyStage(MainLine bestRun) const;
  bool HasReward() const;  // for stars, waiting

  LockState Lock(MainLine bestRun) const;
  // The best run must have gone beyond the stage that the tower names, not just reached it.
  bool CheckMainLineLockState(MainLine bestRun) const;
  bool CheckTimeLockState() const;     // not yet open
  bool CheckOutTimeLockState() const;  // no longer open
};

std::string LastTowerKey();  // of the preferences: the tower in which the player fought last

// The towers of the space tower mode, with what the player did in them. Their screen owns this; the towers stand from
// the start, the player's part comes with GetSpaceTowerInfo.
class SpaceTowerDataCore {
 public:
  SpaceTowerDataCore();
  void Setup(const Messages::GetSpaceTowerInfoResponse& reply);

  std::vector<SpaceTower> towers;
  SpaceTower* Find(int towerId);
};

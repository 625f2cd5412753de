#pragma once
#include <cmath>
#include <cstdint>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/rules/trials.h"
#include "config/tables/item.h"
#include "config/tables/randombeaconmain.h"

// The rules of beacons, as client and server read them from the tables.

// What a beacon is merged with.
struct BeaconMaterials {
  int qualityTag = 0;  // 0: any
  int quality = 0;
  int count = 0;
};
inline BeaconMaterials MaterialsOf(const RandombeaconmainData& main) {
  const IntList numbers(main.mergeBeaconCost);
  return {numbers[0], numbers[1], numbers[2]};
}

inline bool CanMergeBeacon(const ItemData& beacon) {
  return IntList(Arg(RandomBeaconArg::kMergeQualities)).Contains(beacon.quality);
}
inline bool IsBeaconMaterial(const ItemData& main, const BeaconMaterials& wanted, const ItemData& other) {
  return CanMergeBeacon(other) && other.quality == wanted.quality && other.subType == main.subType &&
         (wanted.qualityTag == 0 || other.equipQualityTag == wanted.qualityTag);
}

// Drawing the random features anew costs more each time.
inline std::uint64_t RerollPrice(const RandombeaconmainData& beacon, std::uint32_t done) {
  const IntList cost(Arg(RandomBeaconArg::kResetCost));
  const float price =
      beacon.beaconReCostRate * (static_cast<float>(cost[0]) + static_cast<float>(done) * static_cast<float>(cost[1]));
  return static_cast<std::uint64_t>(std::max(std::floor(price), 0.f));
}
inline int RerollLimit(int quality) { return NumberFor(Arg(RandomBeaconArg::kResetTimes), quality, 0); }

#pragma once
#include <cstdint>
#include <map>
#include <vector>

#include <google/protobuf/repeated_field.h>

#include "battle/setup.h"
#include "config/enums/buildingtype.h"

namespace Messages {
class EnterPlaceResponse;
class IdleSmeter;
}  // namespace Messages

// The buildings of the lobby.
struct BuildingModel {
  using Smelters = google::protobuf::RepeatedPtrField<Messages::IdleSmeter>;
  struct SmelterData {
    std::int32_t pos = 0;
    std::uint64_t time = 0;  // when it is ready, in server seconds; 0: it is idle
  };
  struct SmelterHallData {
    std::int32_t tplId = 0;
    std::int32_t planTplId = 0;  // what it smelts
    std::vector<SmelterData> smelterList;
    const SmelterData* GetSmelterData(int pos) const;
  };

  BuildingModel() = default;
  explicit BuildingModel(const Messages::EnterPlaceResponse& login);
  void RefreshDay() { smithyRefineNum = 0; }

  std::uint32_t smithyRefineNum = 0;  // refines today

  // --- Levels
  int GetBuildingLv(BuildingType building) const;
  void UpdateBuildingLv(BuildingType building, int level) { levels_[building] = level; }

  // --- Smelters, from the first visit on
  std::vector<SmelterHallData> smelterHallDatas;
  void SetupSmelterHallData(const Smelters& records);
  void UpdateSmelterHallData(const Smelters& records);  // those that are named
  const SmelterHallData* GetSmelterHallData(int tplId) const;
  bool GetSmelterRedPoint(int tplId) const;  // no slot of the hall is at work

  // --- Adventure command: what it adds to a rogue run
  std::vector<BattleSoulHostelData> adventureCommandHallDatas;
  void AddAdventureCommandHallData(int tplId, int level);

 private:
  std::map<BuildingType, int> levels_;
};

BuildingModel& OwnBuildings();

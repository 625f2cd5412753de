#pragma once
#include <span>
#include <string_view>
#include <vector>

#include "battle/map/map.h"

struct MapData;

// Builds a map from its row: random, fixed or a blend of both. Every draw comes from the battle's random source, and
// even a draw among one candidate takes a number, so peers of one seed get the same map.
class MapCreator {
 public:
  explicit MapCreator(Battle& battle) : battle_(battle) {}
  // They throw std::runtime_error where there can be no map.
  void SetupMap(int mapId);
  void SetupSingleRoom(int roomTplId);

 private:
  void CreateFixedMap(const MapData& row);
  int ExtractRoomFromGroup(int groupId);
  const RoomAsset& Template(int roomTplId) const;
  void AddStartRoom(int roomId, int roomTplId);

  Battle& battle_;
};

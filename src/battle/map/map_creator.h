#pragma once
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "battle/map/map.h"
#include "battle/setup.h"

struct MapData;

// Builds a map from its row: random, fixed or a blend of both; or the rooms of a run, one by one. Every draw comes from
// the battle's random source, and even a draw among one candidate takes a number, so peers of one seed get the same
// map. What can't be built throws std::runtime_error.
class MapCreator {
 public:
  explicit MapCreator(Battle& battle) : battle_(battle) {}
  void SetupMap(int mapId);
  void SetupSingleRoom(int roomTplId);

  // Rooms of a rogue run or theme race stand apart, each to the upper right of `corner`, and their doors lead on by
  // room ids. The first starts a new map; one without a next stage is the boss room.
  Room& LoadSingleRogueMap(const BattleRogueRoomData& room, const BattleRogueLayerData* nextLayer, Vec2 corner,
                           bool isFirst);
  Room& LoadSingleThemeRaceMap(const ThemeRaceLayerData& room, Vec2 corner, bool isFirst);
  // The spawn row of a room that such a map can have. Draws.
  int DrawMonsterSpawn(int mapId);

 private:
  // ----- Layouts whose rooms hang on each other, door to door -----
  void CreateRandomMap(const MapData& row);
  void CreateFixedMap(const MapData& row);
  void CreateBlendMap(const MapData& row);
  void AddStartRoom(int roomId, int roomTplId);

  // What comes behind a room: one of these groups.
  struct Wanted {
    std::vector<int> groups;
    bool isMaster;
    bool isGroupDrawn = true;  // false: there is but one, and no number is drawn for it
  };
  void ExtendMainRoad(const Wanted& wanted);  // from its last room
  void AddSideRooms(const MapData& row);
  void AddSideRooms(int count, const Wanted& wanted);
  // Each tries what it draws until a room fits: a side and an exit there, a group, a room and its entry. Answers the
  // side, or whether there is a new room.
  std::optional<RoomDir> AddRoomBehind(Room& room, std::vector<RoomDir> sides, const Wanted& wanted);
  bool PlaceBehind(const Room& room, const RoomCross& exit, const Wanted& wanted);
  bool IsOther(int roomTplId, const Room& room) const;  // looks different
  bool PlaceOneOf(std::vector<int> roomTplIds, const Room& room, const RoomCross& exit, bool isMaster);
  template <class Candidate>
  Candidate Draw(std::vector<Candidate>& candidates);  // one that fits or not: it is tried once

  std::vector<int> RoomsOfGroup(int groupId) const;
  int ExtractRoomFromGroup(int groupId);
  const RoomAsset& Template(int roomTplId) const;

  // ----- Runs -----
  struct RunRoom {
    int mapId, roomId;
    std::vector<int> nextRoomIds;
  };
  static RunRoom RogueRoom(const BattleRogueRoomData& room, const BattleRogueLayerData* nextLayer);
  Room& LoadRunRoom(const RunRoom& run, Vec2 corner, bool isFirst);
  Room& CreateRunRoom(const RunRoom& run, Vec2 corner, bool isBorn);

  Battle& battle_;
  std::vector<RoomDir> openSides_;  // where the main road may go on
};

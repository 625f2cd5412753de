#pragma once
#include <memory>
#include <string>
#include <vector>

#include "battle/map/drop_item.h"
#include "battle/map/room.h"
#include "battle/messages.h"
#include "battle/signal.h"

// One join: the room that is added, and where.
struct RoomRelation {
  int curRoomId = 0, curRoomTplId = 0;
  std::string_view curRoomInId = {};
  int preRoomId = 0;  // 0 for a start room
  std::string_view preRoomOutId = {};
};

// What players know of a room, for their map: nothing; that it lies behind a door; what is in it; that they are there.
enum class RoomSight { kUnseen, kNext, kEntered, kHere };

// The rooms of a battle, and which of them the players are in. Entering one makes its walls and walking grid the
// current ones.
class Map {
 public:
  explicit Map(Battle& battle);

  // Building. A room that is there already is only joined; a new one must not overlap another, else false. The asset is
  // that of a new room.
  bool AddRoom(const RoomRelation& relation, const RoomAsset* asset, bool isMaster);
  Room& AppendRoom(std::unique_ptr<Room> room);
  void RemoveRoom(int roomId);
  void CleanRoom();
  // When all rooms stand: walls, walking grids, graphs and points of each. Only the start room is shown.
  void FinishBuild();
  void SetupRoom(Room& room);  // the same for one that comes later

  Room* GetRoom(int roomId) const;
  Room* GetCurRoom() const { return GetRoom(curRoomId); }
  Room* GetEndRoom();     // of the highest id
  Room* JudgeBossRoom();  // the same, marked as boss room
  Room* GetBornRoom() const;
  const std::vector<std::unique_ptr<Room>>& roomList() const { return rooms_; }

  RoomSight SightOf(const Room& room) const;

  // Makes the room's walking grid the current one.
  void UseGrid(const Room& room);

  int curRoomId = 0;
  DropItems drops;

 private:
  void LeaveRoom(const RoomFlowMsg& message);
  void EnterRoom(const RoomFlowMsg& message);
  void OnPlayRoomMusicMsg(const RoomFlowMsg& message);
  void OnDestructObject(const DestructObjectMsg& message);
  void RelocatePlayerPosition();

  Battle& battle_;
  std::vector<std::unique_ptr<Room>> rooms_;  // by id
  Subscriptions subscriptions_;
};

#pragma once
#include <memory>
#include <string>
#include <vector>

#include "battle/map/room.h"
#include "battle/messages.h"
#include "battle/signal.h"

// One join: the room that is added, and where.
struct RoomRelation {
  int curRoomId = 0, curRoomTplId = 0;
  std::string curRoomInId;
  int preRoomId = 0;  // 0 for a start room
  std::string preRoomOutId;
};

// The rooms of a battle. Entering one makes its walls and walking grid the current ones.
class Map {
 public:
  explicit Map(Battle& battle);

  bool AddRoom(const RoomRelation& relation, const RoomAsset& asset, bool isMaster);  // false: it would overlap another
  void RemoveRoom(int roomId);
  void CleanRoom();
  Room* GetRoom(int roomId) const;
  Room* GetCurRoom() const { return GetRoom(curRoomId); }
  Room* GetEndRoom();
  Room* JudgeBossRoom();
  Room* GetBornRoom() const;
  const std::vector<std::unique_ptr<Room>>& roomList() const { return rooms_; }

  int curRoomId = 0;

 private:
  void EnterRoom(const RoomFlowMsg& message);
  void LeaveRoom(const RoomFlowMsg& message);
  void OnPlayRoomMusicMsg(const RoomFlowMsg& message);
  void RelocatePlayerPosition();
  void SortRoom();

  Battle& battle_;
  std::vector<std::unique_ptr<Room>> rooms_;
  Subscriptions subscriptions_;
};

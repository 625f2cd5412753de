#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "battle/assets.h"
#include "battle/flow/custom_broken.h"
#include "battle/graph/battle_graph.h"

class Battle;
struct RoomData;

// A door of a room. It is joined to a door of another room, or it is a wall.
struct RoomCross {
  const DoorAsset* asset;
  int roomId = 0;
  bool enable = false;
  int otherRoomId = 0;  // where it leads to, or comes from
  std::string otherCrossId;
  bool isGateOpen = true;
  std::unique_ptr<BattleGraph> graph;

  std::string_view crossId() const { return asset->id; }
  RoomDir dir() const { return asset->dir; }
};

// A room in its place on the map: its doors, props and points, and the graph that lets its waves come. Positions are
// those of the battle.
class Room {
 public:
  Room(Battle& battle, int roomId, int roomTplId, const RoomAsset& asset, bool isMaster);
  ~Room();

  const int roomId;
  const int roomTplId;
  const RoomAsset& asset;
  bool isMasterLine;
  bool bornRoom = false, bossRoom = false;
  bool hasEnter = false;
  int roomStageIndex = 0;
  Ref<const RoomData> roomTplData() const;

  Vec2 position() const { return position_; }
  void SetPosition(Vec2 position) { position_ = position; }
  Box RenderBounds() const { return Placed(asset.render); }
  Box Placed(const Box& box) const { return {box.min + position_, box.max + position_}; }
  bool RoomIntersect(const Room& other) const { return RenderBounds().Intersects(other.RenderBounds()); }

  // Doors, in the order of the template.
  std::vector<RoomCross>& allInCrossDic() { return entries_; }
  std::vector<RoomCross>& allOutCrossDic() { return exits_; }
  RoomCross* GetInCrossInfo(std::string_view id);
  RoomCross* GetOutCrossInfo(std::string_view id);
  std::vector<RoomDir> GetAvailableDir() const;
  void SetRoomInCross(const Room& previous, std::string_view previousOutId,
                      std::string_view inId);  // moves the room there
  void SetRoomOutCross(int nextRoomId, std::string_view nextInId, std::string_view outId);
  void OpenDoor(RoomCross& door, bool isOpen);

  // Points. Null where there is none of that name.
  void CreateSpawnPoint();
  const Vec2* FindSpawnPoint(std::string_view name) const;
  const Vec2* FindPatrolPoint(std::string_view name) const;
  Vec2 GetBornPoint() const;

  // The inner part where things may stand: 80 % of the extent.
  bool IsInUnwalkable(Vec2 point) const;
  Vec2 GetUnwalkableClosestPoint(Vec2 point) const;
  std::vector<Box> UnwalkableBounds() const;
  std::vector<std::unique_ptr<CustomBroken>> brokens;

  // Its flow. The graph runs while it is active.
  std::unique_ptr<BattleGraph> graph;
  std::unique_ptr<BattleGraph> initGraph;

 private:
  Battle& battle_;
  Vec2 position_;
  std::vector<RoomCross> entries_, exits_;
  AssetMap<Vec2> spawnPoints_, patrolPoints_;
};

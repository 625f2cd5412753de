#pragma once
#include <memory>
#include <span>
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
  bool enable = false;  // joined
  int otherRoomId = 0;  // where it leads to, or comes from; 0 while nobody has said
  std::string_view otherCrossId = {};
  bool isUnlocked = true;  // its gate stands open as long as the players are in the room
  bool isGateOpen = true;
  std::unique_ptr<BattleGraph> graph = {};  // of a joined door that has one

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
  bool active = true;  // players can see it; graphs of hidden rooms stand still
  bool hasEnter = false;
  Ref<const RoomData> roomTplData() const;

  Vec2 position() const { return position_; }
  void SetPosition(Vec2 position) { position_ = position; }
  Vec2 Placed(Vec2 point) const { return point + position_; }
  Box Placed(const Box& box) const { return {box.min + position_, box.max + position_}; }
  Box RenderBounds() const { return Placed(asset.render); }
  bool RoomIntersect(const Room& other) const { return RenderBounds().Intersects(other.RenderBounds()); }

  // Doors, in the order of the template.
  std::vector<RoomCross>& allInCrossDic() { return entries_; }
  std::vector<RoomCross>& allOutCrossDic() { return exits_; }
  const std::vector<RoomCross>& allInCrossDic() const { return entries_; }
  const std::vector<RoomCross>& allOutCrossDic() const { return exits_; }
  RoomCross* GetInCrossInfo(std::string_view id);
  RoomCross* GetOutCrossInfo(std::string_view id);
  std::vector<RoomDir> GetAvailableDir() const;  // sides without a joined door: down, left, right, up
  // Joins an entry to the exit of the room before it, and moves this room there. Without that room, or without such an
  // entry, this is a start room at the origin.
  void SetRoomInCross(const Room* previous, std::string_view previousOutId, std::string_view inId, bool move = true);
  void SetRoomOutCross(int nextRoomId, std::string_view nextInId, std::string_view outId);
  // For a room of a run, whose doors lead to rooms that aren't there yet: opens this entry and an exit for each next
  // room, but none on the entry's side. Without next rooms it is the boss room.
  void SetupRoomInOutState(std::string_view inId, std::span<const int> nextRoomIds, bool isBorn);
  bool IsWalledUp(const RoomCross& door) const;  // an entry and an exit of one name share their gap in the wall
  void OpenDoor(RoomCross& door, bool isOpen);
  void MoveGates();  // when players come or go: no gate is open but in the current room, whose walls alone count

  // What stands in the way, once the doors are joined. Props change during the battle. Whoever asks whether a way is
  // free asks the CollisionManager.
  List<Box> OwnWallBounds() const;                     // stop everything: walls and plugs of unjoined doors
  List<Box> WallBounds() const;                        // the same, and the channels behind joined doors
  List<Box> LowBounds() const;                         // stop avatars, not bullets
  List<Box> UnwalkableBounds() const;                  // where no path leads: all of these, props that stand, and more
  std::vector<std::unique_ptr<CustomBroken>> brokens;  // by index of the template; the broken ones too

  // Points. Null where there is none of that name.
  void CreateSpawnPoint();                         // the set that its entry calls for
  void SetupBornSpawnPoints(std::string_view in);  // that of this entry
  const Vec2* FindSpawnPoint(std::string_view name) const;
  const Vec2* FindPatrolPoint(std::string_view name) const;
  const Vec2* SpawnPointAt(int index) const;  // in the order of their numbers
  bool HasPatrolPoints() const { return !patrolPoints_.empty(); }
  Vec2 GetBornPoint() const;
  void CreateRoomModer();  // draws its decoration
  int decoration = -1;     // its place in the room's row, for the views

  // The inner part where things may stand: 80 % of the extent.
  bool IsWellInside(Vec2 point) const;
  Vec2 ClosestInside(Vec2 point) const;

  // Its flow. The room's graph waits until a door's graph activates it; the doors' run from the start.
  std::unique_ptr<BattleGraph> graph;
  std::unique_ptr<BattleGraph> initGraph;
  void StartGraphs();  // makes them, once the doors are joined
  void StepGraphs();   // its own, then those of joined doors, entries first; a room without a graph steps no doors
  void SetupFsmActive(bool isActive);

 private:
  Box InnerBounds() const;
  void MoveGate(RoomCross& door);
  std::unique_ptr<BattleGraph> MakeGraph(std::string_view path, BattleObjectKind kind, RoomCross* door);
  void LoadSpawnSet(std::string_view path);

  Battle& battle_;
  Vec2 position_;
  std::vector<RoomCross> entries_, exits_;
  AssetMap<Vec2> spawnPoints_, patrolPoints_;
};

#pragma once
#include <map>
#include <span>
#include <string>

#include "base/vector.h"
#include "battle/entity/entity.h"
#include "battle/memory.h"
#include "battle/messages.h"
#include "battle/signal.h"

class Battle;
class CustomBroken;
class Room;

// One cell of a room's 4 x 4 sections, with what touches it.
struct RoomCheckSplitData {
  int sectionId = 0;  // row by row from the upper left
  Box checkBounds;
  List<Box> wallBounds, groundBounds, unwalkableBounds;
  List<CustomBroken*> propBounds;
  List<Counted<IEntity>> avatarBounds;  // filed here, some of them stale
};

// The corridor behind a door.
struct RoomCrossWallBoundsData {
  std::string_view crossName;
  List<Box> crossBounds, groundBounds;
  bool IsInCross(Vec2 point) const;
};

struct RoomWallBoundsData {
  int roomId = 0;
  Box centerBounds;
  List<Box> roomWalls, roomUnwalkable, groundBounds;
  const Room* room = nullptr;  // its closed gates are walls too
  List<RoomCheckSplitData> roomCheckSplitDatas;
  List<RoomCrossWallBoundsData> crossWallDatas;
};

// Finds who touches whom, and keeps everybody out of the walls.
//
// Each change of place files the entity in the sections around it and queues a check for each. The search walks the
// sections in order, their checks newest first, and tests the way of each against all who are filed there. Touching
// pairs are told once, in the order in which they were found, until a test that fails ends the contact. That order
// decides results, so it must stay; how fast it is found may change (tests keep the plain form as the yardstick).
//   collision_world.cpp  rooms, sections and props
//   collision_pairs.cpp  filing, search and delivery
//   wall_queries.cpp     walls and sliding along them
//   area_queries.cpp     beams and rectangles
class CollisionManager {
 public:
  explicit CollisionManager(Battle& battle);

  // One logic frame: search, deliver, then the bullets' wall test.
  void Update();

  // Survive battles use one circle for a whole move, and no wall test for bullets.
  void SetApproState(bool isApproximate) { isApproximate_ = isApproximate; }

  // Rooms. One is current; entities live in its sections.
  void AddRoomWallBounds(const Room& room);
  void SetupRoomCrossWallBounds(const Room& room);
  void AutoSetupSplitDatas(int roomId, const Box& render);  // sections only
  void UpdateRoomSplitRenderData(const Box& render);        // moves them along
  void UpdateRoomWallBounds(int roomId);                    // makes it the current one
  void CleanRoomBounds();
  const RoomWallBoundsData* CurrentRoom() const { return current_; }

  // Entities.
  void RegisterBulletEntity(IEntity& bullet);  // joins the wall test
  void RelocateEntityState(IEntity& entity, Vec2 lastPosition);
  void RemoveDeadAvatar(IEntity& entity);

  // Walls.
  Vec2 AdjustTargetVelocityExt(Vec2 position, Vec2 velocity, Fixed checkDistance);  // what is left of a move
  struct WallHit {
    Vec2 point;
    Box wall;
  };
  bool IsInWallBounds(const Box& body, Vec2 lastPosition, Vec2 direction, Vec2 position, WallHit& hit);

  // All that a chain of circles touches: length and width are those of the beam. `camps` may hold ET_WALL and ET_PROP.
  // exceptId: entity to leave out, -1 for none.
  void GetCollisionDatasByCircle(Vec2 origin, Fixed length, Fixed width, Vec2 direction, CampSet camps, int exceptId,
                                 List<PCollision2DData>& found);
  void GetCollisionDatasWithRect(Vec2 origin, Fixed length, Fixed width, Vec2 direction, CampSet camps, int exceptId,
                                 List<PCollision2DData>& found);

  static bool IsCircleCrossFP(Vec2 a, Fixed radiusA, Vec2 b, Fixed radiusB) {
    const Fixed sum = radiusA + radiusB;
    return (a - b).SqrMagnitude() < sum * sum;
  }

 private:
  struct Check {
    Counted<IEntity> collider;
    int sectionId;
    Box box;
    Vec2 position, lastPosition;
  };
  struct Pair {
    Counted<IEntity> collider, other;
    PCollision2DData data;
  };

  void UpdateAvatarsCollision();
  void UpdateBarrierCollision();
  void UpdateCollisionDatas();
  void UpdateBulletTriggerWallState();
  void OnDestructObject(const DestructObjectMsg& message);

  Battle& battle_;
  bool isApproximate_ = false;
  bool needCheckWall_ = true;
  std::map<int, RoomWallBoundsData> rooms_;
  RoomWallBoundsData* current_ = nullptr;
  List<Check> checks_;
  List<Pair> pairs_;
  List<Counted<IEntity>> bullets_;
  Subscription destruct_;
};

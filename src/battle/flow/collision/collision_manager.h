#pragma once
#include <array>
#include <map>
#include <optional>
#include <span>
#include <string>

#include "base/vector.h"
#include "battle/entity/entity.h"
#include "battle/flow/collision/sweep.h"
#include "battle/memory.h"

class Battle;
class CustomBroken;
class Room;
struct RoomCross;

struct WallBounds {
  Box box;
  Vec2 center;
  Fixed radius;  // to its corners
};

// One cell of a room's grid of sections, with what touches it.
struct RoomCheckSplitData {
  Box checkBounds;
  Vec2 center;
  List<Box> wallBounds;
  List<Box> unwalkableBounds;  // stop avatars only
  List<CustomBroken*> propBounds;

  // Entities that are filed here, in the order of their filing. One that was filed anew since, or left, is stale.
  struct Filed {
    Counted<IEntity> entity;
    std::int64_t filing;
    bool IsCurrent() const { return entity->collision.filing == filing; }
  };
  List<Filed> avatarBounds;
  bool hasBlockers = false;  // some of them may be in the way of others
  List<int> checks;          // numbers of the moves to test here
};

// A room as the search of contacts knows it.
struct RoomWallBoundsData {
  Room* room = nullptr;                          // null for an open field
  List<RoomCheckSplitData> roomCheckSplitDatas;  // row by row from the upper left
  Fixed reach;                                   // as far from the middle, monsters and bullets are filed
  List<WallBounds> wallBounds;                   // each once
  List<WallBounds> crossBounds;                  // walls of the corridors behind its doors
  struct Gate {
    const RoomCross* door;
    WallBounds wall;
  };
  List<Gate> doorBounds;  // walls while they are closed
};

// Finds who touches whom, and keeps everybody out of the walls.
//
// Each change of place files the entity in the sections around it and queues a check for each. The search walks the
// sections in order, their checks newest first, and tests the way of each against all who are filed there. Touching
// pairs are told once, in the order in which they were found, until a test that fails ends the contact. That order
// decides results, so it must stay; how fast it is found may change (tests keep the plain form as the yardstick). Most
// of a crowd is ruled out 64 targets at a time, see TargetBlock.
//   collision_world.cpp  rooms, sections and props
//   collision_pairs.cpp  filing, search and delivery
//   wall_queries.cpp     walls and sliding along them
//   area_queries.cpp     beams and rectangles
class CollisionManager {
 public:
  explicit CollisionManager(Battle& battle) : battle_(battle) {}

  // One logic frame: search, deliver, then the bullets' wall test.
  void Update();

  // Survive battles use one circle for a whole move, and no wall test for bullets.
  void SetApproState(bool isApproximate) { isApproximate_ = isApproximate; }

  // Rooms. One is current; entities live in its sections. Doors are walls or corridors by how they are joined at the
  // time.
  void AddRoomWallBounds(Room& room);
  void SetupRoomCrossWallBounds(Room& room);
  void AutoSetupSplitDatas(int roomId, const Box& render);  // an open field: sections only
  void UpdateRoomSplitRenderData(const Box& render);        // moves them along
  void UpdateRoomWallBounds(int roomId);                    // makes it the current one
  void RemoveRoomBounds(int roomId);
  void CleanRoomBounds();
  const RoomWallBoundsData* CurrentRoom() const { return current_; }

  // Entities.
  void RegisterBulletEntity(IEntity& bullet);  // joins the wall test
  void RelocateEntityState(IEntity& entity, Vec2 lastPosition);
  void RemoveDeadAvatar(IEntity& entity);

  // What is left of a move when walls are in its way: a body that is stopped on one axis slides along the other, at
  // full speed.
  Vec2 AdjustTargetVelocityExt(Vec2 position, Vec2 velocity, Fixed checkDistance) const;
  // Whether no wall and no closed gate stands between the two places.
  bool IsWayFree(Vec2 from, Vec2 to) const;
  // Whether a low obstacle covers the place: one may leap over it, but not come down on it.
  bool IsOnLowWall(Vec2 place) const;
  // Where something that reaches that far first meets a wall.
  std::optional<Vec2> FirstWall(Vec2 from, Vec2 way) const;
  // Where something begins that its owner holds out: whoever stands at a wall would reach into it.
  Vec2 BeforeWalls(Vec2 owner, Vec2 place) const;
  struct WallHit {
    Vec2 point;
    Box wall;
  };
  // Whether a bullet's last move hit a wall. `body` lies around the middle of the move.
  bool IsInWallBounds(const Box& body, Vec2 lastPosition, Vec2 position, WallHit& hit) const;

  // All that a chain of circles touches: length and width are those of the beam. `camps` may hold ET_WALL and ET_PROP.
  // exceptId: entity to leave out, -1 for none. One that is filed in several sections is found in each.
  void GetCollisionDatasByCircle(Vec2 origin, Fixed length, Fixed width, Vec2 direction, CampSet camps, int exceptId,
                                 List<PCollision2DData>& found) const;

 private:
  // A move that waits for the search, with all that the search asks for while nothing is near: entities lie far apart
  // in memory.
  struct Move {
    Counted<IEntity> entity;
    EntityType type;
    Strips columns, rows;   // of its sweep
    std::uint32_t parting;  // see IEntity::MayPartFromIds; contacts begin in the search alone
    Sweep sweep;
  };
  struct Target {
    Vec2 center;
    Fixed radius;
    IEntity* entity;
    int id;
  };
  // Up to 64 targets, a bit for each, by what a move asks for: the strips that they reach into, their types, and the
  // last five bits of their ids.
  struct TargetBlock {
    using Sets = std::array<std::uint64_t, 32>;
    Sets columns{}, rows{}, types{}, ids{};
  };
  struct Pair {
    Counted<IEntity> entity;  // that is told
    Counted<IEntity> other;   // null for a prop
    PCollision2DData data;
  };
  void SplitRoom(RoomWallBoundsData& room, const Box& render, int cellsPerSide);
  template <class Add>
  void ForSections(RoomWallBoundsData& room, const Box& box, Add add);
  void AddCorridor(RoomWallBoundsData& data, Room& room, RoomCross& door);
  void DropChecks();

  void UpdateAvatarsCollision();
  void Tidy(RoomCheckSplitData& section);
  void CollectTargets(const RoomCheckSplitData& section);
  void Measure(IEntity& entity) const;
  bool CheckCollisionState(Move& move);
  void MeetProps(const RoomCheckSplitData& section, Move& move);
  void Meet(IEntity& entity, IEntity& other);
  void UpdateBarrierCollision();
  void UpdateCollisionDatas();
  void UpdateBulletTriggerWallState();

  template <class Test>
  bool AnyWall(Test test) const;
  template <class Visit>
  void ForWallsNear(const Box& box, Vec2 position, Visit visit) const;

  Battle& battle_;
  bool isApproximate_ = false;
  bool needCheckWall_ = true;
  std::map<int, RoomWallBoundsData> rooms_;
  RoomWallBoundsData* current_ = nullptr;
  std::int64_t filing_ = 0;
  int search_ = 1;
  List<Move> moves_;
  List<Target> targets_;  // of the section that is searched
  List<TargetBlock> targetBlocks_;
  CampSet targetTypes_;
  List<Pair> pairs_;
  List<Counted<IEntity>> bullets_;
};

#include <algorithm>

#include "battle/battle.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/flow/custom_broken.h"
#include "battle/map/map.h"

// Rooms, their sections, and what stands in them.

namespace {
constexpr int kRoomSections = 4, kFieldSections = 5;  // per side

// Calls place(cell number, cell) row by row from the upper left.
template <class Place>
void ForCells(const Box& render, int cellsPerSide, Place place) {
  const Vec3 size = render.Size() / cellsPerSide;
  const Vec3 first = {render.min.x, render.max.y - size.y, 0};
  for (int row = 0; row < cellsPerSide; ++row) {
    for (int column = 0; column < cellsPerSide; ++column) {
      const Vec3 corner = first + Vec3{size.x * column, -size.y * row, 0};
      place(row * cellsPerSide + column, Box{corner, corner + Vec3{size.x, size.y, 0}});
    }
  }
}

WallBounds WallOf(const Box& box) { return {box, box.Center().Flat(), box.Size().Flat().Magnitude() / 2}; }

void PlaceSection(RoomCheckSplitData& section, const Box& cell) {
  section.checkBounds = cell;
  section.center = cell.Center().Flat();
}
}  // namespace

void CollisionManager::SplitRoom(RoomWallBoundsData& room, const Box& render, int cellsPerSide) {
  room.roomCheckSplitDatas.reserve(cellsPerSide * cellsPerSide);
  const Fixed diagonal = (render.Size() / cellsPerSide).Flat().Magnitude();
  room.reach = diagonal * 2 / 3;
  ForCells(render, cellsPerSide,
           [&](int, const Box& cell) { PlaceSection(room.roomCheckSplitDatas.emplace_back(), cell); });
}

template <class Add>
void CollisionManager::ForSections(RoomWallBoundsData& room, const Box& box, Add add) {
  for (RoomCheckSplitData& section : room.roomCheckSplitDatas) {
    if (section.checkBounds.Intersects(box)) add(section);
  }
}

void CollisionManager::AddRoomWallBounds(Room& room) {
  needCheckWall_ = true;
  RoomWallBoundsData& data = rooms_[room.roomId] = {};
  data.room = &room;
  SplitRoom(data, room.RenderBounds(), kRoomSections);

  for (const Box& wall : room.OwnWallBounds()) {
    data.wallBounds.push_back(WallOf(wall));
    ForSections(data, wall, [&](auto& section) { section.wallBounds.push_back(wall); });
  }
  for (const Box& low : room.LowBounds()) {
    ForSections(data, low, [&](auto& section) { section.unwalkableBounds.push_back(low); });
  }
  for (const auto& prop : room.brokens) {
    ForSections(data, prop->box(), [&](auto& section) { section.propBounds.push_back(prop.get()); });
  }
}

void CollisionManager::SetupRoomCrossWallBounds(Room& room) {
  const auto found = rooms_.find(room.roomId);
  if (found == rooms_.end()) return;
  RoomWallBoundsData& data = found->second;
  data.crossBounds.clear();
  data.doorBounds.clear();
  for (RoomCross& door : room.allInCrossDic()) {
    if (!door.enable) continue;
    AddCorridor(data, room, door);
    Room* previous = battle_.map->GetRoom(door.otherRoomId);
    RoomCross* exit = previous ? previous->GetOutCrossInfo(door.otherCrossId) : nullptr;
    if (exit) AddCorridor(data, *previous, *exit);
  }
  for (RoomCross& door : room.allOutCrossDic()) {
    if (!door.enable) continue;
    AddCorridor(data, room, door);
    Room* next = battle_.map->GetRoom(door.otherRoomId);
    RoomCross* entry = next ? next->GetInCrossInfo(door.otherCrossId) : nullptr;
    if (entry) AddCorridor(data, *next, *entry);
  }
}

void CollisionManager::AddCorridor(RoomWallBoundsData& data, Room& room, RoomCross& door) {
  for (const Box& wall : door.asset->channel) data.crossBounds.push_back(WallOf(room.Placed(wall)));
  if (door.asset->gate != Box{}) data.doorBounds.push_back({&door, WallOf(room.Placed(door.asset->gate))});
}

void CollisionManager::AutoSetupSplitDatas(int roomId, const Box& render) {
  needCheckWall_ = false;
  SplitRoom(rooms_[roomId] = {}, render, kFieldSections);
}

void CollisionManager::UpdateRoomSplitRenderData(const Box& render) {
  if (!current_ || current_->roomCheckSplitDatas.size() != kFieldSections * kFieldSections) return;
  ForCells(render, kFieldSections,
           [&](int number, const Box& cell) { PlaceSection(current_->roomCheckSplitDatas[number], cell); });
}

void CollisionManager::UpdateRoomWallBounds(int roomId) {
  const auto found = rooms_.find(roomId);
  if (found == rooms_.end() || current_ == &found->second) return;
  DropChecks();
  current_ = &found->second;
}

void CollisionManager::RemoveRoomBounds(int roomId) {
  const auto found = rooms_.find(roomId);
  if (found == rooms_.end()) return;
  if (current_ == &found->second) {
    DropChecks();
    current_ = nullptr;
  }
  rooms_.erase(found);
}

void CollisionManager::CleanRoomBounds() {
  DropChecks();
  for (const Pair& pair : pairs_) {
    if (pair.entity) pair.entity->collision.waitingFor.clear();  // null for one that was told already
  }
  pairs_.clear();
  current_ = nullptr;
  rooms_.clear();
}

// Checks belong to the sections of the room in which they were made.
void CollisionManager::DropChecks() {
  if (current_) {
    for (RoomCheckSplitData& section : current_->roomCheckSplitDatas) section.checks.clear();
  }
  moves_.clear();
  ++search_;
}

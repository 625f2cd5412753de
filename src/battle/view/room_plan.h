#pragma once
#include <vector>

#include "battle/map/map.h"
#include "battle/map/room.h"
#include "engine/geometry.h"

// What the rooms of a map are made of, as rectangles without height.
struct FloorPlan {
  std::vector<Rect> rooms, floors, walls;  // floors are those of rooms and of the ways between them
  std::vector<Rect> open;                  // the floors where no wall stands
};

FloorPlan PlanOf(const Map& map);

inline bool IsEmpty(const Rect& area) { return area.width <= 0 || area.height <= 0; }

// Takes a rectangle out of others; what is left of them are rectangles again.
void CutOut(std::vector<Rect>& areas, const Rect& cut);

bool Meets(const Rect& area, const std::vector<Rect>& others);

// The parts that lie on a floor, where no wall stands.
std::vector<Rect> OpenParts(const Rect& area, const FloorPlan& plan);

float DistanceTo(const Rect& area, Vec2f point);

// From the gap in the wall to where the next room's way begins.
Rect WayThrough(const Room& room, const DoorAsset& door);

template <class Action>
void ForEachWay(const Room& room, Action action) {
  for (const auto* doors : {&room.allInCrossDic(), &room.allOutCrossDic()}) {
    for (const RoomCross& door : *doors) {
      if (door.enable) action(door);
    }
  }
}

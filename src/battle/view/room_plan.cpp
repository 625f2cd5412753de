#include "battle/view/room_plan.h"

#include <algorithm>

#include "battle/view/scene_point.h"

FloorPlan PlanOf(const Map& map) {
  FloorPlan plan;
  for (const auto& room : map.roomList()) {
    if (!room->asset.look.empty()) continue;
    plan.rooms.push_back(ToScene(room->RenderBounds()));
    plan.floors.push_back(plan.rooms.back());
    ForEachWay(*room, [&](const RoomCross& door) { plan.floors.push_back(WayThrough(*room, *door.asset)); });
    for (const Box& wall : room->WallBounds()) plan.walls.push_back(ToScene(wall));
  }
  plan.open = plan.floors;
  for (const Rect& wall : plan.walls) CutOut(plan.open, wall);
  return plan;
}

void CutOut(std::vector<Rect>& areas, const Rect& cut) {
  std::vector<Rect> left;
  for (const Rect& area : areas) {
    const Rect hidden = area.Intersection(cut);
    if (IsEmpty(hidden)) {
      left.push_back(area);
      continue;
    }
    left.push_back(Rect::Between(area.Min(), {hidden.x, area.Max().y}));
    left.push_back(Rect::Between({hidden.Max().x, area.y}, area.Max()));
    left.push_back(Rect::Between({hidden.x, area.y}, {hidden.Max().x, hidden.y}));
    left.push_back(Rect::Between({hidden.x, hidden.Max().y}, {hidden.Max().x, area.Max().y}));
  }
  std::erase_if(left, IsEmpty);
  areas = std::move(left);
}

bool Meets(const Rect& area, const std::vector<Rect>& others) {
  return std::ranges::any_of(others, [&](const Rect& other) { return !IsEmpty(area.Intersection(other)); });
}

std::vector<Rect> OpenParts(const Rect& area, const FloorPlan& plan) {
  std::vector<Rect> open;
  for (const Rect& floor : plan.floors) {
    if (const Rect part = area.Intersection(floor); !IsEmpty(part)) open.push_back(part);
  }
  for (const Rect& wall : plan.walls) CutOut(open, wall);
  return open;
}

float DistanceTo(const Rect& area, Vec2f point) {
  const Vec2f nearest{std::clamp(point.x, area.x, area.Max().x), std::clamp(point.y, area.y, area.Max().y)};
  return (point - nearest).Length();
}

Rect WayThrough(const Room& room, const DoorAsset& door) {
  Vec2f min = ToScene(room.Placed(door.point)), max = min;
  for (const Box& gap : door.plug) {
    const Rect area = ToScene(room.Placed(gap));
    min = {std::min(min.x, area.Min().x), std::min(min.y, area.Min().y)};
    max = {std::max(max.x, area.Max().x), std::max(max.y, area.Max().y)};
  }
  return Rect::Between(min, max);
}

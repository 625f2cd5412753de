#include "battle/view/walls.h"

#include <algorithm>
#include <cmath>

#include "battle/view/scene_point.h"
#include "battle/view/scenery.h"
#include "core/resource_manager.h"
#include "engine/app.h"

namespace {
const BlockLook kRidge{"World|ridgeTop", "World|ridgeFront"};
}

std::vector<Rect> TopsOf(const Rect& top, float height, const FloorPlan& plan, float breadth) {
  if (breadth <= 0) return {top};
  std::vector<Rect> behind{top}, tops{top};
  for (const Rect& open : plan.open) {
    CutOut(behind, Rect::Between(open.Min() - Vec2f{breadth, breadth}, open.Max() + Vec2f{breadth, breadth + height}));
  }
  for (const Rect& hidden : behind) CutOut(tops, hidden);
  return tops;
}

Object& AddBlock(Object& room, std::string_view name, const Rect& box, const BlockLook& look, const FloorPlan& plan,
                 float breadth) {
  const Vec2f place{box.x, box.Max().y};
  SpriteField& block = AddField(room, name, 0, place);
  block.layer = SortingLayer::Actor;
  const auto add = [&](std::string_view sprite, const Rect& area, Renderer::Fill fill) {
    AddPiece(block, sprite, {area.x - place.x, area.y - place.y, area.width, area.height}, fill);
  };
  const auto addRim = [&](const Rect& area) { add("World|rim", area, Renderer::Fill::Stretch); };
  const float height = room.GetApp().assets.LoadSprite(look.front).Size().y, raised = height * kHidden;
  for (const Rect& top : TopsOf({box.x, box.y, box.width, box.height + raised}, height, plan, breadth)) {
    add(look.top, top, Renderer::Fill::Tile);
  }
  for (const Rect& open : OpenParts({box.x, box.y - kRim, box.width, kRim}, plan)) {
    add(look.front, {open.x, box.y, open.width, height}, Renderer::Fill::Tile);
  }
  const bool isFree = breadth <= 0 || !OpenParts({box.x, box.Max().y, box.width, kRim}, plan).empty();
  const auto addSide = [&](float x, const Rect& open) {  // up to the top, or along the front of the wall that it meets
    const float low = breadth > 0 && open.y > box.y ? raised : 0;
    const float high = isFree && (breadth <= 0 || open.Max().y >= box.Max().y) ? raised : height;
    addRim({x, open.y + low, kRim, open.height + high - low});
  };
  for (const Rect& open : OpenParts({box.x - kRim, box.y, kRim, box.height}, plan)) addSide(box.x, open);
  for (const Rect& open : OpenParts({box.Max().x, box.y, kRim, box.height}, plan)) addSide(box.Max().x - kRim, open);
  for (const Rect& open : OpenParts({box.x, box.Max().y, box.width, kRim}, plan)) {
    addRim({open.x, open.y + raised - kRim, open.width, kRim});
  }
  return block.GetObject();
}

void AddShadows(Object& room, const List<Box>& blocks, float length, std::vector<Rect>& shaded, const FloorPlan& plan) {
  SpriteField& shadows = AddField(room, "shadows", kShadowOrder);
  for (const Box& box : blocks) {
    Rect shadow = ToScene(box);
    shadow.x += length;
    shadow.y -= length;
    std::vector<Rect> parts = OpenParts(shadow, plan);
    for (const Rect& other : shaded) CutOut(parts, other);
    for (const Rect& part : parts) AddPiece(shadows, "World|shade", part);
    shaded.push_back(shadow);
  }
  // They grow from two corners of a block, if there is room for that.
  const auto addCorner = [&](std::string_view sprite, const Rect& corner) {
    const Rect inner = corner.Grown(-0.01f);  // what only touches it may overlap by rounding
    const bool isFree = Meets(inner, plan.open) && !Meets(inner, plan.walls) && !Meets(inner, shaded);
    if (isFree) AddPiece(shadows, sprite, corner);
  };
  for (const Box& block : blocks) {
    const Rect box = ToScene(block);
    addCorner("World|shadeRight", {box.Max().x, box.Max().y - length, length, length});
    addCorner("World|shadeBelow", {box.x, box.y - length, length, length});
  }
}

void AddHangings(Object& room, Object& wall, const Rect& box, const Land& land, const FloorPlan& plan) {
  constexpr float kEvery = 2.7f, kAside = 0.5f, kHeight = 0.48f;
  if (land.hanging.empty()) return;
  SpriteField& field = *wall.Get<SpriteField>();
  const Vec2f origin = wall.LocalPosition().Flat();
  Scatter scatter(room.GetApp(), uint32_t(std::abs(box.x * 10 + box.y)));
  for (const Rect& open : OpenParts({box.x, box.y - kRim, box.width, kRim}, plan)) {
    for (float x = open.x + kEvery / 2; x < open.Max().x - kEvery / 4; x += kEvery) {
      const Vec2f place{x + (scatter.Share() - 0.5f) * 2 * kAside, box.y + kHeight};
      field.pieces.push_back(scatter.One(land.hanging, place - origin));
      if (!land.shine.empty()) room.GetApp().scenes.Instantiate(land.shine, &room).SetLocalPosition(place);
    }
  }
}

void AddSeam(const Room& room, const DoorAsset& door, const FloorPlan& plan, Object& parent) {
  constexpr float kBreadth = 0.7f, kStep = 0.5f, kLongest = 13;
  const Rect way = WayThrough(room, door);
  const Vec2f end = ToScene(room.Placed(door.point));
  const bool isAcross = door.dir == RoomDir::Left || door.dir == RoomDir::Right;
  // From the middle of the way, along the line.
  const auto part = [&](float from, float to) {
    return isAcross ? Rect{end.x - kBreadth / 2, way.Center().y + from, kBreadth, to - from}
                    : Rect{way.Center().x + from, end.y - kBreadth / 2, to - from, kBreadth};
  };
  const float half = (isAcross ? way.height : way.width) / 2;
  AddPiece(AddField(parent, "threshold", kGroundOrder + 2), "World|threshold", part(-half, half), Renderer::Fill::Tile);
  for (const bool isFirst : {true, false}) {
    const auto beside = [&](float from, float to) {
      return isFirst ? part(half + from, half + to) : part(-half - to, -half - from);
    };
    float length = 0;
    for (Rect next = beside(0, kStep); length < kLongest && Meets(next, plan.walls) && !Meets(next, plan.open);) {
      length += kStep;
      next = beside(length, length + kStep);
    }
    if (length <= 0) continue;
    const Rect area = beside(0, length);
    Object& ridge = AddBlock(parent, "ridge", area, kRidge, plan);
    SpriteField& stones = *ridge.Get<SpriteField>();
    stones.above = area.height;  // before the walls that it parts
    const float raised = isAcross ? 0 : stones.pieces.front().area.height - area.height;
    for (const float side : {0.0f, 1.0f}) {
      AddPiece(stones, "World|rim",
               isAcross ? Rect{side * (kBreadth - kRim), -area.height, kRim, area.height}
                        : Rect{0, -area.height + side * (kBreadth + raised - kRim), area.width, kRim});
    }
  }
}

#include "battle/view/room_look.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <span>

#include "battle/view/land.h"
#include "battle/view/low_blocks.h"
#include "battle/view/scene_point.h"
#include "battle/view/scenery.h"
#include "battle/view/surroundings.h"
#include "battle/view/walls.h"
#include "config/tables/destructiblepic.h"
#include "config/text_reference.h"
#include "core/resource_manager.h"
#include "engine/app.h"

namespace {
constexpr float kWallShadow = 0.4f;
const BlockLook kGate{"World|gateTop", "World|gateFront"};

// The middle of a room is left to those who fight.
void AddVerge(SpriteField& ground, const Rect& floor, const std::vector<Rect>& blocks, const Land& land,
              uint32_t seed) {
  constexpr float kStep = 0.5f, kBreadth = 1.15f, kInside = 0.12f;
  Scatter scatter(ground.GetApp(), seed);
  for (float y = floor.Max().y; y > floor.y; y -= kStep) {
    for (float x = floor.x; x < floor.Max().x; x += kStep) {
      const Vec2f place = scatter.PointIn({x, y - kStep, kStep, kStep});
      float distance = kBreadth;
      for (const Rect& block : blocks) distance = std::min(distance, DistanceTo(block, place));
      const bool grows = scatter.Share() > 0.15f + distance / kBreadth;
      const SpriteField::Piece piece = scatter.One(land.verge, place);
      if (grows && distance > kInside) ground.pieces.push_back(piece);
    }
  }
}

// Where everybody walks: from a door to the middle of the room.
void AddTrack(SpriteField& path, Vec2f from, Vec2f to, const std::vector<Rect>& blocks, const Land& land) {
  constexpr float kStep = 0.55f, kAside = 0.22f, kClear = 0.8f;
  Scatter scatter(path.GetApp(), uint32_t(std::abs(from.x * 10 + from.y)));
  const float length = (to - from).Length();
  for (float way = 0; way < length; way += kStep) {
    const Vec2f place = scatter.Near(Mix(from, to, way / length), kAside);
    const bool isClear =
        std::ranges::none_of(blocks, [&](const Rect& block) { return DistanceTo(block, place) < kClear; });
    if (isClear) path.pieces.push_back(scatter.One(std::span(&land.track, 1), place));
  }
}

void AddProp(Object& parent, std::string_view name, const Room& room, const PropAsset& prop, const Land& land) {
  const auto row = GetConfigDic<DestructiblepicData>().Find(prop.row);
  const std::string usual(row ? std::string_view(row->atlasName) : "World|crate");
  const auto own = land.props.find(usual);
  const Rect area = ToScene(room.Placed(prop.box));
  Object& object = parent.NewChild(name);
  object.SetLocalPosition({area.Center().x, area.Min().y});
  auto& picture = object.Add<SpriteRenderer>();
  picture.sprite = parent.GetApp().assets.LoadSprite(own == land.props.end() ? usual : own->second);
  picture.layer = SortingLayer::Actor;
  picture.above = -area.height;  // here too it's the back that counts
  if (!row) return;
  std::string_view names = row->atlasBrokenName;
  const std::string atlas(NextPart(names, '|'));
  auto& pieces = object.Add<PropPieces>();
  for (const std::string_view name : Split(names, ',')) {
    pieces.pieces.push_back(parent.GetApp().assets.LoadSprite(atlas + '|' + std::string(name)));
  }
}

// Great rooms have one, where nothing stands upon it.
void AddMiddle(Object& look, const Rect& floor, const std::vector<Rect>& blocks, const Land& land) {
  constexpr float kGreat = 20, kAside = 0.27f;
  if (land.middle.empty() || floor.width <= kGreat) return;
  const Sprite middle = look.GetApp().assets.LoadSprite(land.middle);
  const Rect area = middle.Bounds();
  for (const float aside : {0.0f, kAside, -kAside}) {
    const Vec2f place = floor.Center() + Vec2f{aside * floor.width, 0};
    if (Meets({place.x + area.x, place.y + area.y, area.width, area.height}, blocks)) continue;
    return void(AddField(look, "middle", kGroundOrder + 2, place).pieces.push_back({middle, area}));
  }
}

// All are a little lower, by what the wall below them hides: so the last row is as whole as the others.
void AddSlabs(SpriteField& field, const Rect& cells, float hidden) {
  const Vec2f size = field.GetApp().assets.LoadSprite("Games|slab").Size();
  const int columns = int(std::round(cells.width / size.x)), rows = int(std::round(cells.height / size.y));
  const Vec2f low = cells.Min() + Vec2f{0, hidden};
  const Vec2f slab{cells.width / float(columns), (cells.height - hidden) / float(rows)};
  for (int i = 0; i < columns * rows; ++i) {
    const Vec2f place = low + slab * Vec2f{float(i % columns), float(i / columns)};
    AddPiece(field, "Games|slab", {place.x, place.y, slab.x, slab.y});
  }
  AddPiece(field, "Games|frame", cells.Grown(0.24f));
}

void AddFloor(const Room& room, const Rect& floor, const std::vector<Rect>& blocks, const Land& land, Object& look) {
  const uint32_t seed = uint32_t(room.roomId);
  SpriteField& ground = AddField(look, "ground", kGroundOrder);
  AddGround(ground, floor, seed, land.ground);
  AddVerge(ground, floor, blocks, land, seed);
  if (land.around.wall > 0) {  // what sticks out would lie beyond the walls
    const Rect walled = floor.Grown(land.around.wall);
    std::erase_if(ground.pieces, [&](const auto& piece) {
      return !walled.Contains(piece.area.Min()) || !walled.Contains(piece.area.Max());
    });
  }
  AddMiddle(look, floor, blocks, land);
  if (const auto& road = room.asset.road) {
    const float hidden = look.GetApp().assets.LoadSprite(land.wall.front).Size().y * kHidden;
    AddSlabs(AddField(look, "road", kGroundOrder + 2), ToScene(room.Placed(road->cells)), hidden);
  }
  for (const FloorTextAsset& text : room.asset.texts) {
    const Sprite words = look.GetApp().assets.LoadSprite(Utility::GetLangValueByLine(text.picture));
    AddField(look, "text", kGroundOrder + 3, ToScene(room.Placed(text.place)))
        .pieces.push_back({words, words.Bounds()});
  }
}

// What stands free is a pillar.
void AddWalls(const Room& room, const FloorPlan& plan, const Land& land, Object& look) {
  for (const Box& wall : room.WallBounds()) {
    const Rect box = ToScene(wall);
    const bool touchesOthers = std::ranges::count_if(plan.walls, [&](const Rect& other) {
                                 return !IsEmpty(box.Grown(kRim).Intersection(other));
                               }) > 1;
    Object& block = AddBlock(look, "wall", box, touchesOthers ? land.wall : land.pillar, plan,
                             touchesOthers ? land.around.wall : 0);
    if (touchesOthers) AddHangings(look, block, box, land, plan);
  }
}

void AddWay(const Room& room, const RoomCross& door, const std::vector<Rect>& blocks, const FloorPlan& plan,
            const Land& land, Object& look) {
  const Rect floor = ToScene(room.RenderBounds()), way = WayThrough(room, *door.asset);
  const Vec2f middle = way.Center(),
              end{std::clamp(middle.x, floor.x, floor.Max().x), std::clamp(middle.y, floor.y, floor.Max().y)};
  SpriteField& path = AddField(look, "way", kGroundOrder + 1);
  if (!land.track.empty()) AddTrack(path, end, floor.Center(), blocks, land);
  AddPiece(path, land.way, way, Renderer::Fill::Tile);
  if (door.asset->gate == Box()) return;
  AddBlock(look, door.crossId(), ToScene(room.Placed(door.asset->gate)), kGate, plan).SetActive(!door.isGateOpen);
}

void BuildRoomLook(const Room& room, const FloorPlan& plan, const Land& land, Object& parent) {
  Object& look = parent.NewChild("Room" + std::to_string(room.roomId));
  std::vector<Rect> blocks;
  for (const auto& bounds : {room.WallBounds(), room.LowBounds()}) {
    for (const Box& block : bounds) blocks.push_back(ToScene(block));
  }
  AddFloor(room, ToScene(room.RenderBounds()), blocks, land, look);
  AddWalls(room, plan, land, look);
  std::vector<Rect> shaded;
  AddShadows(look, room.WallBounds(), kWallShadow, shaded, plan);
  AddLow(look, room, land, plan, shaded);
  for (std::size_t i = 0; i < room.asset.props.size(); ++i) {
    AddProp(look, "prop" + std::to_string(i), room, room.asset.props[i], land);
  }
  ForEachWay(room, [&](const RoomCross& door) { AddWay(room, door, blocks, plan, land, look); });
}
}  // namespace

void BuildRoomLooks(const Map& map, const Color& light, Object& parent) {
  const FloorPlan plan = PlanOf(map);
  std::map<std::string, Land> lands;
  const auto landAt = [&](const std::string& path) -> const Land& {
    const auto [found, isNew] = lands.try_emplace(path);
    if (isNew) found->second = LoadLand(parent.GetApp(), path);
    return found->second;
  };
  for (const auto& room : map.roomList()) {
    if (room->asset.look.empty()) {
      BuildRoomLook(*room, plan, landAt(LandOf(*room)), parent);
    } else {
      ResourceManager::Instance().CreateNewObj(room->asset.look).SetParent(&parent, false);
    }
  }
  if (plan.floors.empty()) return;
  for (const auto& room : map.roomList()) {
    for (const RoomCross& exit : room->allOutCrossDic()) {
      const Room* next = exit.enable ? map.GetRoom(exit.otherRoomId) : nullptr;
      if (next && LandOf(*next) != LandOf(*room)) AddSeam(*room, *exit.asset, plan, parent);
    }
  }
  const Land& around = landAt(LandOf(*map.roomList().front()));
  AddSurroundings(plan, around, parent);
  const Color shade = light * Color::Parse(around.light).value_or(Color{});
  for (SpriteField* field : parent.GetInChildren<SpriteField>(true)) field->color = field->color * shade;
}

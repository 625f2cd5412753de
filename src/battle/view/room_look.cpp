#include "battle/view/room_look.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "base/random.h"
#include "battle/map/map.h"
#include "battle/map/room.h"
#include "battle/view/land.h"
#include "battle/view/motes.h"
#include "battle/view/scene_point.h"
#include "config/tables/destructiblepic.h"
#include "config/text_reference.h"
#include "core/resource_manager.h"
#include "engine/app.h"
#include "engine/visual.h"

namespace {
constexpr int kAroundOrder = -40, kGroundOrder = -20, kBeyondOrder = -16, kShadowOrder = -10;
constexpr float kHidden = 0.15f, kRim = 0.05f, kWallShadow = 0.4f, kHedgeShadow = 0.25f;
constexpr float kMargin = 9;  // of what is seen around all rooms
const BlockLook kGate{"World|gateTop", "World|gateFront"}, kRidge{"World|ridgeTop", "World|ridgeFront"};

// What the rooms are made of, as rectangles without height.
struct Plan {
  std::vector<Rect> floors, walls;
  std::vector<Rect> open;  // the floors where no wall stands
};

// Looks the same whenever the same map is entered.
class Scatter {
 public:
  explicit Scatter(App& app, uint32_t seed) : app_(app), random_(seed) {}

  float Share() { return float(random_.Range(0, 1000)) / 1000; }
  Vec2f PointIn(const Rect& area) { return area.Min() + area.Size() * Vec2f{Share(), Share()}; }
  Vec2f Near(Vec2f place, float by) { return place + Vec2f{Share() - 0.5f, Share() - 0.5f} * (2 * by); }
  SpriteField::Piece One(std::span<const std::string> of, Vec2f place) {
    const Sprite sprite = app_.assets.LoadSprite(of[size_t(random_.Range(0, int(of.size())))]);
    Rect area = sprite.Bounds();
    area.x += place.x;
    area.y += place.y;
    return {sprite, area};
  }

 private:
  App& app_;
  Random random_;
};

SpriteField& AddField(Object& parent, std::string_view name, int order, Vec2f place = {}) {
  Object& object = parent.NewChild(name);
  object.SetLocalPosition(place);
  auto& field = object.Add<SpriteField>();
  field.order = order;
  return field;
}

void AddPiece(SpriteField& field, std::string_view sprite, const Rect& area,
              Renderer::Fill fill = Renderer::Fill::Stretch) {
  field.pieces.push_back({field.GetApp().assets.LoadSprite(sprite), area, fill});
}

void AddGround(SpriteField& field, const Rect& area, uint32_t seed, const Ground& ground) {
  AddPiece(field, ground.picture, area, ground.isTiled ? Renderer::Fill::Tile : Renderer::Fill::Stretch);
  AddGrowth(field, area, seed, ground);
}

bool IsEmpty(const Rect& area) { return area.width <= 0 || area.height <= 0; }

// Takes a rectangle out of others; what is left of them are rectangles again.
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

// The parts that lie on a floor, where no wall stands.
std::vector<Rect> OpenParts(const Rect& area, const Plan& plan) {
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

// Where a wall's top is seen: all of it, or what lies near a floor if the land is seen behind it.
std::vector<Rect> TopsOf(const Rect& top, float height, const Plan& plan, float breadth) {
  if (breadth <= 0) return {top};
  std::vector<Rect> behind{top}, tops{top};
  for (const Rect& open : plan.open) {
    CutOut(behind, Rect::Between(open.Min() - Vec2f{breadth, breadth}, open.Max() + Vec2f{breadth, breadth + height}));
  }
  for (const Rect& hidden : behind) CutOut(tops, hidden);
  return tops;
}

// It hides who stands behind it, not who stands beside it: what counts is where its back is.
Object& AddBlock(Object& room, std::string_view name, const Rect& box, const BlockLook& look, const Plan& plan,
                 float breadth = 0) {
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

// They fall to the right and towards the player. Where walls meet, the ground isn't darker.
void AddShadows(Object& room, const List<Box>& blocks, float length, std::vector<Rect>& shaded, const Plan& plan) {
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
}

// From the gap in the wall to where the next room's way begins.
Rect WayThrough(const Room& room, const DoorAsset& door) {
  Vec2f min = ToScene(room.Placed(door.point)), max = min;
  for (const Box& gap : door.plug) {
    const Rect area = ToScene(room.Placed(gap));
    min = {std::min(min.x, area.Min().x), std::min(min.y, area.Min().y)};
    max = {std::max(max.x, area.Max().x), std::max(max.y, area.Max().y)};
  }
  return Rect::Between(min, max);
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

template <class Action>
void ForEachWay(const Room& room, Action action) {
  for (const auto* doors : {&room.allInCrossDic(), &room.allOutCrossDic()}) {
    for (const RoomCross& door : *doors) {
      if (door.enable) action(door);
    }
  }
}

Plan PlanOf(const Map& map) {
  Plan plan;
  for (const auto& room : map.roomList()) {
    if (!room->asset.look.empty()) continue;
    plan.floors.push_back(ToScene(room->RenderBounds()));
    ForEachWay(*room, [&](const RoomCross& door) { plan.floors.push_back(WayThrough(*room, *door.asset)); });
    for (const Box& wall : room->WallBounds()) plan.walls.push_back(ToScene(wall));
  }
  plan.open = plan.floors;
  for (const Rect& wall : plan.walls) CutOut(plan.open, wall);
  return plan;
}

// On its front, one every few steps.
void AddHangings(Object& room, Object& wall, const Rect& box, const Land& land, const Plan& plan) {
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

void AddGlints(Object& parent, const std::vector<Rect>& waters, const Growth& glints) {
  if (glints.of.empty()) return;
  auto& motes = parent.NewChild("glints").Add<Motes>();
  motes.order = kBeyondOrder + 2;
  Scatter scatter(parent.GetApp(), uint32_t(waters.size()));
  for (const Rect& water : waters) {
    const Rect inner = water.Grown(-0.25f);
    for (int i = 0; !IsEmpty(inner) && i < int(water.width * water.height * glints.perUnit + 0.5f); ++i) {
      const Vec2f place = scatter.PointIn(inner);
      motes.motes.push_back({scatter.One(glints.of, place).sprite, place, scatter.Share()});
    }
  }
}

void AddWaves(SpriteField& water, const Rect& area, const Growth& waves) {
  Scatter scatter(water.GetApp(), uint32_t(std::abs(area.x * 10 + area.y)));
  for (int i = 0; i < int(area.width * area.height * waves.perUnit); ++i) {
    const SpriteField::Piece wave = scatter.One(waves.of, scatter.PointIn(area));
    if (area.Contains(wave.area.Min()) && area.Contains(wave.area.Max())) water.pieces.push_back(wave);
  }
}

// The edge of a pool: it swings in and out, so that none is a rectangle.
std::vector<Vec2f> EdgeOf(const Rect& pool) {
  constexpr float kEvery = 0.16f, kSwing = 0.09f;
  const Vec2f min = pool.Min(), max = pool.Max(), corners[] = {min, {max.x, min.y}, max, {min.x, max.y}, min};
  std::vector<Vec2f> edge;
  for (std::size_t side = 0; side < 4; ++side) {
    const Vec2f from = corners[side], to = corners[side + 1], along = (to - from).Normalized(), out{along.y, -along.x};
    const int count = std::max(int((to - from).Length() / kEvery), 1);
    for (int i = 0; i < count; ++i) {
      const Vec2f place = Mix(from, to, float(i) / float(count));
      const float way = place.x + place.y + min.x + min.y;
      edge.push_back(place + out * (kSwing * (std::sin(way * 2.1f) + std::sin(way * 3.7f + 1) * 0.6f)));
    }
  }
  return edge;
}

// Drops along its edge run into each other, in one colour after the other. The last ones are water already.
void AddPool(Object& look, const Rect& area, const Land& land) {
  constexpr float kDrop = 0.35f, kShore = 0.055f;
  const Rect inner = area.Grown(-kDrop);
  const std::vector<Vec2f> edge = EdgeOf(inner);
  float layer = 0;
  for (const std::string& colour : land.shores) {
    SpriteField& shore = AddField(look, &colour == &land.shores.back() ? "water" : "shore", kGroundOrder + 3);
    shore.color = Color::Parse(colour).value_or(Color{});
    shore.above = layer++;
    const float size = kDrop + kShore * (float(land.shores.size()) - layer);
    for (const Vec2f place : edge) AddPiece(shore, "World|drop", Rect{place.x, place.y, 0, 0}.Grown(size));
  }
  SpriteField& water = AddField(look, "water", kGroundOrder + 3);
  water.above = layer;
  AddPiece(water, land.low.top, inner, Renderer::Fill::Tile);
  AddWaves(water, inner, land.waves);
}

void AddBasin(Object& look, const Rect& area, const Land& land) {
  SpriteField& water = AddField(look, "water", kGroundOrder + 3);
  AddPiece(water, land.low.top, area, Renderer::Fill::Tile);
  AddWaves(water, area, land.waves);
  if (land.bank.empty()) return;
  SpriteField& bank = AddField(look, "bank", kGroundOrder + 3);
  bank.above = 1;
  AddPiece(bank, land.bank, area.Grown(kRim * 2));
}

// In rows of one unit, each in its own place: whoever stands at its side has the nearer ones over his feet.
void AddHedge(Object& look, const Rect& box, const BlockLook& hedge, const Plan& plan) {
  constexpr float kFar = 100;
  Object& whole = AddBlock(look, "low", box, hedge, plan);
  const Vec2f corner = whole.LocalPosition().Flat();
  const int rows = std::max(int(box.height + 0.5f), 1);
  for (int row = 0; row < rows; ++row) {
    const float low = row == 0 ? box.y - kFar : box.y + float(row);
    const float high = row == rows - 1 ? box.Max().y + kFar : box.y + float(row + 1);
    const Vec2f place{box.x, box.y + float(row) + 0.5f};
    SpriteField& field = AddField(look, "low", 0, place);
    field.layer = SortingLayer::Actor;
    for (SpriteField::Piece piece : whole.Get<SpriteField>()->pieces) {
      const Vec2f shift = corner - place;
      piece.area = {piece.area.x + shift.x, piece.area.y + shift.y, piece.area.width, piece.area.height};
      piece.area = piece.area.Intersection({-kFar, low - place.y, 2 * kFar, high - low});
      if (!IsEmpty(piece.area)) field.pieces.push_back(piece);
    }
  }
  whole.Destroy();
}

// Low blocks: what stands there, or water, over which shots pass, too.
void AddLow(Object& look, const Room& room, const Land& land, const Plan& plan, std::vector<Rect>& shaded) {
  std::vector<Rect> waters;
  for (const Box& low : room.LowBounds()) {
    const Rect area = ToScene(low);
    if (!land.low.front.empty()) {
      AddHedge(look, area, land.low, plan);
      continue;
    }
    land.shores.empty() ? AddBasin(look, area, land) : AddPool(look, area, land);
    waters.push_back(area);
  }
  AddGlints(look, waters, land.glints);
  if (waters.empty()) AddShadows(look, room.LowBounds(), kHedgeShadow, shaded, plan);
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

void BuildRoomLook(const Room& room, const Plan& plan, const Land& land, Object& parent) {
  Object& look = parent.NewChild("Room" + std::to_string(room.roomId));
  const Rect floor = ToScene(room.RenderBounds());
  std::vector<Rect> blocks;
  for (const auto& bounds : {room.WallBounds(), room.LowBounds()}) {
    for (const Box& block : bounds) blocks.push_back(ToScene(block));
  }
  SpriteField& ground = AddField(look, "ground", kGroundOrder);
  AddGround(ground, floor, uint32_t(room.roomId), land.ground);
  AddVerge(ground, floor, blocks, land, uint32_t(room.roomId));
  if (land.around.wall > 0) {  // what sticks out would lie beyond the walls
    const Rect walled = floor.Grown(land.around.wall);
    std::erase_if(ground.pieces, [&](const auto& piece) {
      return !walled.Contains(piece.area.Min()) || !walled.Contains(piece.area.Max());
    });
  }
  AddMiddle(look, floor, blocks, land);
  for (const Box& wall : room.WallBounds()) {
    const Rect box = ToScene(wall);
    const bool touchesOthers = std::ranges::count_if(plan.walls, [&](const Rect& other) {
                                 return !IsEmpty(box.Grown(kRim).Intersection(other));
                               }) > 1;
    Object& block = AddBlock(look, "wall", box, touchesOthers ? land.wall : land.pillar, plan,
                             touchesOthers ? land.around.wall : 0);
    if (touchesOthers) AddHangings(look, block, box, land, plan);
  }
  if (const auto& road = room.asset.road) {
    const float hidden = look.GetApp().assets.LoadSprite(land.wall.front).Size().y * kHidden;
    AddSlabs(AddField(look, "road", kGroundOrder + 2), ToScene(room.Placed(road->cells)), hidden);
  }
  for (const FloorTextAsset& text : room.asset.texts) {
    const Sprite words = look.GetApp().assets.LoadSprite(Utility::GetLangValueByLine(text.picture));
    AddField(look, "text", kGroundOrder + 3, ToScene(room.Placed(text.place)))
        .pieces.push_back({words, words.Bounds()});
  }
  std::vector<Rect> shaded;
  AddShadows(look, room.WallBounds(), kWallShadow, shaded, plan);
  AddLow(look, room, land, plan, shaded);
  for (std::size_t i = 0; i < room.asset.props.size(); ++i) {
    AddProp(look, "prop" + std::to_string(i), room, room.asset.props[i], land);
  }
  ForEachWay(room, [&](const RoomCross& door) {
    const Rect way = WayThrough(room, *door.asset);
    SpriteField& path = AddField(look, "way", kGroundOrder + 1);
    const Vec2f middle = way.Center(),
                end{std::clamp(middle.x, floor.x, floor.Max().x), std::clamp(middle.y, floor.y, floor.Max().y)};
    if (!land.track.empty()) AddTrack(path, end, floor.Center(), blocks, land);
    AddPiece(path, land.way, way, Renderer::Fill::Tile);
    if (door.asset->gate == Box()) return;
    AddBlock(look, door.crossId(), ToScene(room.Placed(door.asset->gate)), kGate, plan).SetActive(!door.isGateOpen);
  });
}

// Where two lands meet, a ridge of stone runs through the walls and a threshold through the way, so that neither ends
// in a bare line.
void AddSeam(const Room& room, const DoorAsset& door, const Plan& plan, Object& parent) {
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

Rect AllOf(const Plan& plan) {
  Rect all = plan.floors.front();
  for (const Rect& floor : plan.floors) {
    all = Rect::Between({std::min(all.x, floor.x), std::min(all.y, floor.y)},
                        {std::max(all.Max().x, floor.Max().x), std::max(all.Max().y, floor.Max().y)});
  }
  return all.Grown(kMargin);
}

// Where walls are only as broad as they have to be, the land is seen behind them.
struct Outline {
  std::vector<Rect> tops, behind;
};

Outline OutlineOf(const Plan& plan, float height, float breadth) {
  Outline outline;
  for (const Rect& wall : plan.walls) {
    const Rect top{wall.x, wall.y, wall.width, wall.height + height * kHidden};
    const std::vector<Rect> seen = TopsOf(top, height, plan, breadth);
    std::vector<Rect> rest{top};
    for (const Rect& part : seen) CutOut(rest, part);
    outline.tops.insert(outline.tops.end(), seen.begin(), seen.end());
    outline.behind.insert(outline.behind.end(), rest.begin(), rest.end());
  }
  for (const Rect& open : plan.open) CutOut(outline.behind, open);
  return outline;
}

// Lines along the walls' outer sides, and their feet where these face the player.
void AddEdges(SpriteField& field, const Outline& outline, const Surroundings& around) {
  constexpr float kBreadth = 0.12f;
  float breadth = kBreadth * float(around.edge.size());
  for (const std::string& edge : around.edge) {
    for (const Rect& part : outline.behind) {
      for (const Rect& top : outline.tops) {
        if (const Rect line = top.Grown(breadth).Intersection(part); !IsEmpty(line)) AddPiece(field, edge, line);
      }
    }
    breadth -= kBreadth;
  }
  const float depth = field.GetApp().assets.LoadSprite(around.foot).Size().y;
  for (const Rect& part : outline.behind) {
    for (const Rect& top : outline.tops) {
      const Rect foot = Rect{top.x, top.y - depth, top.width, depth}.Intersection(part);
      if (foot.height > depth * 0.9f) AddPiece(field, around.foot, foot, Renderer::Fill::Tile);
    }
  }
}

// Gives the walls' tops, on which things can stand.
std::vector<Rect> AddBeyond(const Plan& plan, const Land& land, Object& parent) {
  const float height = parent.GetApp().assets.LoadSprite(land.wall.front).Size().y;
  Outline outline = OutlineOf(plan, height, land.around.wall);
  AddGround(AddField(parent, "around", kAroundOrder), AllOf(plan), 1, land.around.ground);
  SpriteField& beyond = AddField(parent, "beyond", kBeyondOrder);
  for (const Rect& part : outline.behind) {
    for (const Rect& floor : plan.floors) {  // it lies below the corners that are no part of a room, too
      const Rect corner = part.Intersection(floor);
      if (!IsEmpty(corner)) AddPiece(beyond, land.around.ground.picture, corner);
    }
  }
  AddEdges(beyond, outline, land.around);
  AddGlints(parent, outline.behind, land.glints);
  for (const Rect& open : plan.open) CutOut(outline.tops, {open.x, open.Max().y, open.width, height});  // fronts
  return outline.tops;
}

// They hide neither a floor nor the front behind it, before which heads are seen.
void AddThingsOnWalls(const Plan& plan, const Land& land, const std::vector<Rect>& tops, Scatter& scatter,
                      Object& parent) {
  constexpr float kTriesPerUnit = 8, kApart = 0.6f;
  const float height = parent.GetApp().assets.LoadSprite(land.wall.front).Size().y;
  std::vector<Rect> kept = plan.open;
  for (Rect& open : kept) open.height += height;
  SpriteField& onWalls = AddField(parent, "onWalls", 1);
  onWalls.layer = SortingLayer::Actor;
  std::vector<Vec2f> places;
  for (const Rect& top : tops) {
    for (int i = 0; i < int(top.width * top.height * kTriesPerUnit); ++i) {
      const Vec2f place = scatter.PointIn(top);
      const SpriteField::Piece thing = scatter.One(land.around.onWall, place);
      const bool isFree = std::ranges::none_of(places, [&](Vec2f p) { return (p - place).Length() < kApart; });
      if (!isFree || Meets(thing.area, kept)) continue;
      places.push_back(place);
      onWalls.pieces.push_back(thing);
    }
  }
  std::ranges::stable_sort(onWalls.pieces, std::greater(), [](const auto& piece) { return piece.area.y; });
}

// Things stand wherever they hide no floor.
void AddThings(const Plan& plan, const Land& land, const std::vector<Rect>& tops, Object& parent) {
  constexpr float kAcross = 1.9f, kDown = 1.3f, kWallHeight = 1;
  const Rect all = AllOf(plan);
  SpriteField& things = AddField(parent, "things", 1);
  things.layer = SortingLayer::Actor;
  things.color = Color::Parse(land.around.colour).value_or(Color{});
  Scatter scatter(parent.GetApp(), 1);
  for (float y = all.Max().y; y > all.y; y -= kDown) {
    for (float x = all.x; x < all.Max().x; x += kAcross) {
      const SpriteField::Piece thing = scatter.One(land.around.things, scatter.PointIn({x, y, kAcross, kDown}));
      const Rect& area = thing.area;
      const Rect hidden{area.x, area.y - kWallHeight, area.width, area.height + kWallHeight};
      if (!Meets(hidden, plan.open) && !Meets(area, tops)) things.pieces.push_back(thing);
    }
  }
  AddThingsOnWalls(plan, land, tops, scatter, parent);
}
}  // namespace

void AddGrowth(SpriteField& field, const Rect& area, uint32_t seed, const Ground& ground) {
  Scatter scatter(field.GetApp(), seed);
  const float size = area.width * area.height;
  for (const Growth& growth : ground.growth) {
    for (int i = 0; i < int(size * growth.perUnit); ++i) {
      if (!growth.inClumps) {
        field.pieces.push_back(scatter.One(growth.of, scatter.PointIn(area)));
        if (growth.larger > 0) {
          Rect& grown = field.pieces.back().area;
          grown = grown.Grown(scatter.Share() * growth.larger);
        }
        continue;
      }
      const Vec2f middle = scatter.PointIn(area.Grown(-1));
      const std::string& kind = growth.of[std::size_t(scatter.Share() * float(growth.of.size()))];
      for (int left = 2 + int(scatter.Share() * 3); left > 0; --left) {
        field.pieces.push_back(scatter.One(std::span(&kind, 1), scatter.Near(middle, 0.8f)));
      }
    }
  }
}

void AddWeather(const Weather& weather, Object& parent) {
  if (weather.count <= 0) return;
  auto& motes = parent.NewChild("weather").Add<Motes>();
  motes.layer = SortingLayer::Effect;
  motes.isWeather = true;
  motes.speed = {weather.across, weather.up};
  motes.sway = weather.sway;
  Scatter scatter(parent.GetApp(), 1);
  for (int i = 0; i < weather.count; ++i) {
    const Vec2f place = scatter.PointIn({0, 0, 100, 100});
    motes.motes.push_back({scatter.One(weather.of, place).sprite, place, scatter.Share()});
  }
}

void BuildRoomLooks(const Map& map, const Color& light, Object& parent) {
  const Plan plan = PlanOf(map);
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
  std::vector<Rect> tops;
  if (around.around.wall > 0) tops = AddBeyond(plan, around, parent);
  AddThings(plan, around, tops, parent);
  AddWeather(around.weather, parent);
  const Color shade = light * Color::Parse(around.light).value_or(Color{});
  for (SpriteField* field : parent.GetInChildren<SpriteField>(true)) field->color = field->color * shade;
}

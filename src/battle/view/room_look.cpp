#include "battle/view/room_look.h"

#include <algorithm>
#include <array>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "base/random.h"
#include "battle/map/map.h"
#include "battle/map/room.h"
#include "battle/view/scene_point.h"
#include "config/tables/destructiblepic.h"
#include "config/tables/room.h"
#include "core/resource_manager.h"
#include "engine/app.h"
#include "engine/visual.h"

namespace {
constexpr int kGroundOrder = -20, kShadowOrder = -10;

// What the rooms are made of, as rectangles without height.
struct Plan {
  std::vector<Rect> floors, walls;
};

// The front is as high as its picture, and the top hides a part of that height behind it.
struct BlockLook {
  const char *top, *front;
};
constexpr BlockLook kWall{"World|wallTop", "World|wallFront"}, kPillar{"World|pillarTop", "World|wallFront"},
    kHedge{"World|hedgeTop", "World|hedgeFront"}, kGate{"World|gateTop", "World|gateFront"};
constexpr BlockLook kBricks{"World|brickTop", "World|brickFront"}, kCrystal{"World|crystalTop", "World|crystalFront"};
constexpr const char* kTorch = "World|torch";
constexpr float kHidden = 0.4f, kRim = 0.05f, kWallShadow = 0.4f, kHedgeShadow = 0.25f;

// More of one kind by naming it more often.
constexpr std::array kPatches{"World|patch1", "World|patch2", "World|patch3"};
constexpr std::array kGrowth{"World|tuft1",  "World|tuft1",   "World|tuft1",   "World|tuft2",  "World|tuft2",
                             "World|clover", "World|pebbles", "World|flower1", "World|flower2"};
constexpr std::array kClumps{"World|bed1",  "World|bed2",   "World|tall1", "World|tall1",
                             "World|tall2", "World|stones", "World|fern",  "World|litter"};
constexpr std::array kRubble{"World|pebbles", "World|pebbles", "World|crack", "World|crack", "World|puddle"};
constexpr std::array kFrost{"World|crack", "World|drift", "World|drift", "World|pebbles"};
constexpr std::array kLights{"World|sun"};
// Along walls it is thicker.
constexpr std::array kMeadowVerge{"World|tall1", "World|tall1", "World|tall2", "World|tall2",     "World|fern",
                                  "World|fern",  "World|bed1",  "World|bed2",  "World|mushrooms", "World|stones"};
constexpr std::array kCellarVerge{"World|moss1",  "World|moss1", "World|rubble",
                                  "World|rubble", "World|bones", "World|pebbles"};
constexpr std::array kHallVerge{"World|shavings"};
constexpr std::array kIceVerge{"World|heap", "World|heap", "World|crystals", "World|drift"};
constexpr std::array kWood{"World|pine", "World|pine", "World|tree", "World|tree", "World|bush", "World|rock"};

// What a room is made of. Water lies where others have hedges: shots pass over it, too.
struct Theme {
  const char* floor;  // a tile; none: a meadow
  std::span<const char* const> growth, verge;
  BlockLook wall, pillar;
  bool hasWater;
  const char* hanging;      // on walls that face the player
  const char *way, *track;  // from room to room, and on from there; none: nothing is trodden
  const char* middle;       // of a room with space for it
};
constexpr Theme kMeadow{.growth = {},
                        .verge = kMeadowVerge,
                        .wall = kWall,
                        .pillar = kPillar,
                        .hanging = "World|ivy",
                        .way = "World|dirt1",
                        .track = "World|track1",
                        .middle = "World|circle"};
constexpr Theme kCellar{.floor = "World|stone1",
                        .growth = kRubble,
                        .verge = kCellarVerge,
                        .wall = kBricks,
                        .pillar = kBricks,
                        .hasWater = true,
                        .hanging = kTorch,
                        .way = "World|dirt1"};
constexpr Theme kHall{.floor = "World|wood1",
                      .verge = kHallVerge,
                      .wall = kBricks,
                      .pillar = kBricks,
                      .hanging = "World|banner",
                      .way = "World|dirt1",
                      .middle = "World|carpet"};
constexpr Theme kIce{.floor = "World|ice1",
                     .growth = kFrost,
                     .verge = kIceVerge,
                     .wall = kCrystal,
                     .pillar = kCrystal,
                     .hasWater = true,
                     .hanging = "World|icicles",
                     .way = "World|snow1",
                     .track = "World|track2"};

const Theme& ThemeOf(const Room& room, int mapId) {
  constexpr int kFrozenMap = 1005;
  constexpr std::pair<std::string_view, const Theme*> kRooms[] = {{"Cellar", &kCellar}, {"Hall", &kHall}};
  const auto row = room.roomTplData();
  for (const auto& [name, theme] : kRooms) {
    if (row && row->prefabRoomName == name) return *theme;
  }
  return mapId == kFrozenMap ? kIce : kMeadow;
}

// Looks the same whenever the same map is entered.
class Scatter {
 public:
  explicit Scatter(App& app, uint32_t seed) : app_(app), random_(seed) {}

  float Share() { return float(random_.Range(0, 1000)) / 1000; }
  Vec2f PointIn(const Rect& area) { return area.Min() + area.Size() * Vec2f{Share(), Share()}; }
  Vec2f Near(Vec2f place, float by) { return place + Vec2f{Share() - 0.5f, Share() - 0.5f} * (2 * by); }
  SpriteField::Piece One(std::span<const char* const> of, Vec2f place) {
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

void AddPiece(SpriteField& field, const char* sprite, const Rect& area, Renderer::Fill fill = Renderer::Fill::Stretch) {
  field.pieces.push_back({field.GetApp().assets.LoadSprite(sprite), area, fill});
}

void AddGround(Object& parent, const Rect& area, uint32_t seed, const Theme& theme) {
  constexpr float kGrowthPerUnit = 0.25f;
  SpriteField& ground = AddField(parent, "ground", kGroundOrder);
  if (!theme.floor) {
    AddPiece(ground, "World|ground", area);
    return AddGrowth(ground, area, seed);
  }
  AddPiece(ground, theme.floor, area, Renderer::Fill::Tile);
  Scatter scatter(parent.GetApp(), seed);
  for (int i = 0; !theme.growth.empty() && i < int(area.width * area.height * kGrowthPerUnit); ++i) {
    ground.pieces.push_back(scatter.One(theme.growth, scatter.PointIn(area)));
  }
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
void AddVerge(SpriteField& ground, const Rect& floor, const std::vector<Rect>& blocks, const Theme& theme,
              uint32_t seed) {
  constexpr float kStep = 0.5f, kBreadth = 1.15f, kInside = 0.12f;
  Scatter scatter(ground.GetApp(), seed);
  for (float y = floor.Max().y; y > floor.y; y -= kStep) {
    for (float x = floor.x; x < floor.Max().x; x += kStep) {
      const Vec2f place = scatter.PointIn({x, y - kStep, kStep, kStep});
      float distance = kBreadth;
      for (const Rect& block : blocks) distance = std::min(distance, DistanceTo(block, place));
      const bool grows = scatter.Share() > 0.15f + distance / kBreadth;
      const SpriteField::Piece piece = scatter.One(theme.verge, place);
      if (grows && distance > kInside) ground.pieces.push_back(piece);
    }
  }
}

// Where everybody walks: from a door to the middle of the room.
void AddTrack(SpriteField& path, Vec2f from, Vec2f to, const std::vector<Rect>& blocks, const Theme& theme) {
  constexpr float kStep = 0.55f, kAside = 0.22f, kClear = 0.8f;
  Scatter scatter(path.GetApp(), uint32_t(std::abs(from.x * 10 + from.y)));
  const float length = (to - from).Length();
  for (float way = 0; way < length; way += kStep) {
    const Vec2f place = scatter.Near(Mix(from, to, way / length), kAside);
    const bool isClear =
        std::ranges::none_of(blocks, [&](const Rect& block) { return DistanceTo(block, place) < kClear; });
    if (isClear) path.pieces.push_back(scatter.One(std::span(&theme.track, 1), place));
  }
}

// It hides who stands behind it, not who stands beside it: what counts is where its back is.
Object& AddBlock(Object& room, std::string_view name, const Rect& box, const BlockLook& look, const Plan& plan) {
  const Vec2f place{box.x, box.Max().y};
  SpriteField& block = AddField(room, name, 0, place);
  block.layer = SortingLayer::Actor;
  const auto add = [&](const char* sprite, const Rect& area, Renderer::Fill fill) {
    AddPiece(block, sprite, {area.x - place.x, area.y - place.y, area.width, area.height}, fill);
  };
  const auto addRim = [&](const Rect& area) { add("World|rim", area, Renderer::Fill::Stretch); };
  const float height = room.GetApp().assets.LoadSprite(look.front).Size().y, raised = height * kHidden;
  add(look.top, {box.x, box.y, box.width, box.height + raised}, Renderer::Fill::Tile);
  for (const Rect& open : OpenParts({box.x, box.y - kRim, box.width, kRim}, plan)) {
    add(look.front, {open.x, box.y, open.width, height}, Renderer::Fill::Tile);
  }
  for (const Rect& open : OpenParts({box.x - kRim, box.y, kRim, box.height}, plan)) {
    addRim({box.x, open.y, kRim, open.height + raised});
  }
  for (const Rect& open : OpenParts({box.Max().x, box.y, kRim, box.height}, plan)) {
    addRim({box.Max().x - kRim, open.y, kRim, open.height + raised});
  }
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
    std::vector<Rect> parts;
    for (const Rect& floor : plan.floors) parts.push_back(shadow.Intersection(floor));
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

void AddProp(Object& parent, std::string_view name, const Room& room, const PropAsset& prop) {
  const auto row = GetConfigDic<DestructiblepicData>().Find(prop.row);
  const Rect area = ToScene(room.Placed(prop.box));
  Object& object = parent.NewChild(name);
  object.SetLocalPosition({area.Center().x, area.Min().y});
  auto& picture = object.Add<SpriteRenderer>();
  picture.sprite = parent.GetApp().assets.LoadSprite(row ? row->atlasName : "World|crate");
  picture.layer = SortingLayer::Actor;
  picture.above = -area.height;  // here too it's the back that counts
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
  return plan;
}

// On its front, one every few steps. Torches light the floor before them.
void AddHangings(Object& room, Object& wall, const Rect& box, const char* hanging, const Plan& plan) {
  constexpr float kEvery = 2.7f, kAside = 0.5f, kHeight = 0.48f;
  SpriteField& field = *wall.Get<SpriteField>();
  const Vec2f origin = wall.LocalPosition().Flat();
  Scatter scatter(room.GetApp(), uint32_t(std::abs(box.x * 10 + box.y)));
  for (const Rect& open : OpenParts({box.x, box.y - kRim, box.width, kRim}, plan)) {
    for (float x = open.x + kEvery / 2; x < open.Max().x - kEvery / 4; x += kEvery) {
      const Vec2f place{x + (scatter.Share() - 0.5f) * 2 * kAside, box.y + kHeight};
      field.pieces.push_back(scatter.One(std::span(&hanging, 1), place - origin));
      if (hanging == kTorch)
        room.GetApp().scenes.Instantiate("Common/Effect/TorchLight", &room).SetLocalPosition(place);
    }
  }
}

void BuildRoomLook(const Room& room, const Plan& plan, const Theme& theme, Object& parent) {
  Object& look = parent.NewChild("Room" + std::to_string(room.roomId));
  const Rect floor = ToScene(room.RenderBounds());
  std::vector<Rect> blocks;
  for (const auto& bounds : {room.WallBounds(), room.LowBounds()}) {
    for (const Box& block : bounds) blocks.push_back(ToScene(block));
  }
  AddGround(look, floor, uint32_t(room.roomId), theme);
  AddVerge(*look.Find("ground")->Get<SpriteField>(), floor, blocks, theme, uint32_t(room.roomId));
  if (constexpr float kGreat = 20; theme.middle && floor.width > kGreat) {
    const Sprite middle = look.GetApp().assets.LoadSprite(theme.middle);
    AddField(look, "middle", kGroundOrder + 2, floor.Center()).pieces.push_back({middle, middle.Bounds()});
  }
  for (const Box& wall : room.WallBounds()) {
    const Rect box = ToScene(wall);
    const bool touchesOthers = std::ranges::count_if(plan.walls, [&](const Rect& other) {
                                 return !IsEmpty(box.Grown(kRim).Intersection(other));
                               }) > 1;
    Object& block = AddBlock(look, "wall", box, touchesOthers ? theme.wall : theme.pillar, plan);
    if (touchesOthers) AddHangings(look, block, box, theme.hanging, plan);
  }
  SpriteField& water = AddField(look, "water", kGroundOrder + 1);
  for (const Box& low : room.LowBounds()) {
    if (theme.hasWater) {
      AddPiece(water, "World|shore", ToScene(low).Grown(kRim * 2));
      AddPiece(water, "World|water1", ToScene(low), Renderer::Fill::Tile);
    } else {
      AddBlock(look, "low", ToScene(low), kHedge, plan);
    }
  }
  if (const auto& road = room.asset.road) {
    SpriteField& slabs = AddField(look, "road", kGroundOrder + 2);
    AddPiece(slabs, "Games|slab", ToScene(room.Placed(road->cells)), Renderer::Fill::Tile);
  }
  std::vector<Rect> shaded;
  AddShadows(look, room.WallBounds(), kWallShadow, shaded, plan);
  if (!theme.hasWater) AddShadows(look, room.LowBounds(), kHedgeShadow, shaded, plan);
  for (std::size_t i = 0; i < room.asset.props.size(); ++i) {
    AddProp(look, "prop" + std::to_string(i), room, room.asset.props[i]);
  }
  ForEachWay(room, [&](const RoomCross& door) {
    const Rect way = WayThrough(room, *door.asset);
    SpriteField& path = AddField(look, "way", kGroundOrder + 1);
    const Vec2f middle = way.Center(),
                end{std::clamp(middle.x, floor.x, floor.Max().x), std::clamp(middle.y, floor.y, floor.Max().y)};
    if (theme.track) AddTrack(path, end, floor.Center(), blocks, theme);
    AddPiece(path, theme.way, way, Renderer::Fill::Tile);
    if (door.asset->gate == Box()) return;
    AddBlock(look, door.crossId(), ToScene(room.Placed(door.asset->gate)), kGate, plan).SetActive(!door.isGateOpen);
  });
}

// Trees stand wherever they hide no floor.
void AddWood(const Plan& plan, Object& parent) {
  constexpr float kMargin = 9, kAcross = 1.9f, kDown = 1.3f, kWallHeight = 1;
  Rect all = plan.floors.front();
  for (const Rect& floor : plan.floors) {
    all = Rect::Between({std::min(all.x, floor.x), std::min(all.y, floor.y)},
                        {std::max(all.Max().x, floor.Max().x), std::max(all.Max().y, floor.Max().y)});
  }
  all = all.Grown(kMargin);
  SpriteField& wood = AddField(parent, "wood", 1);
  wood.layer = SortingLayer::Actor;
  wood.color = Color::Hex(0x7f93a8);
  Scatter scatter(parent.GetApp(), 1);
  for (float y = all.Max().y; y > all.y; y -= kDown) {
    for (float x = all.x; x < all.Max().x; x += kAcross) {
      const SpriteField::Piece tree = scatter.One(kWood, scatter.PointIn({x, y, kAcross, kDown}));
      const Rect& area = tree.area;
      const Rect hidden{area.x, area.y - kWallHeight, area.width, area.height + kWallHeight};
      if (OpenParts(hidden, plan).empty()) wood.pieces.push_back(tree);
    }
  }
}
}  // namespace

void AddGrowth(SpriteField& ground, const Rect& area, uint32_t seed) {
  constexpr float kLightsPerUnit = 0.03f, kPatchesPerUnit = 0.07f, kGrowthPerUnit = 0.4f, kClumpsPerUnit = 0.045f;
  Scatter scatter(ground.GetApp(), seed);
  const float size = area.width * area.height;
  for (int i = 0; i < int(size * kLightsPerUnit); ++i) {
    SpriteField::Piece light = scatter.One(kLights, scatter.PointIn(area));
    light.area = light.area.Grown(scatter.Share() * 0.8f);
    ground.pieces.push_back(light);
  }
  for (int i = 0; i < int(size * kPatchesPerUnit); ++i) {
    ground.pieces.push_back(scatter.One(kPatches, scatter.PointIn(area)));
  }
  for (int i = 0; i < int(size * kGrowthPerUnit); ++i) {
    ground.pieces.push_back(scatter.One(kGrowth, scatter.PointIn(area)));
  }
  for (int i = 0; i < int(size * kClumpsPerUnit); ++i) {
    const Vec2f middle = scatter.PointIn(area.Grown(-1));
    const char* kind = kClumps[std::size_t(scatter.Share() * kClumps.size())];
    for (int left = 2 + int(scatter.Share() * 3); left > 0; --left) {
      ground.pieces.push_back(scatter.One(std::span(&kind, 1), scatter.Near(middle, 0.8f)));
    }
  }
}

void BuildRoomLooks(const Map& map, const Color& light, Object& parent, int mapId) {
  const Plan plan = PlanOf(map);
  for (const auto& room : map.roomList()) {
    if (room->asset.look.empty()) {
      BuildRoomLook(*room, plan, ThemeOf(*room, mapId), parent);
    } else {
      ResourceManager::Instance().CreateNewObj(room->asset.look).SetParent(&parent, false);
    }
  }
  if (!plan.floors.empty()) AddWood(plan, parent);
  for (SpriteField* field : parent.GetInChildren<SpriteField>(true)) field->color = field->color * light;
}

#include "battle/view/surroundings.h"

#include <algorithm>

#include "battle/view/scenery.h"
#include "battle/view/walls.h"

namespace {
constexpr Vec2f kMargin{13, 9};  // of what is seen around all rooms, on the widest display

Rect AllOf(const FloorPlan& plan) {
  Rect all = plan.floors.front();
  for (const Rect& floor : plan.floors) {
    all = Rect::Between({std::min(all.x, floor.x), std::min(all.y, floor.y)},
                        {std::max(all.Max().x, floor.Max().x), std::max(all.Max().y, floor.Max().y)});
  }
  return Rect::Between(Vec2f{all.x, all.y} - kMargin, all.Max() + kMargin);
}

// Where walls are only as broad as they have to be, the land is seen behind them.
struct Outline {
  std::vector<Rect> tops, behind;
};

Outline OutlineOf(const FloorPlan& plan, float height, float breadth) {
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

// Nothing is drawn where floors hide it all: there that would take a fifth of a frame.
void AddAround(const FloorPlan& plan, const Ground& ground, Object& parent) {
  constexpr float kOverlap = 0.05f;  // or a gap could be seen between two parts
  SpriteField& around = AddField(parent, "around", kAroundOrder);
  std::vector<Rect> seen{AllOf(plan)};
  for (const Rect& floor : plan.rooms) CutOut(seen, floor);
  for (const Rect& part : seen) AddPiece(around, ground.picture, part.Grown(kOverlap));
  AddGrowth(around, AllOf(plan), 1, ground);
  std::erase_if(around.pieces, [&](const auto& piece) {
    return std::ranges::any_of(plan.rooms, [&](const Rect& floor) {
      return floor.Contains(piece.area.Min()) && floor.Contains(piece.area.Max());
    });
  });
}

// Gives the walls' tops, on which things can stand.
std::vector<Rect> AddBeyond(const FloorPlan& plan, const Land& land, Object& parent) {
  const float height = parent.GetApp().assets.LoadSprite(land.wall.front).Size().y;
  Outline outline = OutlineOf(plan, height, land.around.wall);
  AddAround(plan, land.around.ground, parent);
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
void AddThingsOnWalls(const FloorPlan& plan, const Land& land, const std::vector<Rect>& tops, Scatter& scatter,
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
void AddThings(const FloorPlan& plan, const Land& land, const std::vector<Rect>& tops, Object& parent) {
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

void AddSurroundings(const FloorPlan& plan, const Land& land, Object& parent) {
  std::vector<Rect> tops;
  if (land.around.wall > 0) tops = AddBeyond(plan, land, parent);
  AddThings(plan, land, tops, parent);
  AddWeather(land.weather, parent);
}

#include "battle/view/low_blocks.h"

#include <algorithm>
#include <cmath>

#include "battle/view/scene_point.h"
#include "battle/view/scenery.h"
#include "battle/view/walls.h"

namespace {
constexpr float kHedgeShadow = 0.25f;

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
void AddHedge(Object& look, const Rect& box, const BlockLook& hedge, const FloorPlan& plan) {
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
}  // namespace

void AddLow(Object& look, const Room& room, const Land& land, const FloorPlan& plan, std::vector<Rect>& shaded) {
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

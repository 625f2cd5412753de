#include "battle/view/scenery.h"

#include "battle/view/motes.h"
#include "battle/view/room_plan.h"
#include "engine/app.h"

SpriteField& AddField(Object& parent, std::string_view name, int order, Vec2f place) {
  Object& object = parent.NewChild(name);
  object.SetLocalPosition(place);
  auto& field = object.Add<SpriteField>();
  field.order = order;
  return field;
}

void AddPiece(SpriteField& field, std::string_view sprite, const Rect& area, Renderer::Fill fill) {
  field.pieces.push_back({field.GetApp().assets.LoadSprite(sprite), area, fill});
}

void AddGround(SpriteField& field, const Rect& area, uint32_t seed, const Ground& ground) {
  AddPiece(field, ground.picture, area, ground.isTiled ? Renderer::Fill::Tile : Renderer::Fill::Stretch);
  AddGrowth(field, area, seed, ground);
}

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

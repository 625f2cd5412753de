#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/random.h"
#include "battle/view/land.h"
#include "engine/visual.h"

// What rooms and their surroundings are drawn of: fields of small pictures, from the lowest to the highest.
constexpr int kAroundOrder = -40, kGroundOrder = -20, kBeyondOrder = -16, kShadowOrder = -10;

// Chooses and places them. Looks the same whenever the same map is entered.
class Scatter {
 public:
  explicit Scatter(App& app, uint32_t seed) : app_(app), random_(seed) {}

  float Share() { return float(random_.Range(0, 1000)) / 1000; }
  Vec2f PointIn(const Rect& area) { return area.Min() + area.Size() * Vec2f{Share(), Share()}; }
  Vec2f Near(Vec2f place, float by) { return place + Vec2f{Share() - 0.5f, Share() - 0.5f} * (2 * by); }
  SpriteField::Piece One(std::span<const std::string> of, Vec2f place) {
    if (of.empty()) return {};  // nothing of that kind in this land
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

SpriteField& AddField(Object& parent, std::string_view name, int order, Vec2f place = {});

void AddPiece(SpriteField& field, std::string_view sprite, const Rect& area,
              Renderer::Fill fill = Renderer::Fill::Stretch);

void AddGround(SpriteField& field, const Rect& area, uint32_t seed, const Ground& ground);

// What lies on a ground and grows there: the same for the same seed.
void AddGrowth(SpriteField& field, const Rect& area, uint32_t seed, const Ground& ground);

void AddGlints(Object& parent, const std::vector<Rect>& waters, const Growth& glints);

void AddWeather(const Weather& weather, Object& parent);

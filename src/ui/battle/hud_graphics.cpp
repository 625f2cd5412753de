#include "ui/battle/hud_graphics.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/app.h"

REGISTER_COMPONENT(RingWidget);
REGISTER_COMPONENT(EdgeLight);

void RingWidget::OnCreate() { edge_ = GetApp().assets.LoadSprite("Ui|arc"); }

void RingWidget::Draw(const Placement& place, float alpha) {
  constexpr float kGap = 6;  // between two parts, in units
  const Color color = Look(alpha).color;
  if (color.a <= 0 || share <= 0 || !edge_) return;
  const float round = std::numbers::pi_v<float> * GetObject().Size().x;
  const float part = 1 / float(parts), gap = parts > 1 ? std::min(kGap / round, part / 2) : 0;
  quads_.clear();
  for (int i = 0; i < parts; ++i) {
    const float from = float(i) * part + gap / 2;
    AddArc(place, from, std::min(from + part - gap, share), color);
  }
  GetApp().renderer.Draw(quads_, edge_.texture);
}

void RingWidget::AddArc(const Placement& place, float from, float to, const Color& color) {
  constexpr float kStep = 1 / 64.0f;
  if (to <= from) return;
  const Vec2f center = GetObject().Rectangle().Center();
  const float outer = GetObject().Size().x / 2, inner = outer * (1 - breadth);
  const Rect& pixels = edge_.pixels;
  const auto corner = [&](float turn, bool isOuter) {
    const float angle = turn * 2 * std::numbers::pi_v<float>;
    const Vec2f way{std::sin(angle), std::cos(angle)};
    return Corner{place * (center + way * (isOuter ? outer : inner)),
                  {pixels.Center().x, isOuter ? pixels.y : pixels.Max().y},
                  color};
  };
  const int steps = int(std::ceil((to - from) / kStep));
  const float step = (to - from) / float(steps);
  for (int i = 0; i < steps; ++i) {
    const float begin = from + float(i) * step;
    quads_.push_back(
        {corner(begin, false), corner(begin + step, false), corner(begin + step, true), corner(begin, true)});
  }
}

void RingWidget::Describe(Fields& fields) {
  Graphic::Describe(fields);
  fields("share", share)("breadth", breadth)("parts", parts);
}

// ---------------------------------------------------------------------------------------------------------------------

void EdgeLight::OnCreate() { white_ = GetApp().assets.LoadSprite("Ui|white"); }

void EdgeLight::Draw(const Placement& place, float alpha) {
  const Color color = Look(alpha).color;
  if (color.a <= 0 || !white_) return;
  // Each frame fades inwards and reaches half as far as the one before: together they fall off softly.
  for (const float depth : {reach, reach / 2, reach / 4}) {
    const Rect outer = GetObject().Rectangle(), inner = outer.Grown(-depth);
    const auto corners = [](const Rect& r) {
      return std::array{r.Min(), Vec2f{r.Max().x, r.y}, r.Max(), Vec2f{r.x, r.Max().y}};
    };
    const auto out = corners(outer), in = corners(inner);
    const Vec2f pixel = white_.pixels.Center();
    const Color edge = color.WithAlpha(color.a / 3), clear = color.WithAlpha(0);
    for (size_t i = 0; i < 4; ++i) {
      const size_t next = (i + 1) % 4;
      const Quad side{Corner{place * out[i], pixel, edge},
                      {place * out[next], pixel, edge},
                      {place * in[next], pixel, clear},
                      {place * in[i], pixel, clear}};
      GetApp().renderer.Draw({&side, 1}, white_.texture);
    }
  }
}

void EdgeLight::Describe(Fields& fields) {
  Graphic::Describe(fields);
  fields("reach", reach);
}

#include "battle/view/motes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/app.h"

REGISTER_COMPONENT(Motes);

namespace {
constexpr float kTurn = 2 * std::numbers::pi_v<float>;
constexpr Vec2f kSky{24, 16};  // more than any screen shows; a mote that leaves it comes in again on the other side

float Wrapped(float value, float span) { return value - std::floor(value / span) * span; }
}  // namespace

void Motes::Draw(const Placement& place, float alpha) {
  constexpr float kGlintSeconds = 4, kBrief = 0.55f;
  Renderer::Look look = LookWith(alpha);
  if (isWeather) return DrawWeather(place, look);
  const float time = float(std::fmod(GetApp().clock.time, 1000 * kGlintSeconds)) / kGlintSeconds;
  for (const Mote& mote : motes) {
    const float light = std::sin(kTurn * (time + mote.phase)) - kBrief;
    if (light <= 0) continue;
    look.color.a = color.a * alpha * light / (1 - kBrief);
    GetApp().renderer.Draw(mote.sprite, place * Placement::At(mote.place), mote.sprite.Bounds(), look);
  }
}

void Motes::DrawWeather(const Placement& place, Renderer::Look look) const {
  Renderer& renderer = GetApp().renderer;
  const Vec2f middle = renderer.View().Inverse() * (renderer.TargetSize() * 0.5f), low = middle - kSky * 0.5f;
  const float time = float(std::fmod(GetApp().clock.time, 3600));
  for (const Mote& mote : motes) {
    const float swing = sway * std::sin(kTurn * (time / 5 + mote.phase));
    const Vec2f at = mote.place + speed * (time * (0.7f + 0.6f * mote.phase)) + Vec2f{swing, 0} - low;
    const Vec2f seen = low + Vec2f{Wrapped(at.x, kSky.x), Wrapped(at.y, kSky.y)};
    renderer.Draw(mote.sprite, place * Placement::At(seen), mote.sprite.Bounds(), look);
  }
}

#include "session/stroller.h"

#include "engine/app.h"
#include "engine/clip.h"

namespace {
constexpr float kSpeed = 0.9f;  // units a second
constexpr Vec2f kReach{2.2f, 1};
}  // namespace

REGISTER_COMPONENT(Stroller);

void Stroller::OnStart() {
  GetObject().SetLocalPosition(middle);
  ChooseWay();
}

void Stroller::ChooseWay() {
  Random& random = GetApp().random;
  const auto share = [&random] { return float(random.Range(-100, 101)) / 100; };
  goal_ = middle + Vec2f{kReach.x * share(), kReach.y * share()};
  restUntil_ = GetApp().clock.time + random.Range(1, 5);
}

void Stroller::OnFrame() {
  const App& app = GetApp();
  const bool isResting = app.clock.time < restUntil_;
  if (const auto clips = Get<ClipPlayer>()) {
    const char* clip = isResting ? "stand" : "move";
    if (!clips->IsPlaying(clip)) clips->Play(clip);
  }
  if (isResting) return;
  const Vec2f place = GetObject().LocalPosition().Flat(), way = goal_ - place;
  const float step = kSpeed * app.clock.delta;
  if (way.Length() <= step) return ChooseWay();
  GetObject().SetLocalPosition(place + way * (step / way.Length()));
  GetObject().angles.y = way.x < 0 ? 180 : 0;
}

#include "battle/view/camera_follow.h"

#include <algorithm>
#include <cmath>

#include "battle/battle.h"
#include "battle/map/map.h"
#include "battle/map/room.h"
#include "battle/view/scene_point.h"
#include "battle/view/stage_scene.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"

namespace {
constexpr float kAhead = 0.9f, kTurnSeconds = 0.45f;  // how far it looks where the hero runs, and how fast that turns
constexpr float kGlideSeconds = 0.3f, kKickSeconds = 0.06f;
constexpr float kLeap = 2;       // nobody runs as far in a frame
constexpr float kBeyond = 2.5f;  // of the wood that is seen around a room

const Room* RoomAt(const Map& map, Vec2f place) {
  for (const auto& room : map.roomList()) {
    if (ToScene(room->RenderBounds()).Contains(place)) return &*room;
  }
  return nullptr;
}

// The middle of a view that looks as little as can be beyond these limits.
float Within(float middle, float half, float low, float high) {
  low += half;
  high -= half;
  return low < high ? std::clamp(middle, low, high) : (low + high) / 2;
}

// Where a camera has to stand that looks at a place near `wanted`, for the hero to be in sight.
Vec2f InSight(Vec2f hero, Vec2f wanted, Vec2f half) {
  const float unit = 2 * half.y / std::max(Canvas::kDesignSize.y, Canvas::kDesignSize.x * half.y / half.x);
  return hero - InFreeMiddle((hero - wanted) / unit, half / unit) * unit;
}

float Left(float seconds, float span) { return std::exp(-seconds / span); }
}  // namespace

Vec2f InFreeMiddle(Vec2f place, Vec2f half) {
  constexpr float kAside = 372, kBelow = 232, kAbove = 330;
  const Vec2f reach{half.x - kAside, half.y - (place.y > 0 ? kAbove : kBelow)};
  return place / std::max(Vec2f{place.x / reach.x, place.y / reach.y}.Length(), 1.0f);
}

void CameraFollow::Follow(const StageScene& scene, Vec2f hero, SceneCamera& camera) {
  const float seconds = scene.GetApp().clock.delta;
  const Vec2f way = hero_ ? hero - *hero_ : Vec2f{};
  hero_ = hero;
  const bool isLeap = way.Length() > kLeap;
  const Vec2f ahead = way != Vec2f{} && !isLeap ? way.Normalized() * kAhead : ahead_;
  ahead_ = Mix(ahead, ahead_, Left(seconds, kTurnSeconds));

  Vec2f wanted = hero + ahead_;
  const Vec2f target = camera.TargetSize(), half{camera.size * target.x / std::max(target.y, 1.0f), camera.size};
  const Room* room = RoomAt(*scene.battle->map, hero);
  if (room) {
    const Rect seen = ToScene(room->Placed(room->asset.camera)).Grown(kBeyond);
    wanted = {Within(wanted.x, half.x, seen.x, seen.Max().x), Within(wanted.y, half.y, seen.y, seen.Max().y)};
  }
  if (focus_ && (focus_->secondsLeft -= seconds) <= 0) focus_.reset();
  if (focus_) wanted = focus_->place;
  if (!focus_ || focus_->size <= 0) wanted = InSight(hero, wanted, half);
  if (!usualSize_) usualSize_ = camera.size;
  camera.size = Mix(focus_ && focus_->size > 0 ? focus_->size : *usualSize_, camera.size, Left(seconds, kGlideSeconds));

  // What it follows has changed: the rest of the way takes a moment.
  const int roomId = room ? room->roomId : -1;
  const bool isOther =
      std::exchange(room_, roomId) != roomId || std::exchange(wasFocused_, bool(focus_)) != bool(focus_);
  if (isOther || isLeap) glide_ = place_ ? *place_ - wanted : Vec2f{};
  glide_ = glide_ * Left(seconds, kGlideSeconds);
  place_ = wanted + glide_;
  kick_ = kick_ * Left(seconds, kKickSeconds);
  camera.GetObject().SetPosition(*place_ + kick_);
  StepShake(camera, seconds);
}

void CameraFollow::Shake(float level, float perSecond, float seconds) {
  shakeLevel_ = level;
  shakeStep_ = 1 / std::max(perSecond, 1.0f);
  shakeLeft_ = seconds;
  sinceShake_ = shakeStep_;
}

void CameraFollow::StepShake(SceneCamera& camera, float seconds) {
  constexpr float kOneLevel = 0.005f;  // of the screen
  if (shakeLeft_ <= 0) return;
  shakeLeft_ -= seconds;
  if (shakeLeft_ <= 0) {
    camera.viewport = {0, 0, 1, 1};
    return;
  }
  sinceShake_ += seconds;
  if (sinceShake_ < shakeStep_) return;
  sinceShake_ = 0;
  const auto offset = [&] { return float(camera.GetApp().random.Range(-100, 101)) / 100 * kOneLevel * shakeLevel_; };
  const float x = offset(), y = offset();
  camera.viewport = {x, y, 1, 1};
}

Vec2f CameraFollow::ScreenToWorld(const SceneCamera& camera, Vec2f screen) const {
  Camera still = camera.View();
  still.position = still.position - kick_;
  still.viewport = {0, 0, 1, 1};
  return still.View(camera.TargetSize()).Inverse() * screen;
}

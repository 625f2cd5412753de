#include "battle/view/bullet_flight.h"

#include <algorithm>
#include <utility>

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/view/scene_point.h"
#include "battle/view/stage_scene.h"
#include "engine/app.h"

namespace {
bool IsBeyondWall(const StageScene& scene, const BaseBullet& bullet, Vec2f place) {
  const IEntity* shooter = scene.FindEntity(bullet.GetLogicEntityId());
  return shooter && bullet.EndsAtWalls() && scene.IsBeyondWall(*shooter, place);
}

// It rests in the gun for a frame, which would be seen: so it starts at once, and slowly.
Vec2f FirstStep(const BaseBullet& bullet) {
  constexpr float kShare = 0.5f;
  const bool isThrown = bullet.curData().Record().kind == BulletKind::bulletType_MisslePosition;  // not at its speed
  if (!bullet.HasStarted() || isThrown) return {};
  return ToScene(bullet.GetForward()) * (kShare * float(bullet.curData().bulletSpeed()) / 1000 / kFramesPerSecond);
}
}  // namespace

BulletFlight::BulletFlight(const BaseBullet& bullet) : isBeam_(bullet.BeamLength() >= 0) {}

void BulletFlight::Fly(const StageScene& scene, const BaseBullet& bullet, Object& body, Glide<Vec2f>& way) {
  constexpr float kAsideLeft = 0.6f;  // after each frame
  const Vec2f place = ToScene(bullet.GetPosition());
  if (std::exchange(isNew_, false)) {
    const Vec2f step = FirstStep(bullet);
    way.to = way.from + step;
    body.SetActive(!IsBeyondWall(scene, bullet, way.to));
    if (step != Vec2f()) aside_ = way.to - place;
  } else {
    body.SetActive(true);
    aside_ = aside_ * kAsideLeft;
    way.to = place + aside_;
  }
  const Vec2f right = ToScene(bullet.GetRotation());  // some sway, or turn to their target
  body.SetAngle(right.Angle());
  const bool hasUpperSide = bullet.curData().bulletSyncRotate() == 1;
  if (hasUpperSide && right.x < 0) body.angles.x = 180;  // else it would fly upside down
}

void BulletFlight::Reach(const StageScene& scene, const BaseBullet& beam, Vec2f gun, Object& body, Glide<Vec2f>& way) {
  end_.Rest();
  way.to = gun;
  body.SetActive(!IsBeyondWall(scene, beam, gun));
  end_.to = ToScene(beam.GetPosition()) + ToScene(beam.GetForward()).Normalized() * beam.BeamLength().ToFloat();
  if (!std::exchange(isNew_, false)) return;
  way = Glide<Vec2f>::AtRest(way.to);
  end_ = Glide<Vec2f>::AtRest(end_.to);
}

// The template is one unit long. Its "End" keeps its shape.
void BulletFlight::Stretch(Object& beam, Vec2f start, float share) const {
  constexpr float kLeast = 0.01f;
  const Vec2f way = end_.At(share) - start;
  const float length = std::max(way.Length(), kLeast);
  beam.SetAngle(way.Angle());
  beam.scale.x = length;
  if (const Weak<Object> end = beam.Find("End")) end->scale.x = 1 / length;
}

void BulletFlight::PlaceAt(Vec2f place, Glide<Vec2f>& way) {
  if (isNew_) return;
  way = Glide<Vec2f>::AtRest(place);
  aside_ = {};
}

float BulletFlight::Arrive(const StageScene& scene, Object& body, const Glide<Vec2f>& way) const {
  constexpr float kFrame = 1.0f / kFramesPerSecond, kUntilItHurts = 2 * kFrame;
  if (!stop_) return 0;
  const float step = (way.to - way.from).Length(), left = (*stop_ - way.to).Length();
  const float seconds = left < 2 * step ? left / step * kFrame : kUntilItHurts;
  scene.GetApp().tweens.Play(MoveTo(body, *stop_, seconds).SetEase(Ease::Linear));
  return seconds;
}

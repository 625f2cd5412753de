#include "battle/view/held_weapon.h"

#include <algorithm>
#include <cmath>

#include "battle/view/stage_scene.h"
#include "core/resource_manager.h"
#include "engine/app.h"

namespace {
constexpr Vec2f kHand{0.1f, 0.36f};  // from the feet of a hero that looks to the right
constexpr float kRadians = float(M_PI) / 180;
}  // namespace

void HeldWeapon::Take(const StageScene& scene, std::string_view model, Object& body) {
  PutAway();
  object_ = {};
  reloadSeconds_ = 0;
  if (model.empty()) return;
  object_ = &scene.New(model, {});
  PassTo(body);
  object_->SetLocalPosition(kHand);
}

void HeldWeapon::PassTo(Object& body) const {
  if (object_) object_->SetParent(&body, false);
}

void HeldWeapon::SetShown(bool isShown) const {
  if (object_) object_->SetActive(isShown);
}

void HeldWeapon::PutAway() const {
  if (object_) ResourceManager::Instance().DisposeObj(*object_);
}

void HeldWeapon::Reload(const StageScene& scene, float seconds) {
  reloadStart_ = scene.GetApp().clock.time;
  reloadSeconds_ = seconds;
}

void HeldWeapon::Recoil(const StageScene& scene) { lastShot_ = scene.GetApp().clock.time; }

void HeldWeapon::Aim(Vec2f forward) {
  angle_.Rest();
  angle_.to = Vec2f{std::abs(forward.x), forward.y}.Angle();
}

void HeldWeapon::Place(const StageScene& scene, float share) const {
  constexpr float kReloadAngle = 50, kRecoil = 0.12f, kRecoilSeconds = 0.1f;
  if (!object_) return;
  const double now = scene.GetApp().clock.time;
  const float reloaded = reloadSeconds_ > 0 ? float(now - reloadStart_) / reloadSeconds_ : 1;
  const float angle = reloaded < 1 ? -kReloadAngle * std::sin(reloaded * float(M_PI)) : angle_.At(share);
  const float back = kRecoil * std::max(1 - float(now - lastShot_) / kRecoilSeconds, 0.0f);
  object_->angles.z = angle;
  object_->SetLocalPosition(kHand - Vec2f{std::cos(angle * kRadians), std::sin(angle * kRadians)} * back);
}

Vec2f HeldWeapon::Turn(Vec2f point) const {
  const Weak<Object> body = object_ ? object_->Parent() : Weak<Object>();
  if (!body) return point;
  const float angle = object_->angles.z * kRadians, side = body->angles.y != 0 ? -1 : 1;
  const Vec2f arm = Vec2f{point.x * side, point.y} - kHand;
  return {side * (kHand.x + arm.x * std::cos(angle) - arm.y * std::sin(angle)),
          kHand.y + arm.x * std::sin(angle) + arm.y * std::cos(angle)};
}

#include "battle/bullet/base_mover.h"

#include "battle/bullet/base_bullet.h"
#include "battle/frames.h"

Vec2 BaseMover::Update(Vec2 from, Vec2 direction) {
  if (!target_ || target_->IsDead()) return ahead_.Normalized(direction);
  const Vec2 toTarget = (target_->GetPosition() - from).Normalized();
  // Once the target lies abeam, the bullet has passed it and flies straight on.
  if (target_ == lastTarget_ && lastDir_ != Vec2() && Dot(lastDir_, toTarget) <= 0) return lastDir_;
  lastTarget_ = target_;
  return lastDir_ = toTarget;
}

Fixed BaseMover::ModifySpeed(Fixed speed, Fixed moveTime) {
  if (record_.mover_ConstantAcceleration == 0) return speed;
  return speed + Fixed(record_.mover_ConstantAcceleration) * moveTime / kFramesPerSecond;
}

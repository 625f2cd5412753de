/*
 * Steers a group of bullets held in one list. SetupBullets has to fill it before Begin, which
 * stamps their start times, and a step moves the carrier before the bullets that live. Dead ones
 * stay listed until End finishes the group and clears it.
 */
#include "battle/bullet/whole_bullet.h"

#include <algorithm>

void WholeBullet::SetupBullets(std::span<BaseBullet* const> bullets) {
  bullets_.assign(bullets.begin(), bullets.end());
  for (const auto& bullet : bullets_) bullet->SetupCallBack(nullptr);
}

void WholeBullet::Begin() {
  for (const auto& bullet : bullets_) bullet->SetupStartTime();
}

void WholeBullet::OnMove() {
  BaseBullet::OnMove();
  for (const auto& bullet : bullets_) {
    if (!bullet->IsDead()) bullet->SetupOriginDirection(dir_);
  }
}

void WholeBullet::Move(Vec2 step) {
  BaseBullet::Move(step);
  const int turn = curData().bulletRotateSpeed();
  for (const auto& bullet : bullets_) {
    if (bullet->IsDead()) continue;
    bullet->Move(step);
    // The carrier has taken the step already, so the offset is turned about its new place, not the
    // one it left.
    if (turn > 0) bullet->SetupPosition(GetPosition() + (bullet->GetPosition() - GetPosition()).Turned(turn));
  }
}

// Their own rules may end them; those behind the first that lives are asked in a later frame.
bool WholeBullet::MeetsEndRules(Fixed) {
  const bool isOver = std::all_of(bullets_.begin(), bullets_.end(), [](const auto& bullet) {
    if (!bullet->IsDead()) bullet->EndByRules();
    return bullet->IsDead();
  });
  if (isOver) Finish();
  return isOver;
}

void WholeBullet::End() {
  for (const auto& bullet : bullets_) bullet->Finish(true);
  bullets_.clear();
}

void WholeBullet::Dispose() {
  BaseBullet::Dispose();
  End();
}

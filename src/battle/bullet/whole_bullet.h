#pragma once
#include <span>

#include "battle/bullet/base_bullet.h"

// A carrier: it moves a group of bullets that were made before, perhaps turning them about itself, and ends with the
// last of them. They are never started, so they neither fly nor end by themselves, but they do hit.
class WholeBullet final : public BaseBullet {
 public:
  using BaseBullet::BaseBullet;
  void SetupBullets(std::span<BaseBullet* const> bullets);

  void Move(Vec2 step) override;
  void Dispose() override;
  void OnCollisionEnter(PCollision2DData&) override {}

 protected:
  void Begin() override;
  void OnMove() override;
  void End() override;
  bool MeetsEndRules(Fixed tolerance) override;

 private:
  List<Counted<BaseBullet>> bullets_;
};

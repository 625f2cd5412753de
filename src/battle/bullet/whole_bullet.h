#pragma once
#include <span>

#include "battle/bullet/base_bullet.h"

// A carrier: it moves a group of bullets that were made before, and ends with them.
class WholeBullet final : public BaseBullet {
 public:
  using BaseBullet::BaseBullet;
  void SetupBullets(std::span<BaseBullet* const> bullets);

 private:
  List<Counted<BaseBullet>> bullets_;
};

#include "battle/bullet/base_bullet.h"

namespace {
// "bulletType_Laser"
class LaserBullet final : public BaseBullet {
 public:
  using BaseBullet::BaseBullet;
};

// "bulletType_Liquid"
class LiquidBullet final : public BaseBullet {
 public:
  using BaseBullet::BaseBullet;
};

}  // namespace

BULLET_KIND(LaserBullet)
BULLET_KIND(LiquidBullet)

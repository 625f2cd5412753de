#include "battle/bullet/base_bullet.h"

namespace {
// "bulletType_MisslePosition"
class MisslePositionBullet final : public BaseBullet {
 public:
  using BaseBullet::BaseBullet;
};

// "bulletType_HpBullet"
class HpBullet final : public BaseBullet {
 public:
  using BaseBullet::BaseBullet;
};

}  // namespace

BULLET_KIND(MisslePositionBullet)
BULLET_KIND(HpBullet)

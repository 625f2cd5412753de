#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"

// Each stands at the end of the file that defines the kind.
BaseBullet* MakeLaserBullet(Battle&);
BaseBullet* MakeMissilePositionBullet(Battle&);
BaseBullet* MakeHpBullet(Battle&);
BaseBullet* MakeLiquidBullet(Battle&);

Counted<BaseBullet> MakeBullet(Battle& battle, BulletKind kind) {
  switch (kind) {
    case BulletKind::bulletType_Laser:
      return battle.Keep(MakeLaserBullet(battle));
    case BulletKind::bulletType_MisslePosition:
      return battle.Keep(MakeMissilePositionBullet(battle));
    case BulletKind::bulletType_HpBullet:
      return battle.Keep(MakeHpBullet(battle));
    case BulletKind::bulletType_Liquid:
      return battle.Keep(MakeLiquidBullet(battle));
    case BulletKind::None:
    case BulletKind::bulletType_Bullet:
      break;
  }
  return battle.Make<BaseBullet>();
}

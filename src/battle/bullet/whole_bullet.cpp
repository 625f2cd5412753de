#include "battle/bullet/whole_bullet.h"

#include "battle/battle.h"
#include "battle/bullet/base_bullet.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/effect_mgr.h"

void WholeBullet::SetupBullets(std::span<BaseBullet* const>) {}

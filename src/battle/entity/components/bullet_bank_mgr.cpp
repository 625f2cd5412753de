/*
 * Keeps count of a hero's spare bullets by colour and reports each change to the battle's display.
 * Pickups become a plain change in UpdateBulletsByType, which adds the automatic refill, clamps
 * the result and shows it.
 */
#include "battle/entity/components/bullet_bank_mgr.h"

#include <algorithm>
#include <limits>

#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/entity/avatar.h"

BulletBankMgr::BulletBankMgr(Avatar& owner)
    : owner_(owner), bullets_(owner.battle.argHelper->startBullets), max_(owner.battle.argHelper->maxBullets) {
  // Weapons without a colour never run dry, and nothing changes their count.
  bullets_[0] = max_[0] = std::numeric_limits<int>::max();
}

void BulletBankMgr::UpdateBulletsByType(BulletColorType color, int change) {
  if (color == BulletColorType::weaponBulletColor_Normal) return;
  // A lock stops the change, yet the refill, the clamp and the report below still run.
  if (lockBullet) change = 0;
  const int maximum = GetBulletMaxNumByType(color);
  int bullets = GetBulletNumByType(color) + change;
  bullets += Refill(bullets, maximum);
  // The upper bound is raised to 0 because std::clamp needs bounds in order.
  bullets_[int(color)] = std::clamp(bullets, 0, std::max(maximum, 0));
  owner_.battle.Show(ValueChanged{.entityId = owner_.entityId,
                                  .value = ValueChanged::Value::kBank,
                                  .current = bullets_[int(color)],
                                  .maximum = maximum,
                                  .id = int(color)});
}

int BulletBankMgr::Refill(int bullets, int maximum) const {
  const auto& args = *owner_.battle.argHelper;
  // With refill 0.5, refillBelow 0.2 and a maximum of 200, a count of 40 or less gains 100.
  const bool isRefilled = owner_.battle.data.battleType == BattleType::BT_SURVIVE_ROGUE && args.refill > 0 &&
                          args.refillBelow * float(maximum) >= float(bullets);
  return isRefilled ? int(args.refill * float(maximum)) : 0;
}

void BulletBankMgr::PickUpBullets(BulletColorType color, int rate) {
  // Multiplied in 64 bits, since the product may not fit an int; a rate of 250 with a maximum of
  // 300 gives 75.
  UpdateBulletsByType(color, int(std::int64_t(rate) * GetBulletMaxNumByType(color) / 1000));
}

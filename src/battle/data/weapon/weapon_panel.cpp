#include "battle/data/weapon/weapon_panel.h"

#include "base/integer.h"
#include "battle/data/build/build_rules.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/item.h"

namespace {
constexpr float kMostSpread = 30;  // degrees; such a weapon has no accuracy
constexpr float kTicks = 30;       // a second, as documents count
}  // namespace

WeaponBaseAttrData GetWeaponBaseInfo(const EquipInfoData& weapon, UnitDataObjMgr& documents) {
  const auto item = ConfigUtility::GetItemData(weapon.equipId);
  if (!item) return {};
  const auto* record =
      documents.GetUnitDataInstance<WeaponUnitData>(BuildRules::EntryOfStar(item->weaponJson, ',', weapon.equipStar));
  if (!record) return {};
  return {.amount = record->weaponMagazineCapacity,
          .accuracy = (kMostSpread - float(record->weaponStaBilityValue)) / kMostSpread,
          .atk_distance = item->weaponBulletDistance,
          .atk_speed = item->weaponAttackSpeed > 0 ? kTicks / float(item->weaponAttackSpeed) : 0,
          .amount_in_bag =
              Div(IntList(Arg(GameArg::kStartBullets))[item->weaponBulletColor - 1], record->weaponBulletExchangeRate)};
}

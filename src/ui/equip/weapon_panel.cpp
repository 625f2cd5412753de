#include "ui/equip/weapon_panel.h"

#include <algorithm>

#include "base/text.h"
#include "battle/data/build/build_rules.h"
#include "battle/data/records/weapon.h"
#include "battle/data/unit_data.h"
#include "battle/frames.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/item.h"
#include "engine/assets.h"

WeaponPanel::WeaponPanel(const EquipInfoData& weapon, const AvatarData& build, Assets& assets) {
  const Ref<const ItemData> row = ConfigUtility::GetItemData(weapon.equipId);
  attackRate = IntList(row->ATKChangeRate)[weapon.equipStar];
  shotTimes = row->weaponATKFix;
  attackRange = row->weaponBulletDistance;
  if (row->weaponAttackSpeed > 0) attackSpeed = float(kThirtieths) / static_cast<float>(row->weaponAttackSpeed);

  // What it gives to its hero, and an attack of its own, which its stars don't change.
  SetDamage(GetEquipAttr(weapon, build, AttrType::AT_ATK_MAX), row->weaponDmgStability);
  minDamage += GetEquipAttr(weapon, build, AttrType::AT_WEAPON_ATK_MIN);
  maxDamage += GetEquipAttr(weapon, build, AttrType::AT_WEAPON_ATK_MAX);

  const auto document = assets.Load<TextAsset>(BuildRules::EntryOfStar(row->weaponJson, ',', weapon.equipStar));
  if (!document) return;
  UnitDataObjMgr documents([&document](std::string_view) { return std::string_view(document->content); });
  const auto* record = documents.GetUnitDataInstance<WeaponUnitData>(document->path);
  if (!record) return;
  magazine = record->weaponMagazineCapacity;
  if (record->weaponBulletExchangeRate > 0) {
    reserve = IntList(Arg(GameArg::kStartBullets))[row->weaponBulletColor - 1] / record->weaponBulletExchangeRate;
  }
}

void WeaponPanel::SetDamage(std::int64_t attack, int stability) {
  const auto damage = [&](int perMille) {
    return static_cast<std::int64_t>(static_cast<float>(attack * perMille) * 0.001f * static_cast<float>(attackRate) *
                                     0.001f);
  };
  minDamage = damage(stability);
  maxDamage = damage(2000 - stability);
}

float WeaponPanel::DamagePerSecond() const {
  return static_cast<float>(minDamage + maxDamage) * attackSpeed * 0.5f * static_cast<float>(std::max(shotTimes, 1));
}

std::string WeaponPanel::DamageText() const {
  return shotTimes < 1 ? Format("{0}-{1}", minDamage, maxDamage)
                       : Format("{0}-{1}(x{2})", minDamage, maxDamage, shotTimes);
}

std::string WeaponPanel::MagazineText() const {
  return reserve > 0 ? Format("{0}/{1}", magazine, reserve) : std::to_string(magazine);
}

std::int64_t GetEquipAttr(const EquipInfoData& equip, const AvatarData& build, AttrType type) {
  for (const AttrData& attr : BuildRules::GetEquipAttrDatas(equip, build)) {
    if (attr.type == static_cast<std::int32_t>(type)) return attr.addValue;
  }
  return 0;
}

/*
 * Works out the damage of one hit from the owner's attributes, the weapon's item row and the
 * request. GetDmgRate rolls a base attack, lets GetWeaponAtkValue raise it and add a second roll
 * if weapon damage is asked for, spreads it by stability and hands the parts to DamageOf. Rates
 * are in thousandths on integers, so each division drops its remainder.
 */
#include "battle/battle.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/weapon/weapon.h"
#include "config/cells.h"
#include "config/tables/item.h"

int Weapon::GetLogicElementType() const { return item_ ? item_->weaponElement : 1; }

int Weapon::GetWeaponPosition() const { return item_ ? item_->weaponBulletColor : 0; }

// A rate of 1200 turns an attack of 500 into 600. info_ is read only when item_ is set, so an item
// must come with its info_.
std::int64_t Weapon::RaiseAttack(std::int64_t attack) const {
  return item_ ? attack * IntList(item_->ATKChangeRate).AtOrLast(info_->equipStar) / 1000 : attack;
}

std::int64_t Weapon::GetWeaponAtkValue(std::int64_t curDamage) {
  const AttrMgr& attrs = *GetOwner()->attrMgr;
  const int attack = battle.random.Range(int(attrs.GetAttrValue(AttrType::AT_WEAPON_ATK_MIN, GetWeaponType())),
                                         int(attrs.GetAttrValue(AttrType::AT_WEAPON_ATK_MAX, GetWeaponType())));
  return RaiseAttack(curDamage) + attack;
}

// The order of the draws: attack, the weapon's attack, stability, then those of the target.
DamageAnswer Weapon::GetDmgRate(IEntity& target, const DamageRequest& request) {
  const AttrMgr& attrs = *GetOwner()->attrMgr;
  const std::string_view weaponType = GetWeaponType();
  DamageAnswer answer;
  answer.realDmgType = request.dmgType;

  const int roll = battle.random.Range(int(attrs.GetAttrValue(AttrType::AT_ATK_MIN, weaponType)),
                                       int(attrs.GetAttrValue(AttrType::AT_ATK_MAX, weaponType)));
  std::int64_t attack = attrs.GetFinalAtkValue(roll, GetOwner()->healthMgr->GetHpRate());
  if (request.needWeaponDmg) {
    attack = GetWeaponAtkValue(attack);
    const int stability = data_->weaponDmgStability();
    // A stability of 900 draws from Range(900, 2000 - 900), centred on 1000. At exactly 1000 no
    // number is drawn, which also leaves the random sequence where it was.
    if (stability != 1000) attack = attack * battle.random.Range(stability, 2000 - stability) / 1000;
  }
  // An attack of 3 at a rate of 300 gives 900, which the division below would cut to 0. The answer
  // then carries only its damage type.
  if (attack * request.dmgRate < 1000) return answer;

  answer.damage = DamageOf({.value = attack * request.dmgRate / 1000,
                            .extra = attack * attrs.GetAttrValue(AttrType::AT_ADD_DMG, weaponType) / 1000,
                            .flat = attrs.GetAttrValue(AttrType::AT_WEAPON_DMG, weaponType),
                            .logicRate = attrs.GetAttrRate(AttrType::AT_WEAPON_DMG, weaponType),
                            .weaponElement = GetLogicElementType()},
                           target, request, answer);
  return answer;
}

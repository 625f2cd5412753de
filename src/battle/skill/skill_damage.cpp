#include "battle/battle.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/damage_rates.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/skill/base_skill.h"
#include "battle/weapon/weapon.h"
#include "config/cells.h"
#include "config/tables/item.h"
#include "config/tables/spell.h"

namespace {
const Weapon* ActiveWeapon(const Avatar& avatar) {
  return avatar.weaponMgr ? avatar.weaponMgr->GetActiveWeapon() : nullptr;
}
}  // namespace

int BaseSkill::GetLogicElementType() const { return GetOwner()->GetElementType(); }

std::int64_t BaseSkill::GetWeaponAtkValue(std::int64_t curDamage) {
  const Weapon* weapon = ActiveWeapon(*GetOwner());
  if (!weapon) return curDamage;
  const AttrMgr& attrs = *GetOwner()->attrMgr;
  const int attack = battle.random.Range(int(attrs.GetAttrValue(AttrType::AT_WEAPON_ATK_MIN)),
                                         int(attrs.GetAttrValue(AttrType::AT_WEAPON_ATK_MAX)));
  return weapon->RaiseAttack(curDamage) + attack;
}

// The order of the draws: attack, the weapon's attack, then those of the target.
DamageAnswer BaseSkill::GetDmgRate(IEntity& target, const DamageRequest& request) {
  Avatar& owner = *GetOwner();
  const AttrMgr& attrs = *owner.attrMgr;
  DamageAnswer answer;
  answer.realDmgType = request.dmgType;

  const int roll =
      battle.random.Range(int(attrs.GetAttrValue(AttrType::AT_ATK_MIN)), int(attrs.GetAttrValue(AttrType::AT_ATK_MAX)));
  std::int64_t attack = DamageRates(owner).GetFinalAtkValue(roll, owner.healthMgr->GetHpRate());
  const std::int64_t extra =
      owner.buffMgr ? owner.buffMgr->GetDamageExtraDmgData(attack, request.strKeyword, request.needWeaponDmg) : 0;
  if (request.needWeaponDmg) attack = GetWeaponAtkValue(attack);
  if (attack * request.dmgRate < 1000) return answer;

  const Weapon* weapon = ActiveWeapon(owner);
  answer.damage = DamageOf({.value = attack * request.dmgRate / 1000,
                            .extra = extra,
                            .logicRate = attrs.GetAttrValue(AttrType::AT_SKILL_RATE) + (row_ ? row_->attackRate : 0),
                            .weaponElement = weapon ? weapon->GetLogicElementType() : 1},
                           target, request, answer);
  return answer;
}

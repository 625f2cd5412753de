/*
 * Turns an attack that a weapon or skill has rolled into the damage one target takes, and answers
 * the direction and the kind of damage. DamageOf scales the rolled value by rates and restraint,
 * adds the unscaled parts and then lets the buffs of both sides change the sum. Barriers leave
 * before the buffs. The answer is filled on the way, and later steps read the element back from
 * it.
 */
#include "battle/data/logic_base.h"

#include <algorithm>

#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/bullet/base_muzzle.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/damage_rates.h"
#include "battle/entity/hero.h"
#include "config/enums/calculationtype.h"
#include "config/enums/finaldmgtype.h"

ILogicBase::ILogicBase(Battle& battle, Avatar* owner) : battle(battle), owner_(owner) {}
ILogicBase::~ILogicBase() = default;

Vec2 ILogicBase::GetBaseDir(Vec2 curPos) const {
  if (muzzles_.empty()) return {};
  BaseMuzzle& muzzle = *muzzles_.front();
  return muzzle.GetOriginQuaternion(curPos == Vec2{} ? muzzle.GetOriginPos() : curPos);
}

int ILogicBase::GetFinalDmgType() const {
  // Ownership is asked first, so whatever a summon fires counts as summon damage, weapon or not.
  if (owner_->ownerId >= 0) return Number(FinalDmgType::FDT_SUMMON);
  const Hero* hero = owner_->AsHero();
  if (hero && hero->IsInServantState()) return Number(FinalDmgType::FDT_SERVANT);
  return Number(IsWeaponType() ? FinalDmgType::FDT_WEAPON : FinalDmgType::FDT_SKILL);
}

std::int64_t ILogicBase::DamageOf(const Attack& attack, IEntity& target, const DamageRequest& request,
                                  DamageAnswer& answer) {
  const bool isBarrier = target.entityType == EntityType::ET_BARRIER;
  Avatar* avatar = target.AsAvatar();
  // Any other target takes the rolled value as it is, without rates, extra or buffs, and the
  // answer stays as it came.
  if (!avatar && !isBarrier) return attack.value;

  const bool isTrue = request.dmgType == Number(CalculationType::effectDamage_CalculationType_True);
  // For other types answer.realDmgType has to be set by the caller beforehand; here it is replaced
  // by the weapon's element.
  if (request.dmgType == Number(CalculationType::effectDamage_CalculationType_ElementWeapon)) {
    answer.realDmgType = attack.weaponElement;
  }
  const bool isElement = answer.realDmgType != 0 && !isTrue;  // a weapon may have none

  // A barrier has neither attributes nor buffs. The order of the calls is that of their draws.
  const DamageRates rates(*owner_);
  const std::int64_t restraint =
      isTrue || isBarrier ? 1000 : DamageRates(*avatar).GetRestraintDmgRate(*owner_, answer.isPar);
  const DamageRates::Ask ask{.dmgType = answer.realDmgType,
                             .isElement = isElement,
                             .subType = GetWeaponType(),
                             .logicRate = attack.logicRate,
                             .summonRate = owner_->GetSummonDmgRate()};
  const std::int64_t rate = isBarrier ? rates.GetDamageRateNoTarget(ask, true, answer.isCrit)
                                      : rates.GetDamageRate(*avatar, ask, answer.isCrit);
  // Integer steps that drop fractions. Without an extra value, value 200 at rate 1500 with flat 10
  // gives 310; a restraint of 800 makes it 248, and a dmgValue of 5, which no rate touches, 253.
  std::int64_t damage =
      rates.GetExtDmgValue(answer.realDmgType, avatar, isElement, isBarrier ? Keywords() : ask.subType) +
      attack.value * rate / 1000 + (isBarrier ? 0 : attack.flat);
  damage = damage * restraint / 1000 + request.dmgValue;
  // A barrier may take 0, while other targets lose at least 1 at the end.
  if (isBarrier) return std::max<std::int64_t>(damage + attack.extra, 0);

  BuffFilterDmgTypeData hit{
      .damageType = GetFinalDmgType(), .extDamageType = request.extDmgType, .realDamageType = answer.realDmgType};
  if (IsWeaponType()) {
    hit.curBaseAtk = attack.extra;
    hit.weaponType = ask.subType;
    // Taken before attack.extra is added, so buffs see both apart.
    hit.curBaseDmg = damage;
    hit.isCrit = answer.isCrit;
    hit.weaponPos = GetWeaponPosition();
  }
  damage += attack.extra;
  // The attacker's buffs convert first, and those of the target filter what comes out; swapping
  // them would change results.
  if (owner_->buffMgr) damage = owner_->buffMgr->ConvertDmg(damage, target, hit);
  if (target.buffMgr) damage = target.buffMgr->FilterDmg(damage, *owner_, hit);
  return std::max<std::int64_t>(damage, 1);
}

#include <algorithm>

#include "base/integer.h"
#include "battle/arg_helper.h"
#include "battle/battle.h"
#include "battle/buff/base_behaviour.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/monster.h"
#include "config/tables/battleelementshield.h"

// The damage formulas. Amounts are whole numbers of 64 bits and each division stands where it is written; a curve of
// floats gives only a factor, which enters as a fixed-point number.

namespace {
int Roll(Battle& battle) { return battle.random.Range(0, 1000); }

// The attribute of an element in one of the three families that have one for each.
AttrType OfElement(AttrType ofFire, int element) { return AttrType(Number(ofFire) + element - 1); }

// Low health: a power of the share of health left, and a line.
double Curve(float share, float a, float b, float c, float d) {
  return Pow(double(share), double(b)) * double(a) + double(c * share) + double(d);
}
}  // namespace

// ----- Attack -----

std::int64_t AttrMgr::GetFinalAtkValue(std::int64_t attack, std::int64_t hpRate) const {
  return RaiseByHealth(*owner_->battle.argHelper, attack, hpRate, 1, 1);
}

std::int64_t AttrMgr::RaiseByHealth(const BattleArgHelper& args, std::int64_t attack, std::int64_t hpRate,
                                    Fixed staminaWeight, Fixed enmityWeight) const {
  const std::int64_t stamina = GetAttrValue(AttrType::AT_STAMINA), enmity = GetAttrValue(AttrType::AT_ENMITY);
  if (stamina == 0 && enmity == 0) return attack;
  const float rate = float(hpRate);
  Fixed factor = 1000;
  if (stamina != 0) {
    factor += Fixed(Pow(double(args.staminaParamA * rate / 1000 - args.staminaParamB), double(args.staminaParamC))) *
              stamina * staminaWeight;
  }
  if (enmity != 0) {
    factor += Fixed(Curve(rate / 1000, args.enmityParamA, args.enmityParamB, args.enmityParamC, args.enmityParamD)) *
              enmity * enmityWeight;
  }
  return std::int64_t((__int128(attack) * factor.raw / 1000) >> 32);
}

int AttrMgr::GetCritRate(const Avatar* target) const {
  const BattleArgHelper& args = *owner_->battle.argHelper;
  std::int64_t value = GetAttrValue(AttrType::AT_CRIT_VALUE);
  if (target) value -= target->attrMgr->GetAttrValue(AttrType::AT_CRIT_VALUE_DEC);
  value = std::max<std::int64_t>(value, 0);
  const std::int64_t rate = Div(value * 1000, value + avgLevel_ * args.criteRateParam1 + args.criteRateParam2);
  return int(rate + GetAttrValue(AttrType::AT_CRIT_RATE));
}

std::int64_t AttrMgr::GetCritDmg(const Avatar* target) const {
  const BattleArgHelper& args = *owner_->battle.argHelper;
  const std::int64_t less = target ? target->attrMgr->GetAttrValue(AttrType::AT_CRIT_DMG_DEC) : 0;
  return std::max<std::int64_t>(GetAttrValue(AttrType::AT_CRIT_DMG) + args.criteDmg - less, args.minCritDamage);
}

std::int64_t AttrMgr::GetMagicDamageRate(int dmgType, std::string_view subType) const {
  return std::max<std::int64_t>(GetAttrRate(OfElement(AttrType::AT_MAGIC_FIRE_INC, dmgType), subType) +
                                    GetAttrRate(AttrType::AT_MAGIC_DMG, subType),
                                0);
}

std::int64_t AttrMgr::GetElementResRate(int dmgType, const Avatar& target, std::string_view subType) const {
  const BattleArgHelper& args = *owner_->battle.argHelper;
  const AttrMgr& other = *target.attrMgr;
  const std::int64_t resistance = std::min<std::int64_t>(
      args.elementReduceUpperLimit, other.GetAttrRate(OfElement(AttrType::AT_MAGIC_FIRE_DEC, dmgType), subType) +
                                        other.GetAttrRate(AttrType::AT_MAGIC_DMG_DEC, subType));
  const std::int64_t penetration = std::min<std::int64_t>(
      args.elementPeneUpperLimit, GetAttrRate(OfElement(AttrType::AT_MAGIC_FIRE_PENE, dmgType), subType) +
                                      GetAttrRate(AttrType::AT_MAGIC_PENE, subType));
  return std::max<std::int64_t>(resistance - penetration, 0);
}

int AttrMgr::RollCrit(const Avatar* target, bool& isCrit) const {
  isCrit = Roll(owner_->battle) < GetCritRate(target);
  return isCrit ? int(GetCritDmg(target)) : 1000;
}

std::int64_t AttrMgr::GetDamageRate(const Avatar& target, const DamageRateAsk& ask, bool& isCrit) const {
  const BattleArgHelper& args = *owner_->battle.argHelper;
  const std::int64_t crit = RollCrit(&target, isCrit);
  std::int64_t sum = ask.logicRate + ask.summonRate + GetAttrRate(AttrType::AT_DMG_INC, ask.subType) + 1000;
  const Monster* monster = target.AsMonster();
  if (monster && monster->IsMonsterBoss()) sum += GetAttrValue(AttrType::AT_BOSS_DMG, ask.subType);
  if (target.HasShield()) sum += GetAttrValue(AttrType::AT_SHIELD_DMG, ask.subType);
  sum -= std::min<std::int64_t>(target.attrMgr->GetAttrValue(AttrType::AT_DMG_DEC_RATE, ask.subType),
                                args.dmgDecUpperLimit);
  const std::int64_t bonus = 1000 + (ask.isElement ? GetMagicDamageRate(ask.dmgType, ask.subType) : 0);
  const std::int64_t left = 1000 - (ask.isElement ? GetElementResRate(ask.dmgType, target, ask.subType) : 0);
  return left * (bonus * (crit * std::max<std::int64_t>(sum, 0) / 1000) / 1000) / 1000;
}

std::int64_t AttrMgr::GetDamageRateNoTarget(const DamageRateAsk& ask, bool isShield, bool& isCrit) const {
  const std::int64_t crit = RollCrit(nullptr, isCrit);
  std::int64_t sum = ask.logicRate + ask.summonRate + GetAttrRate(AttrType::AT_DMG_INC, ask.subType) + 1000;
  if (isShield) sum += GetAttrValue(AttrType::AT_SHIELD_DMG, ask.subType);
  const std::int64_t bonus = 1000 + (ask.isElement ? GetMagicDamageRate(ask.dmgType, ask.subType) : 0);
  return bonus * (crit * std::max<std::int64_t>(sum, 0) / 1000) / 1000;
}

std::int64_t AttrMgr::GetExtDmgValue(int dmgType, const Avatar* target, bool isElement,
                                     std::string_view subType) const {
  std::int64_t extra = GetAttrInValue(AttrType::AT_DMG_INC, subType);
  if (!isElement) return extra;
  extra += GetAttrInValue(OfElement(AttrType::AT_MAGIC_FIRE_INC, dmgType)) + GetAttrInValue(AttrType::AT_MAGIC_DMG);
  if (!target) return extra;
  const std::int64_t penetration =
      GetAttrInValue(OfElement(AttrType::AT_MAGIC_FIRE_PENE, dmgType)) + GetAttrInValue(AttrType::AT_MAGIC_PENE);
  const std::int64_t resistance = target->attrMgr->GetAttrInValue(OfElement(AttrType::AT_MAGIC_FIRE_DEC, dmgType)) +
                                  target->attrMgr->GetAttrInValue(AttrType::AT_MAGIC_DMG_DEC);
  return extra - std::max<std::int64_t>(resistance - penetration, 0);
}

// ----- Defence -----

std::int64_t AttrMgr::GetGarrisonParam(std::int64_t hpRate) const {
  const std::int64_t garrison = GetAttrValue(AttrType::AT_GARRISON);
  if (garrison == 0) return 0;
  const auto param = [&](const BattleArgHelper& args) {
    return ToInt64(Curve(float(hpRate) / 1000, args.garrisonParamA, args.garrisonParamB, args.garrisonParamC,
                         args.garrisonParamD) *
                   double(garrison));
  };
  return owner_ ? param(*owner_->battle.argHelper) : param(BattleArgHelper());
}

std::int64_t AttrMgr::GetArmorReduceRate(const Avatar& attacker) const {
  const BattleArgHelper& args = *owner_->battle.argHelper;
  const AttrMgr& other = *attacker.attrMgr;
  const std::int64_t defence =
      GetAttrInValue(AttrType::AT_DEF) *
      (1000 + GetAttrRate(AttrType::AT_DEF) + GetGarrisonParam(owner_->healthMgr->GetHpRate())) / 1000;
  const std::int64_t left = std::max<std::int64_t>((1000 - other.GetAttrRate(AttrType::AT_ARMOR_PENE)) *
                                                       (defence - other.GetAttrInValue(AttrType::AT_ARMOR_PENE)) / 1000,
                                                   0);
  const std::int64_t rate = Div(left * 1000, left + other.avgLevel() * args.armorReduce1 + args.armorReduce2) -
                            other.GetAttrValue(AttrType::AT_ARMOR_DEC_PENE);
  return std::clamp<std::int64_t>(rate, 0, std::max(args.armorReduceUpperLimit, 0));
}

std::int64_t AttrMgr::GetParRate(const Avatar& attacker) const {
  const BattleArgHelper& args = *owner_->battle.argHelper;
  const AttrMgr& other = *attacker.attrMgr;
  const std::int64_t value = GetAttrValue(AttrType::AT_BLOCK_VALUE) - other.GetAttrValue(AttrType::AT_OUT_BLOCK);
  if (value < 1) return 0;
  const std::int64_t curve = Div(value * 1000, value + avgLevel_ * args.blockRate1 + args.blockRate2);
  return std::max<std::int64_t>(
      GetAttrValue(AttrType::AT_BLOCK_RATE) + curve - other.GetAttrValue(AttrType::AT_OUT_BLOCK_RATE), 0);
}

std::int64_t AttrMgr::GetRestraintDmgRate(const Avatar& attacker, bool& isPar) const {
  const std::int64_t armor = GetArmorReduceRate(attacker), block = GetParRate(attacker);
  isPar = block >= Roll(owner_->battle);  // without any chance to block, one hit in a thousand is
  const int left = isPar ? 1000 - owner_->battle.argHelper->blockReduceRate : 1000;
  return std::max<std::int64_t>(left * (1000 - armor) / 1000, 0);
}

// ----- Elements -----

int AttrMgr::GetElementResRate(const Battle& battle, int dmgType, int elementType) {
  if (elementType == 0) return 0;
  if (ElementRestraintConfig::Restrains(dmgType) == elementType) return battle.argHelper->elementResRate;
  if (ElementRestraintConfig::RestrainedBy(dmgType) == elementType) return -battle.argHelper->elementResRate;
  return 0;
}

int AttrMgr::GetPointedElementRate(const Battle& battle, int dmgType, int elementType) {
  if (elementType == 0) return 0;
  if (ElementRestraintConfig::Restrains(dmgType) == elementType) return battle.argHelper->shieldRestrainRate;
  if (ElementRestraintConfig::RestrainedBy(dmgType) == elementType) return -battle.argHelper->beShieldRestrainRate;
  return 0;
}

std::int64_t AttrMgr::GetShieldHpRate(const Avatar* attacker, const Avatar* target, int dmgType, int weaponPos) const {
  if (!target || weaponPos == 0) return 1000;
  const int shield = target->GetShieldElementType();
  const auto row = target->GetElementShieldData(dmgType, shield, weaponPos);
  if (!row) return 1000;
  std::int64_t bonus = 0;
  if (attacker && attacker->buffMgr) {
    DamageTypeData asked;
    asked.weaponPosition = weaponPos;
    bonus = const_cast<Avatar*>(attacker)->buffMgr->GetShieldIncDmDatas(asked, shield);
  }
  return bonus + row->damageFixRate + 1000;
}

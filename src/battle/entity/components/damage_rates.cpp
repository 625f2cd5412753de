/*
 * Turns the attributes of an attacker and a target into attack values, crits, damage rates, flat
 * additions and the share of damage that armour and block let through. The attacker's
 * GetDamageRate builds on the crit, magic and resistance methods; the target's GetRestraintDmgRate
 * builds on armour and block. Bonuses of one kind are added together first and the sums are then
 * multiplied, each product divided by 1000 at once. Attributes are read anew on each call, so
 * results follow the current state of both sides.
 */
#include "battle/entity/components/damage_rates.h"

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

// The damage formulas. Amounts are whole numbers of 64 bits and each division stands where it is written; a curve of
// floats gives only a factor, which enters as a fixed-point number.

namespace {
int Roll(Battle& battle) { return battle.random.Range(0, 1000); }

// The attribute of an element in one of the three families that have one for each.
AttrType OfElement(AttrType ofFire, int element) { return AttrType(Number(ofFire) + element - 1); }

// Low health: a power of the share of health left, and a line.
double Curve(float share, float a, float b, float c, float d) {
  // Computes a * share^b + c * share + d. The share runs from 0 to 1, so callers divide their per
  // mille health by 1000 first; at full health the result is a + c + d.
  return Pow(double(share), double(b)) * double(a) + double(c * share) + double(d);
}
}  // namespace

// Holds references to the side, its attributes and the battle's arguments, so the object must not
// outlive them.
DamageRates::DamageRates(const Avatar& side) : side_(side), attrs_(*side.attrMgr), args_(*side.battle.argHelper) {}

// ----- Attack -----

std::int64_t DamageRates::GetFinalAtkValue(std::int64_t attack, std::int64_t hpRate) const {
  return RaiseByHealth(attrs_, args_, attack, hpRate, 1, 1);
}

// Both attributes add to one factor instead of multiplying each other. Each contributes its curve
// at the current health, times the attribute, times the caller's weight.
std::int64_t DamageRates::RaiseByHealth(const AttrMgr& attrs, const BattleArgHelper& args, std::int64_t attack,
                                        std::int64_t hpRate, Fixed staminaWeight, Fixed enmityWeight) {
  const std::int64_t stamina = attrs.GetAttrValue(AttrType::AT_STAMINA),
                     enmity = attrs.GetAttrValue(AttrType::AT_ENMITY);
  // Without either attribute the attack is returned untouched and no power is computed.
  if (stamina == 0 && enmity == 0) return attack;
  const float rate = float(hpRate);
  // Per mille: 1000 leaves the attack as it is. A stamina of 200 with a curve value of 1 and a
  // weight of 1 makes it 1200.
  Fixed factor = 1000;
  if (stamina != 0) {
    factor += Fixed(Pow(double(args.staminaParamA * rate / 1000 - args.staminaParamB), double(args.staminaParamC))) *
              stamina * staminaWeight;
  }
  if (enmity != 0) {
    factor += Fixed(Curve(rate / 1000, args.enmityParamA, args.enmityParamB, args.enmityParamC, args.enmityParamD)) *
              enmity * enmityWeight;
  }
  // The raw number carries 32 fractional bits, so its product with the attack needs 128 bits. The
  // shift comes last to keep the fraction through the division: 2000 attack with a factor of 1250
  // gives 2500.
  return std::int64_t((__int128(attack) * factor.raw / 1000) >> 32);
}

// Crit value runs through a curve that flattens as it grows and that higher gear levels lower; the
// crit rate attribute is then added per mille. A value of 300 against a level part of 700 gives
// 300 * 1000 / 1000 = 300.
int DamageRates::GetCritRate(const Avatar* target) const {
  std::int64_t value = attrs_.GetAttrValue(AttrType::AT_CRIT_VALUE);
  if (target) value -= target->attrMgr->GetAttrValue(AttrType::AT_CRIT_VALUE_DEC);
  // The target's reduction can at most cancel the value; a negative one would turn the curve
  // around.
  value = std::max<std::int64_t>(value, 0);
  const std::int64_t rate =
      Div(value * 1000, value + attrs_.gearLevel() * args_.criteRateParam1 + args_.criteRateParam2);
  return int(rate + attrs_.GetAttrValue(AttrType::AT_CRIT_RATE));
}

// The base from the arguments and the attribute are summed, the target's reduction is taken off,
// and minCritDamage is the floor however large that reduction is.
std::int64_t DamageRates::GetCritDmg(const Avatar* target) const {
  const std::int64_t less = target ? target->attrMgr->GetAttrValue(AttrType::AT_CRIT_DMG_DEC) : 0;
  return std::max<std::int64_t>(attrs_.GetAttrValue(AttrType::AT_CRIT_DMG) + args_.criteDmg - less,
                                args_.minCritDamage);
}

// The bonus of the one element and the bonus for magic damage add up. The result is what comes on
// top of 1000, and it is kept from turning into a penalty.
std::int64_t DamageRates::GetMagicDamageRate(int dmgType, const Keywords& subType) const {
  return std::max<std::int64_t>(attrs_.GetAttrRate(OfElement(AttrType::AT_MAGIC_FIRE_INC, dmgType), subType) +
                                    attrs_.GetAttrRate(AttrType::AT_MAGIC_DMG, subType),
                                0);
}

// Resistance and penetration are each capped before they are subtracted, so resistance beyond its
// cap does not absorb penetration. With 900 resistance capped at 750 and 200 penetration, 550
// remains.
std::int64_t DamageRates::GetElementResRate(int dmgType, const Avatar& target, const Keywords& subType) const {
  const AttrMgr& other = *target.attrMgr;
  const std::int64_t resistance = std::min<std::int64_t>(
      args_.elementReduceUpperLimit, other.GetAttrRate(OfElement(AttrType::AT_MAGIC_FIRE_DEC, dmgType), subType) +
                                         other.GetAttrRate(AttrType::AT_MAGIC_DMG_DEC, subType));
  const std::int64_t penetration = std::min<std::int64_t>(
      args_.elementPeneUpperLimit, attrs_.GetAttrRate(OfElement(AttrType::AT_MAGIC_FIRE_PENE, dmgType), subType) +
                                       attrs_.GetAttrRate(AttrType::AT_MAGIC_PENE, subType));
  // Penetration can cancel resistance but gives no bonus beyond that.
  return std::max<std::int64_t>(resistance - penetration, 0);
}

// Draws once per call and reports the outcome in isCrit. A plain hit answers 1000, the neutral
// factor, so callers can multiply without asking which it was.
int DamageRates::RollCrit(const Avatar* target, bool& isCrit) const {
  isCrit = Roll(side_.battle) < GetCritRate(target);
  return isCrit ? int(GetCritDmg(target)) : 1000;
}

// Builds one additive sum of damage bonuses less the target's reduction, then multiplies it by the
// crit, the elemental bonus and what resistance leaves. The crit is drawn here, so calling twice
// for one hit would give two independent outcomes.
std::int64_t DamageRates::GetDamageRate(const Avatar& target, const Ask& ask, bool& isCrit) const {
  const std::int64_t crit = RollCrit(&target, isCrit);
  std::int64_t sum = ask.logicRate + ask.summonRate + attrs_.GetAttrRate(AttrType::AT_DMG_INC, ask.subType) + 1000;
  const Monster* monster = target.AsMonster();
  if (monster && monster->IsMonsterBoss()) sum += attrs_.GetAttrValue(AttrType::AT_BOSS_DMG, ask.subType);
  if (target.HasShield()) sum += attrs_.GetAttrValue(AttrType::AT_SHIELD_DMG, ask.subType);
  // The reduction is capped on its own before it meets the bonuses, so it takes off at most
  // dmgDecUpperLimit.
  sum -= std::min<std::int64_t>(target.attrMgr->GetAttrValue(AttrType::AT_DMG_DEC_RATE, ask.subType),
                                args_.dmgDecUpperLimit);
  const std::int64_t bonus = 1000 + (ask.isElement ? GetMagicDamageRate(ask.dmgType, ask.subType) : 0);
  const std::int64_t left = 1000 - (ask.isElement ? GetElementResRate(ask.dmgType, target, ask.subType) : 0);
  // A crit of 1500 and a sum of 1200 give 1800, a bonus of 1100 makes it 1980, and 800 left after
  // resistance makes it 1584. Each division drops the fraction, so another order could change the
  // last digit.
  return left * (bonus * (crit * std::max<std::int64_t>(sum, 0) / 1000) / 1000) / 1000;
}

// Follows GetDamageRate without the terms that need a target: boss bonus, damage reduction and
// resistance. The caller says whether the shield bonus applies.
std::int64_t DamageRates::GetDamageRateNoTarget(const Ask& ask, bool isShield, bool& isCrit) const {
  const std::int64_t crit = RollCrit(nullptr, isCrit);
  std::int64_t sum = ask.logicRate + ask.summonRate + attrs_.GetAttrRate(AttrType::AT_DMG_INC, ask.subType) + 1000;
  if (isShield) sum += attrs_.GetAttrValue(AttrType::AT_SHIELD_DMG, ask.subType);
  const std::int64_t bonus = 1000 + (ask.isElement ? GetMagicDamageRate(ask.dmgType, ask.subType) : 0);
  return bonus * (crit * std::max<std::int64_t>(sum, 0) / 1000) / 1000;
}

// The flat counterpart of the rates: amounts to add, not per mille. Non-elemental damage takes the
// general part alone.
std::int64_t DamageRates::GetExtDmgValue(int dmgType, const Avatar* target, bool isElement,
                                         const Keywords& subType) const {
  std::int64_t extra = attrs_.GetAttrInValue(AttrType::AT_DMG_INC, subType);
  if (!isElement) return extra;
  extra += attrs_.GetAttrInValue(OfElement(AttrType::AT_MAGIC_FIRE_INC, dmgType)) +
           attrs_.GetAttrInValue(AttrType::AT_MAGIC_DMG);
  if (!target) return extra;
  const std::int64_t penetration = attrs_.GetAttrInValue(OfElement(AttrType::AT_MAGIC_FIRE_PENE, dmgType)) +
                                   attrs_.GetAttrInValue(AttrType::AT_MAGIC_PENE);
  const std::int64_t resistance = target->attrMgr->GetAttrInValue(OfElement(AttrType::AT_MAGIC_FIRE_DEC, dmgType)) +
                                  target->attrMgr->GetAttrInValue(AttrType::AT_MAGIC_DMG_DEC);
  // Penetration offsets resistance down to zero at most, but the remaining resistance may exceed
  // the bonuses. With 50 extra, 120 resistance and 20 penetration the result is -50.
  return extra - std::max<std::int64_t>(resistance - penetration, 0);
}

// ----- Defence -----

std::int64_t DamageRates::GetGarrisonParam(const AttrMgr& attrs, const BattleArgHelper& args, std::int64_t hpRate) {
  // The result is per mille and joins the defence rate in GetArmorReduceRate.
  const std::int64_t garrison = attrs.GetAttrValue(AttrType::AT_GARRISON);
  if (garrison == 0) return 0;
  return ToInt64(
      Curve(float(hpRate) / 1000, args.garrisonParamA, args.garrisonParamB, args.garrisonParamC, args.garrisonParamD) *
      double(garrison));
}

// Works in three steps: the side's own defence, raised by its rates and by garrison at its current
// health; what the attacker's penetration leaves of it; and a curve that turns this into a per
// mille reduction.
std::int64_t DamageRates::GetArmorReduceRate(const Avatar& attacker) const {
  const AttrMgr& other = *attacker.attrMgr;
  const std::int64_t defence =
      attrs_.GetAttrInValue(AttrType::AT_DEF) *
      (1000 + attrs_.GetAttrRate(AttrType::AT_DEF) + GetGarrisonParam(attrs_, args_, side_.healthMgr->GetHpRate())) /
      1000;
  // Flat penetration comes off before the percentage: 1000 defence less 200, with a penetration
  // rate of 250, leaves 750 * 800 / 1000 = 600.
  const std::int64_t left = std::max<std::int64_t>((1000 - other.GetAttrRate(AttrType::AT_ARMOR_PENE)) *
                                                       (defence - other.GetAttrInValue(AttrType::AT_ARMOR_PENE)) / 1000,
                                                   0);
  // The attacker's level weakens the armour: 600 against a level part of 1400 gives 300. The
  // attacker's AT_ARMOR_DEC_PENE is then taken off that rate directly.
  const std::int64_t rate = Div(left * 1000, left + other.avgLevel() * args_.armorReduce1 + args_.armorReduce2) -
                            other.GetAttrValue(AttrType::AT_ARMOR_DEC_PENE);
  return std::clamp<std::int64_t>(rate, 0, std::max(args_.armorReduceUpperLimit, 0));
}

std::int64_t DamageRates::GetParRate(const Avatar& attacker) const {
  const AttrMgr& other = *attacker.attrMgr;
  const std::int64_t value = attrs_.GetAttrValue(AttrType::AT_BLOCK_VALUE) - other.GetAttrValue(AttrType::AT_OUT_BLOCK);
  // Once the attacker cancels the whole block value, the flat block rate does not count either.
  if (value < 1) return 0;
  // Here the level is that of the blocking side's own gear, unlike the armour curve, which uses
  // the attacker's.
  const std::int64_t curve = Div(value * 1000, value + attrs_.gearLevel() * args_.blockRate1 + args_.blockRate2);
  return std::max<std::int64_t>(
      attrs_.GetAttrValue(AttrType::AT_BLOCK_RATE) + curve - other.GetAttrValue(AttrType::AT_OUT_BLOCK_RATE), 0);
}

std::int64_t DamageRates::GetRestraintDmgRate(const Avatar& attacker, bool& isPar) const {
  const std::int64_t armor = GetArmorReduceRate(attacker), block = GetParRate(attacker);
  isPar = block >= Roll(side_.battle);  // without any chance to block, one hit in a thousand is
  const int left = isPar ? 1000 - args_.blockReduceRate : 1000;
  // Block and armour multiply: with a blockReduceRate of 300 and an armour rate of 400, 700 * 600
  // / 1000 = 420 per mille gets through.
  return std::max<std::int64_t>(left * (1000 - armor) / 1000, 0);
}

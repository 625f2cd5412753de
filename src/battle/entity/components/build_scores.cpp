#include "battle/entity/components/build_scores.h"

#include <algorithm>
#include <limits>

#include "base/integer.h"
#include "battle/arg_helper.h"
#include "battle/data/build/build_spells.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/damage_rates.h"
#include "config/arguments.h"
#include "config/tables/item.h"
#include "config/tables/spell.h"

// Scores mix whole numbers, whose divisions stand where they are written, with weights of single precision.

namespace {
constexpr int kAllElements = 6;
constexpr int kScoredElements = 3;  // fire, water and wind count for penetration and resistance
constexpr auto kNoLimit = std::numeric_limits<std::int64_t>::max();

float Weight(ScoreArg row) { return float(Number(Arg(row))); }

int SumRates(const BuildRules::SpellSum& sum, float SpellData::*rate) {
  float rates = 0;
  for (const SpellData* row : BuildRules::RowsOf(sum)) rates += row->*rate;
  return ToInt32(rates * 1000);
}

int WeaponElement(const AvatarData& build, int slot) {
  for (const EquipInfoData& equip : build.equipDatas) {
    if (int(equip.curPos) != slot) continue;
    const auto item = ConfigUtility::GetItemData(equip.equipId);
    return item ? item->weaponElement : 0;
  }
  return 0;
}

// The rates of the first elements but one, each with `more` added and cut off at the limit.
std::int64_t SumElements(const AttrMgr& attrs, AttrType ofFire, int elements, int except, std::int64_t more,
                         std::int64_t limit) {
  std::int64_t sum = 0;
  for (int element = 1; element <= elements; ++element) {
    if (element != except) sum += std::min(more + attrs.GetAttrRate(AttrType(Number(ofFire) + element - 1)), limit);
  }
  return sum;
}

int ElementPenetrationBonus(const AttrMgr& attrs, int element, const BattleArgHelper& args) {
  const std::int64_t all = attrs.GetAttrRate(AttrType::AT_MAGIC_PENE), limit = args.elementPeneUpperLimit;
  const std::int64_t own =
      element == 0 ? 0 : attrs.GetAttrRate(AttrType(Number(AttrType::AT_MAGIC_FIRE_PENE) + element - 1));
  const std::int64_t others = SumElements(attrs, AttrType::AT_MAGIC_FIRE_PENE, kScoredElements, element, all, limit);
  return ToInt32(Weight(ScoreArg::kElementPeneParam) *
                     (Weight(ScoreArg::kOtherElementPeneParam) * float(others) + float(std::min(all + own, limit))) +
                 1000);
}

int ElementDamageBonus(const AttrMgr& attrs, int element) {
  const std::int64_t own =
      element == 0 ? 0 : attrs.GetAttrRate(AttrType(Number(AttrType::AT_MAGIC_FIRE_INC) + element - 1));
  const std::int64_t others = SumElements(attrs, AttrType::AT_MAGIC_FIRE_INC, kAllElements, element, 0, kNoLimit);
  return ToInt32(Weight(ScoreArg::kOtherElementDmgParam) * float(others) +
                 float(attrs.GetAttrRate(AttrType::AT_MAGIC_DMG) + own + 1000));
}

int ExtraDamageBonus(const AttrMgr& attrs) {
  return ToInt32(Weight(ScoreArg::kBossDmgScore) * float(attrs.GetAttrValue(AttrType::AT_BOSS_DMG)) +
                 float(attrs.GetAttrRate(AttrType::AT_DMG_INC) + 1000) +
                 Weight(ScoreArg::kWeaponDmgScore) * float(attrs.GetAttrRate(AttrType::AT_WEAPON_DMG)) +
                 Weight(ScoreArg::kSkillDmgScore) * float(attrs.GetAttrValue(AttrType::AT_SKILL_RATE)) +
                 Weight(ScoreArg::kSummonDmgScore) * float(attrs.GetAttrValue(AttrType::AT_SUMMON_DMG)));
}

int ArmourPenetrationBonus(const AttrMgr& attrs) {
  const float armor = Weight(ScoreArg::kTargetArmor), pierced = float(attrs.GetAttrRate(AttrType::AT_ARMOR_PENE));
  const float left = armor * (1000 - pierced) / (1000 - armor * pierced) * 1000 -
                     float(attrs.GetAttrValue(AttrType::AT_ARMOR_DEC_PENE));
  return ToInt32((1000 - std::max(left, 0.0f)) / (1 - armor));
}
}  // namespace

void BuildScores::AddSkills(AttrMgr& attrs, int slot, const BattlePlayerData& player) {
  const auto spells = BuildRules::GetScoreSpells(player.avatarData, player.servantDatas, slot);
  for (const SpellData* row : BuildRules::RowsOf(spells)) attrs.AddTemporary(row->scoreAttr);
}

void BuildScores::AddServants(AttrMgr& attrs, const EquipInfoData& weapon,
                              std::span<const BattleServantData> servants) {
  for (const BattleServantData& servant : BuildRules::GetWeaponServants(weapon, servants)) {
    const std::int64_t attack = BuildRules::GetServantAttack(servant);
    attrs.SetupTmpAttrData(AttrType::AT_ATK_MAX, attack, 0);
    attrs.SetupTmpAttrData(AttrType::AT_ATK_MIN, attack, 0);
  }
}

int BuildScores::Attack(const AttrMgr& attrs, int slot, const BattlePlayerData& player) {
  const BattleArgHelper args;
  const std::int64_t attack = DamageRates::RaiseByHealth(
      attrs, args, (attrs.GetAttrValue(AttrType::AT_ATK_MIN) + attrs.GetAttrValue(AttrType::AT_ATK_MAX)) / 2, 1000,
      Fixed(Weight(ScoreArg::kStaminaScore)), Fixed(Weight(ScoreArg::kEnmityScore)));
  const std::int64_t crit = attrs.GetAttrValue(AttrType::AT_CRIT_RATE);
  const std::int64_t value =
      (crit * (attrs.GetAttrValue(AttrType::AT_CRIT_DMG) + args.criteDmg) / 1000 - crit + 1000) * attack / 1000;

  const int element = WeaponElement(player.avatarData, slot);
  std::int64_t score = ElementPenetrationBonus(attrs, element, args) * value / 1000;
  score = ElementDamageBonus(attrs, element) * score / 1000;
  score = ExtraDamageBonus(attrs) * score / 1000;
  score = ArmourPenetrationBonus(attrs) * score / 1000;
  score += attrs.GetAttrValue(AttrType::AT_ADD_DMG) * value / 1000;

  BuildRules::SpellSum spells = BuildRules::GetScoreSpells(player.avatarData, player.servantDatas, slot);
  spells.Add(BuildRules::GetWeaponPartsSpellIds(player.equipPartDatas, slot));
  score = score * (SumRates(spells, &SpellData::atkScoreRate) + 1000) / 1000;
  return ToInt32(Weight(ScoreArg::kAttackScore) * float(score));
}

int BuildScores::Defence(const AttrMgr& attrs, int slot, const BattlePlayerData& player) {
  const BattleArgHelper args;
  const std::int64_t defence =
      attrs.GetAttrInValue(AttrType::AT_DEF) *
      (attrs.GetAttrRate(AttrType::AT_DEF) + DamageRates::GetGarrisonParam(attrs, args, 1000) + 1000) / 1000;
  const std::int64_t armor =
      std::min<std::int64_t>(Div(defence * 1000, defence + args.armorReduce2 + args.armorReduce1 * attrs.avgLevel()),
                             args.armorReduceUpperLimit);
  const std::int64_t resistance =
      SumElements(attrs, AttrType::AT_MAGIC_FIRE_DEC, kScoredElements, 0, attrs.GetAttrRate(AttrType::AT_MAGIC_DMG_DEC),
                  args.elementReduceUpperLimit) /
      kScoredElements;
  const std::int64_t cut = std::min<std::int64_t>(attrs.GetAttrValue(AttrType::AT_DMG_DEC_RATE), args.dmgDecUpperLimit);

  std::int64_t health = attrs.GetAttrValue(AttrType::AT_HP);
  for (const std::int64_t less : {armor, resistance, cut}) health = health * Div(1000000, 1000 - less) / 1000;
  const int spells =
      SumRates(BuildRules::GetScoreSpells(player.avatarData, player.servantDatas, slot), &SpellData::defScoreRate);
  return ToInt32((Weight(ScoreArg::kCureScore) * float(attrs.GetAttrValue(AttrType::AT_CURE_INC_RATE)) + 1000) *
                 float(health) / 1000 * float(spells + 1000) / 1000 * Weight(ScoreArg::kDefenceScore));
}

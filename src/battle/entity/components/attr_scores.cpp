#include <algorithm>
#include <limits>

#include "base/integer.h"
#include "battle/arg_helper.h"
#include "battle/data/build/build_spells.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/effect_mgr.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/equipentry.h"
#include "config/tables/item.h"
#include "config/tables/soulhostelslevel.h"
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

List<AttrData> AttrsOf(std::string_view cell) {
  List<AttrData> attrs;
  for (const AttrEntry& attr : AttrList(cell)) attrs.push_back({attr.type, attr.value, attr.rate});
  return attrs;
}
}  // namespace

// ----- What a build's skills and servants add -----

void AttrMgr::SetupSkillAttrs(int weaponType, const BattlePlayerData& player) {
  for (const SpellData* row : BuildRules::RowsOf(BuildRules::GetScoreSpells(build_, player.servantDatas, weaponType))) {
    SetTmpAttrDatas(AttrsOf(row->scoreAttr), true);
  }
}

void AttrMgr::SetupWeaponServantAttrs(const EquipInfoData& weapon, std::span<const BattleServantData> servants) {
  for (const BattleServantData& servant : BuildRules::GetWeaponServants(weapon, servants)) {
    const std::int64_t attack = BuildRules::GetServantAttack(servant);
    SetupTmpAttrData(AttrType::AT_ATK_MAX, attack, 0);
    SetupTmpAttrData(AttrType::AT_ATK_MIN, attack, 0);
  }
}

void AttrMgr::SetupSoulHostelAttrs(std::span<const BattleSoulHostelData> hostels) {
  for (const BattleSoulHostelData& hostel : hostels) {
    if (hostel.level <= 0) continue;
    for (const SoulhostelslevelData& row : GetConfigDic<SoulhostelslevelData>()) {
      if (row.groupId != hostel.tplId || row.level != hostel.level) continue;
      SetTmpAttrDatas(AttrsOf(row.atkRate), true);
      break;
    }
  }
}

void AttrMgr::ActiveEquipEffects() {
  if (!owner_ || !owner_->effectMgr) return;
  for (const EquipInfoData& equip : build_.equipDatas) {
    for (const int id : equip.attrIds) {
      const auto row = GetConfigDic<EquipentryData>().Find(id);
      if (row) owner_->effectMgr->SetupEffect(owner_, row->entryJson, nullptr);
    }
  }
}

// ----- Attack -----

int AttrMgr::GetAtkScoreValue(int weaponType, const BattlePlayerData& player) const {
  const BattleArgHelper args;
  const std::int64_t attack =
      RaiseByHealth(args, (GetAttrValue(AttrType::AT_ATK_MIN) + GetAttrValue(AttrType::AT_ATK_MAX)) / 2, 1000,
                    Fixed(Weight(ScoreArg::kStaminaScore)), Fixed(Weight(ScoreArg::kEnmityScore)));
  const std::int64_t crit = GetAttrValue(AttrType::AT_CRIT_RATE);
  const std::int64_t value =
      (crit * (GetAttrValue(AttrType::AT_CRIT_DMG) + args.criteDmg) / 1000 - crit + 1000) * attack / 1000;

  std::int64_t score = GetElementPeneScoreBonus(weaponType, args) * value / 1000;
  score = GetElementDmgScoreBonus(weaponType) * score / 1000;
  score = GetExtraDmgScoreBonus() * score / 1000;
  score = GetArmorPeneScoreBonus() * score / 1000;
  score += GetAttrValue(AttrType::AT_ADD_DMG) * value / 1000;

  BuildRules::SpellSum spells = BuildRules::GetScoreSpells(build_, player.servantDatas, weaponType);
  spells.Add(BuildRules::GetWeaponPartsSpellIds(player.equipPartDatas, weaponType));
  score = score * (SumRates(spells, &SpellData::atkScoreRate) + 1000) / 1000;
  return ToInt32(Weight(ScoreArg::kAttackScore) * float(score));
}

int AttrMgr::WeaponElement(int weaponType) const {
  for (const EquipInfoData& equip : build_.equipDatas) {
    if (int(equip.curPos) != weaponType) continue;
    const auto item = ConfigUtility::GetItemData(equip.equipId);
    return item ? item->weaponElement : 0;
  }
  return 0;
}

// The rates of the first elements but one, each with `more` added and cut off at the limit.
std::int64_t AttrMgr::SumElements(AttrType ofFire, int elements, int except, std::int64_t more,
                                  std::int64_t limit) const {
  std::int64_t sum = 0;
  for (int element = 1; element <= elements; ++element) {
    if (element != except) sum += std::min(more + GetAttrRate(AttrType(Number(ofFire) + element - 1)), limit);
  }
  return sum;
}

int AttrMgr::GetElementPeneScoreBonus(int weaponType, const BattleArgHelper& args) const {
  const int element = WeaponElement(weaponType);
  const std::int64_t all = GetAttrRate(AttrType::AT_MAGIC_PENE), limit = args.elementPeneUpperLimit;
  const std::int64_t own = element == 0 ? 0 : GetAttrRate(AttrType(Number(AttrType::AT_MAGIC_FIRE_PENE) + element - 1));
  const std::int64_t others = SumElements(AttrType::AT_MAGIC_FIRE_PENE, kScoredElements, element, all, limit);
  return ToInt32(Weight(ScoreArg::kElementPeneParam) *
                     (Weight(ScoreArg::kOtherElementPeneParam) * float(others) + float(std::min(all + own, limit))) +
                 1000);
}

int AttrMgr::GetElementDmgScoreBonus(int weaponType) const {
  const int element = WeaponElement(weaponType);
  const std::int64_t own = element == 0 ? 0 : GetAttrRate(AttrType(Number(AttrType::AT_MAGIC_FIRE_INC) + element - 1));
  const std::int64_t others = SumElements(AttrType::AT_MAGIC_FIRE_INC, kAllElements, element, 0, kNoLimit);
  return ToInt32(Weight(ScoreArg::kOtherElementDmgParam) * float(others) +
                 float(GetAttrRate(AttrType::AT_MAGIC_DMG) + own + 1000));
}

int AttrMgr::GetExtraDmgScoreBonus() const {
  return ToInt32(Weight(ScoreArg::kBossDmgScore) * float(GetAttrValue(AttrType::AT_BOSS_DMG)) +
                 float(GetAttrRate(AttrType::AT_DMG_INC) + 1000) +
                 Weight(ScoreArg::kWeaponDmgScore) * float(GetAttrRate(AttrType::AT_WEAPON_DMG)) +
                 Weight(ScoreArg::kSkillDmgScore) * float(GetAttrValue(AttrType::AT_SKILL_RATE)) +
                 Weight(ScoreArg::kSummonDmgScore) * float(GetAttrValue(AttrType::AT_SUMMON_DMG)));
}

int AttrMgr::GetArmorPeneScoreBonus() const {
  const float armor = Weight(ScoreArg::kTargetArmor), pierced = float(GetAttrRate(AttrType::AT_ARMOR_PENE));
  const float left =
      armor * (1000 - pierced) / (1000 - armor * pierced) * 1000 - float(GetAttrValue(AttrType::AT_ARMOR_DEC_PENE));
  return ToInt32((1000 - std::max(left, 0.0f)) / (1 - armor));
}

// ----- Defence -----

int AttrMgr::GetDefScoreValue(int weaponType, const BattlePlayerData& player) const {
  const BattleArgHelper args;
  const std::int64_t defence =
      GetAttrInValue(AttrType::AT_DEF) * (GetAttrRate(AttrType::AT_DEF) + GetGarrisonParam(1000) + 1000) / 1000;
  const std::int64_t armor = std::min<std::int64_t>(
      Div(defence * 1000, defence + args.armorReduce2 + args.armorReduce1 * avgLevel()), args.armorReduceUpperLimit);
  const std::int64_t resistance = SumElements(AttrType::AT_MAGIC_FIRE_DEC, kScoredElements, 0,
                                              GetAttrRate(AttrType::AT_MAGIC_DMG_DEC), args.elementReduceUpperLimit) /
                                  kScoredElements;
  const std::int64_t cut = std::min<std::int64_t>(GetAttrValue(AttrType::AT_DMG_DEC_RATE), args.dmgDecUpperLimit);

  std::int64_t health = GetAttrValue(AttrType::AT_HP);
  for (const std::int64_t less : {armor, resistance, cut}) health = health * Div(1000000, 1000 - less) / 1000;
  const int spells =
      SumRates(BuildRules::GetScoreSpells(build_, player.servantDatas, weaponType), &SpellData::defScoreRate);
  return ToInt32((Weight(ScoreArg::kCureScore) * float(GetAttrValue(AttrType::AT_CURE_INC_RATE)) + 1000) *
                 float(health) / 1000 * float(spells + 1000) / 1000 * Weight(ScoreArg::kDefenceScore));
}

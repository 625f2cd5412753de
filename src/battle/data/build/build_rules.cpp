/*
 * Works out qualities, attributes and spells of a build from the config tables. A level gives a
 * base quality, to which equipment adds its own bonus and that of its slot; group, quality and
 * tier then select the row with the base values, which grow with the level. Growth and rates are
 * in thousandths, and integer division drops the fractions. What isn't found in a table gives
 * null, an empty list or no bonus, so callers must expect results without entries.
 */
#include "battle/data/build/build_rules.h"

#include <algorithm>
#include <iterator>

#include "base/log.h"
#include "base/text.h"
#include "config/cells.h"
#include "config/enums/attrtype.h"
#include "config/tables/bodyenhancequality.h"
#include "config/tables/equipposgrade.h"
#include "config/tables/equipquality.h"
#include "config/tables/equipqualitylimit.h"
#include "config/tables/heroquality.h"
#include "config/tables/heroqualitylimit.h"
#include "config/tables/herospellex.h"
#include "config/tables/herospellgroup.h"
#include "config/tables/item.h"
#include "config/tables/monsterquality.h"
#include "config/tables/randombuffspell.h"

namespace {
// The quality of the last row that the level reaches; rows stand in the order of their levels.
template <class Row>
int QualityOfLevel(int level) {
  // Stays 1 for a level below the first row. With rows at levels 1, 10 and 20 and qualities 1, 2
  // and 3, level 15 passes two rows, stops at the third and gives 2. Rows out of order would end
  // the search too early.
  int quality = 1;
  for (const Row& row : GetConfigDic<Row>()) {
    if (row.level > level) break;
    quality = row.quality;
  }
  return quality;
}

// Walks the table from its start and takes the first row that fits, so the order of rows decides
// between duplicates.
template <class Row, class Fits>
Ref<const Row> FindRow(Fits fits) {
  for (const Row& row : GetConfigDic<Row>()) {
    if (fits(row)) return &row;
  }
  return nullptr;
}
}  // namespace

namespace BuildRules {

int GetHeroQuality(int level) { return QualityOfLevel<HeroqualitylimitData>(level); }

int GetEquipQuality(int level) { return QualityOfLevel<EquipqualitylimitData>(level); }

int CalculateQuality(const EquipInfoData& equip, const AvatarData& build) {
  // The parts add up: quality 4 by level, 1 of the item's own and 2 from the grade of its slot
  // make 7. A slot or grade that isn't found adds nothing.
  int quality = GetEquipQuality(int(equip.equipLevel)) + equip.addQuality;
  if (const auto slot = build.equipPosLevels.find(int(equip.curPos)); slot != build.equipPosLevels.end()) {
    if (const auto grade = GetConfigDic<EquipposgradeData>().Find(int(slot->second.grade)))
      quality += grade->addQuality;
  }
  return quality;
}

Ref<const HeroqualityData> GetHeroQualityData(int group, int quality) {
  return FindRow<HeroqualityData>(
      [&](const auto& row) { return row.attributeQuality == group && row.qualityLevel == quality; });
}

Ref<const EquipqualityData> GetEquipQualityData(int group, int quality, int tier) {
  return FindRow<EquipqualityData>([&](const auto& row) {
    return row.attributeQuality == group && row.qualityLevel == quality && row.tier == tier;
  });
}

Ref<const MonsterqualityData> GetMonsterQualityData(int group, int quality) {
  return FindRow<MonsterqualityData>([&](const auto& row) { return row.qualityID == group && row.level == quality; });
}

Ref<const RandombuffspellData> GetRogueRandomBuffSpell(int buffId, int quality, int level) {
  return FindRow<RandombuffspellData>(
      [&](const auto& row) { return row.buffId == buffId && row.quality == quality && row.level == level; });
}

std::string_view EntryOfStar(std::string_view list, char separator, int star) {
  const Split entries(list, separator);
  // Must come before the division by the number of entries. Stars beyond the last entry wrap
  // round: in a list of three, star 4 takes entry 1, the second; a negative star takes the first.
  if (list.empty()) return {};
  return *std::next(entries.begin(), std::max(star, 0) % std::distance(entries.begin(), entries.end()));
}

List<AttrData> GetEquipAttrDatas(const EquipInfoData& equip, const AvatarData& build) {
  const auto item = ConfigUtility::GetItemData(equip.equipId);
  if (!item) return {};
  // The entry for the star holds the attribute group and a rate in thousandths; a group below 1
  // means that the item gives no attributes.
  const auto [group, rate] = CellFields<int, 2>(EntryOfStar(item->equipAttributeQuality, '|', equip.equipStar));
  if (group < 1) return {};
  const auto row = GetEquipQualityData(group, CalculateQuality(equip, build), equip.tier);
  if (!row) return {};

  // At level 11, base 100 and upgrade 5000 give 100 + 10 * 5000 / 1000 = 150; a rate of 1200 makes
  // it 180, and a fix of 1000 leaves that as it is. The products are taken in 64 bits, since they
  // can outgrow an int before they are divided.
  const auto amount = [&, rate = std::int64_t(rate)](int base, int upgrade) {
    const std::int64_t value = base + (std::int64_t(equip.equipLevel) - 1) * upgrade / 1000;
    return item->equipQualityFix * (value * rate / 1000) / 1000;
  };
  const auto attack = amount(row->atkValue, row->atkValueUpgrade);
  return {{Number(AttrType::AT_ATK_MIN), attack},
          {Number(AttrType::AT_ATK_MAX), attack},
          {Number(AttrType::AT_DEF), amount(row->defBase, row->defUpgrade)},
          {Number(AttrType::AT_HP), amount(row->hpBase, row->hpUpgrade)},
          {Number(AttrType::AT_WEAPON_ATK_MAX), amount(row->atkBaseMax, row->atkUpgradeMax)},
          {Number(AttrType::AT_WEAPON_ATK_MIN), amount(row->atkBaseMin, row->atkUpgradeMin)}};
}

List<AttrData> GetHeroChipsAttrs(std::span<const HeroChipData> chips, int chipQualityLevel) {
  List<AttrData> attrs;
  if (chips.empty()) return attrs;
  const auto row = GetConfigDic<BodyenhancequalityData>().Find(chipQualityLevel);
  if (!row) {
    Log::Info("Not found chip quality level");
    return attrs;
  }
  for (const HeroChipData& chip : chips) {
    const auto amount = [&](int base, int upgrade) {
      // A chip below level 1 counts nothing, not even its base. At level 3, base 20 and upgrade
      // 1500 give 20 + 2 * 1500 / 1000 = 23.
      return chip.level < 1 ? 0 : base + (chip.level - 1) * upgrade / 1000;
    };
    const int attack = amount(row->bodyAtk, row->bodyAtkUpgrade);
    // Entries are added for each chip and not summed, so a type occurs as often as there are
    // chips.
    attrs.push_back({Number(AttrType::AT_ATK_MIN), attack});
    attrs.push_back({Number(AttrType::AT_ATK_MAX), attack});
    attrs.push_back({Number(AttrType::AT_DEF), amount(row->bodyDef, row->bodyDefUpgrade)});
    attrs.push_back({Number(AttrType::AT_HP), amount(row->bodyHp, row->bodyHpUpgrade)});
  }
  return attrs;
}

List<int> GetAvatarBookSkills(const AvatarData& build, bool isBasic, int equipPos) {
  List<int> spells;
  for (const AvatarBookSkillData& book : build.avatarBookSkillDatas) {
    if (book.weaponPos != equipPos) continue;
    for (const HerospellgroupData& row : GetConfigDic<HerospellgroupData>()) {
      if (row.groupId == book.spellGroup && row.level == int(book.level)) spells.push_back(row.spellId);
    }
    // The basic list ends with the spells of the group; the full one also takes the extra effects,
    // leaving out ids that the table lacks. Spells that occur twice are kept twice.
    if (isBasic) continue;
    for (const int id : book.exEffectIds) {
      if (const auto extra = GetConfigDic<HerospellexData>().Find(id)) spells.push_back(extra->spellId);
    }
  }
  return spells;
}

}  // namespace BuildRules

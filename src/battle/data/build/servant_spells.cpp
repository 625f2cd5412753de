#include <algorithm>

#include "battle/data/build/build_spells.h"
#include "config/cells.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/heroicsoulgrade.h"
#include "config/tables/heroicsoulquality.h"
#include "config/tables/heroicsoulspell.h"
#include "config/tables/heroicsoulstar.h"
#include "config/tables/item.h"

namespace {
template <class Visit>
void ForEachSoulSpell(int group, int level, Visit visit) {
  for (const HeroicsoulspellData& row : GetConfigDic<HeroicsoulspellData>()) {
    if (row.groupId == group && row.spellLevel == level) visit(row.spellId);
  }
}

bool FitsElement(int spellElement, const ItemData* weapon) {
  return spellElement < 1 || !weapon || spellElement == weapon->weaponElement;
}
}  // namespace

int BattleServantData::skillLevel() const {
  const auto grade = GetConfigDic<HeroicsoulgradeData>().Find(stageLevel);
  return grade ? grade->passiveSkill : 0;
}

int BattleServantData::shapeLevel() const {
  const auto grade = GetConfigDic<HeroicsoulgradeData>().Find(stageLevel);
  return grade ? grade->transformSkill : 0;
}

int BattleServantData::transformSpellId() const {
  int spellId = 0;
  if (const auto soul = GetConfigDic<HeroicsoulData>().Find(tplId)) {
    ForEachSoulSpell(soul->transformAttack, shapeLevel(), [&](int id) { spellId = id; });
  }
  return spellId;
}

namespace BuildRules {

List<int> GetServantSpells(const BattleServantData& servant, const ItemData* weapon, ServantSpells what) {
  List<int> spells;
  const auto soul = GetConfigDic<HeroicsoulData>().Find(servant.tplId);
  if (!soul) return spells;
  const auto add = [&](int id) { spells.push_back(id); };
  if (what != ServantSpells::kRogueRun) ForEachSoulSpell(soul->spellGroupId, servant.skillLevel(), add);
  for (const HeroicsoulstarData& row : GetConfigDic<HeroicsoulstarData>()) {
    const bool isReached = row.groupId == soul->starGroupId && row.starLevel <= servant.starLevel;
    if (isReached && row.spellId > 0 && FitsElement(row.spellElement, weapon)) add(row.spellId);
  }
  const bool isScore = what == ServantSpells::kScore;
  const auto isUnlocked = [&](int grade) { return grade < 1 || servant.stageLevel >= grade; };
  if (soul->levelSpell > 0 && (isScore || isUnlocked(soul->lvSpellUnlock)) &&
      FitsElement(soul->levelSpellElement, weapon)) {
    add(soul->levelSpell);
  }
  const auto grade = GetConfigDic<HeroicsoulgradeData>().Find(servant.stageLevel);
  if (!isScore && grade && soul->exSpellGroup > 0 && isUnlocked(soul->exSpellUnlock)) {
    ForEachSoulSpell(soul->exSpellGroup, grade->exSkill, add);
  }
  return spells;
}

std::int64_t GetServantAttack(const BattleServantData& servant) {
  const auto soul = GetConfigDic<HeroicsoulData>().Find(servant.tplId);
  const auto grade = GetConfigDic<HeroicsoulgradeData>().Find(servant.stageLevel);
  if (!soul || !grade) return 0;
  for (const HeroicsoulqualityData& row : GetConfigDic<HeroicsoulqualityData>()) {
    if (row.attributeQuality != soul->qualityId || row.qualityLevel != grade->qualityLevel) continue;
    return row.atkValue + std::int64_t(row.atkValueUpgrade) * (servant.servantLevel - 1) / 1000;
  }
  return 0;
}

}  // namespace BuildRules

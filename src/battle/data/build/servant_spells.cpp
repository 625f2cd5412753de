#include <algorithm>

#include "battle/data/build/build_spells.h"
#include "config/cells.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/heroicsoulgrade.h"
#include "config/tables/heroicsoulquality.h"
#include "config/tables/heroicsoulspell.h"
#include "config/tables/heroicsoulstar.h"
#include "config/tables/item.h"
#include "config/tables/mainroguebuffguide.h"
#include "config/tables/otherbuffbasic.h"

namespace {
constexpr int kSeriesTags = 4;  // that make a series complete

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

List<SeriesSpell> GetServantSeriesSpells(std::span<const BattleServantData> servants) {
  struct Series {
    int type;
    List<int> tags;
  };
  List<Series> found;
  for (const BattleServantData& servant : servants) {
    const auto soul =
        servant.type == ServantType::Shield ? GetConfigDic<HeroicsoulData>().Find(servant.tplId) : nullptr;
    if (!soul || soul->bigSkillType.empty()) continue;
    const auto [type, tag] = CellFields<int, 2>(soul->bigSkillType);
    auto series = std::find_if(found.begin(), found.end(), [type = type](const Series& s) { return s.type == type; });
    if (series == found.end()) series = found.insert(series, {type, {}});
    if (std::find(series->tags.begin(), series->tags.end(), tag) == series->tags.end()) series->tags.push_back(tag);
  }

  List<SeriesSpell> spells;
  for (const Series& series : found) {
    const auto guide =
        series.tags.size() >= kSeriesTags ? GetConfigDic<MainroguebuffguideData>().Find(series.type) : nullptr;
    const auto buff = guide ? GetConfigDic<OtherbuffbasicData>().Find(guide->seriesBuff) : nullptr;
    if (buff) spells.push_back({buff->id, buff->spellId});
  }
  return spells;
}

}  // namespace BuildRules

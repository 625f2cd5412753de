#include <algorithm>

#include "battle/data/build/build_spells.h"
#include "config/cells.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/mainroguebuffguide.h"
#include "config/tables/otherbuffbasic.h"
#include "config/tables/randombuffbasic.h"

namespace BuildRules {

List<SeriesSpell> GetSeriesSpells(std::span<const SeriesTag> tags) {
  constexpr std::size_t kComplete = 4;
  struct Series {
    int number;
    List<int> tags;
  };
  List<Series> found;
  for (const auto& [number, tag] : tags) {
    if (number < 1) continue;
    auto series = std::ranges::find(found, number, &Series::number);
    if (series == found.end()) series = found.insert(series, {number, {}});
    if (std::ranges::find(series->tags, tag) == series->tags.end()) series->tags.push_back(tag);
  }

  List<SeriesSpell> spells;
  for (const Series& series : found) {
    if (series.tags.size() < kComplete) continue;
    const auto guide = GetConfigDic<MainroguebuffguideData>().Find(series.number);
    const auto buff = guide ? GetConfigDic<OtherbuffbasicData>().Find(guide->seriesBuff) : nullptr;
    if (buff) spells.push_back({series.number, buff->id, buff->spellId});
  }
  return spells;
}

SeriesTag SeriesOfServant(int servant) {
  const auto row = GetConfigDic<HeroicsoulData>().Find(servant);
  if (!row) return {};
  const auto [series, tag] = CellFields<int, 2>(row->bigSkillType);
  return {series, tag};
}

SeriesTag SeriesOfBlessing(int blessing) {
  constexpr int kLastTag = 4;  // others belong to the series, but don't count
  const auto row = GetConfigDic<RandombuffbasicData>().Find(blessing);
  return row && row->buffTag <= kLastTag ? SeriesTag{row->buffType, row->buffTag} : SeriesTag();
}

List<SeriesSpell> GetServantSeriesSpells(std::span<const BattleServantData> servants) {
  List<SeriesTag> tags;
  for (const BattleServantData& servant : servants) {
    if (servant.type == ServantType::Shield) tags.push_back(SeriesOfServant(servant.tplId));
  }
  return GetSeriesSpells(tags);
}

List<SeriesSpell> GetBlessingSeriesSpells(std::span<const BattleRogueInfoData::RogueBuffData> blessings) {
  List<SeriesTag> tags;
  for (const auto& blessing : blessings) tags.push_back(SeriesOfBlessing(blessing.buffId));
  return GetSeriesSpells(tags);
}

}  // namespace BuildRules

#include "checks/rate_check.h"

#include "base/text.h"
#include "checks/text_of.h"
#include "config/cells.h"
#include "config/tables/gacha.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/item.h"

namespace {
std::string NameOf(ConfigManager& tables, int kind, int id) {
  constexpr int kServant = 1;
  if (kind == kServant) {
    const auto row = ConfigRows<HeroicsoulData>(tables.GetConfigDicByType(HeroicsoulData::kTable)).Find(id);
    return row ? TextOf(tables, row->name) : std::string();
  }
  const auto row = ConfigRows<ItemData>(tables.GetConfigDicByType(ItemData::kTable)).Find(id);
  return row ? TextOf(tables, row->nameTextPath) : std::string();
}

// What can be drawn stands as "kind,id,weight".
std::string RatesOf(ConfigManager& tables, const GachaData& pool) {
  const CellList<std::array<int, 3>> prizes(pool.gachaDrop);
  int sum = 0;
  for (const auto& [kind, id, weight] : prizes) sum += weight;
  std::string rates;
  for (const auto& [kind, id, weight] : prizes) {
    if (!rates.empty()) rates += '\n';
    rates += Format("{0}  {1:F1}%", NameOf(tables, kind, id), weight * 100.0 / sum);
  }
  return rates;
}
}  // namespace

std::vector<std::string> CheckRates(const GameData& data) {
  std::vector<std::string> lines;
  ConfigManager tables(data.Tables());
  for (const auto language : {LanguageTypeEnum::CN, LanguageTypeEnum::TW, LanguageTypeEnum::EN, LanguageTypeEnum::KR}) {
    tables.SetLanguage(language);
    for (const GachaData& pool : ConfigRows<GachaData>(tables.GetConfigDicByType(GachaData::kTable))) {
      const std::string rates = RatesOf(tables, pool);
      if (rates == TextOf(tables, pool.prText)) continue;
      lines.push_back(Format("gacha {0} prText: the page should show these rates:\n{1}", pool.id, rates));
    }
  }
  return lines;
}

#include "checks/rate_check.h"

#include <algorithm>

#include "base/text.h"
#include "checks/text_of.h"
#include "config/cells.h"
#include "config/tables/gacha.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/item.h"

namespace {
constexpr int kServant = 1;

std::string NameOf(ConfigManager& tables, int kind, int id) {
  if (kind == kServant) {
    const auto row = ConfigRows<HeroicsoulData>(tables.GetConfigDicByType(HeroicsoulData::kTable)).Find(id);
    return row ? TextOf(tables, row->name) : std::string();
  }
  const auto row = ConfigRows<ItemData>(tables.GetConfigDicByType(ItemData::kTable)).Find(id);
  return row ? TextOf(tables, row->nameTextPath) : std::string();
}

// What can be drawn stands as "kind,id,weight". Empty where one has no name in this language, which is told elsewhere.
std::vector<std::string> RatesOf(ConfigManager& tables, const GachaData& pool) {
  const CellList<std::array<int, 3>> prizes(pool.gachaDrop);
  int sum = 0;
  for (const auto& [kind, id, weight] : prizes) sum += weight;
  std::vector<std::string> rates;
  for (const auto& [kind, id, weight] : prizes) {
    const std::string name = NameOf(tables, kind, id);
    if (name.empty()) return {};
    rates.push_back(Format("{0}  {1:F1}%", name, weight * 100.0 / sum));
  }
  return rates;
}

// The lines that one list has and the other hasn't.
template <class List, class Other>
std::string LinesOnlyIn(const List& list, const Other& other) {
  std::string lines;
  for (const std::string_view line : list) {
    if (std::ranges::find(other, line) == other.end()) lines.append("\n").append(line);
  }
  return lines;
}

// What is wrong with the rates that the pool's page shows in the language that the tables have; or nothing.
std::string RateFault(ConfigManager& tables, const GachaData& pool) {
  const std::vector<std::string> rates = RatesOf(tables, pool);
  if (rates.empty()) return {};
  const std::string text = TextOf(tables, pool.prText);
  const std::vector<std::string_view> shown = Split(text, '\n').List();
  const std::string missing = LinesOnlyIn(rates, shown), surplus = LinesOnlyIn(shown, rates);
  if (!missing.empty()) return "the page should show these rates:" + missing;
  return surplus.empty() ? "" : "the page shows what can't be drawn:" + surplus;
}
}  // namespace

std::vector<std::string> CheckRates(const GameData& data) {
  std::vector<std::string> lines;
  ConfigManager tables(data.Tables());
  const auto pools = ConfigRows<GachaData>(tables.GetConfigDicByType(GachaData::kTable));
  for (const GachaData& pool : pools) {
    for (const auto& [kind, id, weight] : CellList<std::array<int, 3>>(pool.gachaDrop)) {
      const auto table = kind == kServant ? HeroicsoulData::kTable : ItemData::kTable;
      if (tables.GetConfigDicByType(table).Find(id)) continue;
      lines.push_back(
          Format("gacha {0} gachaDrop: there is no {1} {2}", pool.id, kind == kServant ? "heroicSoul" : "item", id));
    }
  }
  for (const GachaData& pool : pools) {
    std::string fault;  // in one language: the others mostly have the same
    int languages = 0;
    for (const auto language : kLanguages) {
      tables.SetLanguage(language);
      const std::string found = RateFault(tables, pool);
      if (found.empty()) continue;
      fault = found;
      ++languages;
    }
    if (languages > 0)
      lines.push_back(Format("gacha {0} prText in {1} of 4 languages: {2}", pool.id, languages, fault));
  }
  return lines;
}

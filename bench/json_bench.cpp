#include "base/json.h"

#include <benchmark/benchmark.h>

// Config tables are the bulk of the JSON that the client reads: flat rows of some twenty fields.
namespace {
struct Row {
  int id = 0;
  std::string name, icon, brief, json;
  int type = 0, subType = 0, quality = 0, level = 0, attack = 0, defence = 0, price = 0;
  std::int64_t time = 0;
  float speed = 0, scale = 0;
  int group = 0, order = 0, limit = 0, energy = 0, flags = 0;
};
JSON_FIELDS(Row, id, name, icon, brief, json, type, subType, quality, level, attack, defence, price, time, speed, scale,
            group, order, limit, energy, flags)

struct Table {
  std::vector<Row> dataList;
};
JSON_FIELDS(Table, dataList)

Table MakeTable() {
  Table table;
  for (int i = 0; i < 650; ++i) {
    Row row;
    row.id = 100000 + i;
    row.name = "Item_Name_" + std::to_string(i);
    row.icon = "Icons/Item/icon_" + std::to_string(i);
    row.brief = "护甲 " + std::to_string(i);
    row.type = i % 7;
    row.quality = i % 5;
    row.attack = i * 37;
    row.price = i * 1000;
    row.time = 1'600'000'000'000 + i;
    row.speed = 1.5f + static_cast<float>(i) / 8;
    row.scale = 0.7f;
    table.dataList.push_back(row);
  }
  return table;
}

void ReadTable(benchmark::State& state) {
  const std::string text = WriteJson(MakeTable());
  for (auto _ : state) {
    Table table;
    if (!ReadJson(text, table)) state.SkipWithError("the table doesn't read back");
    benchmark::DoNotOptimize(table);
  }
  state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(text.size()));
}
BENCHMARK(ReadTable);

void WriteTable(benchmark::State& state) {
  const Table table = MakeTable();
  std::size_t size = 0;
  for (auto _ : state) size = WriteJson(table).size();
  state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(size));
}
BENCHMARK(WriteTable);

void ReadGenericDocument(benchmark::State& state) {
  const std::string text = WriteJson(MakeTable());
  for (auto _ : state) {
    JsonValue document;
    benchmark::DoNotOptimize(ReadJson(text, document));
  }
  state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(text.size()));
}
BENCHMARK(ReadGenericDocument);
}  // namespace

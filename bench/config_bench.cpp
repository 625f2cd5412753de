// The first use of a config table of 200 KB, whole and in its parts, and what a lookup costs from then on.
//
//   ConfigFirstUse     all of it: copy of the file, deciphering, parsing, filling and indexing rows
//   ConfigDecipher     the deciphering alone
//   ConfigPlainParse   the same text walked by the JSON parser, every value read and nothing kept: the floor

#include <benchmark/benchmark.h>
#include <simdjson.h>

#include <string>

#include "config/black_tortoise.h"
#include "config/config_manager.h"
#include "config/tables/monster.h"

namespace {
constexpr std::size_t kTableBytes = 200'000;

// Rows as a designer writes them: half of the columns filled, numbers and texts mixed.
const std::string& TableText() {
  static const std::string text = [] {
    std::string rows = "{\"dataList\":[";
    for (int id = 1000; rows.size() < kTableBytes; ++id) {
      if (id > 1000) rows += ",\n";
      rows += "{\"id\":" + std::to_string(id);
      int place = 0;
      for (const Column& column : ConfigUtility::GetConfigInfoByType(ConfigTypeEnum::Monster).columns) {
        if (++place % 2) continue;
        rows.append(",\"").append(column.name).append("\":");
        rows += column.type == ColumnType::String ? "\"Monster/Name" + std::to_string(id) + "\""
                                                  : std::to_string(id * place);
      }
      rows += "}";
    }
    return rows + "]}";
  }();
  return text;
}

const std::string& TableFile() {
  static const std::string file = BlackTortoise::StrEncryptToBytes(TableText());
  return file;
}

void ConfigFirstUse(benchmark::State& state) {
  TableFile();
  for (auto _ : state) {
    ConfigManager manager([](std::string_view) { return TableFile(); });
    benchmark::DoNotOptimize(manager.GetConfigDicByType(ConfigTypeEnum::Monster).Size());
  }
}
BENCHMARK(ConfigFirstUse)->Unit(benchmark::kMicrosecond);

void ConfigDecipher(benchmark::State& state) {
  TableFile();
  for (auto _ : state) benchmark::DoNotOptimize(BlackTortoise::ByteDecrypt(TableFile()).data());
}
BENCHMARK(ConfigDecipher)->Unit(benchmark::kMicrosecond);

void ConfigPlainParse(benchmark::State& state) {
  const simdjson::padded_string text(TableText());
  simdjson::ondemand::parser parser;
  for (auto _ : state) {
    simdjson::ondemand::document document = parser.iterate(text);
    for (simdjson::ondemand::object row : document["dataList"].get_array()) {
      for (simdjson::ondemand::field field : row) {
        simdjson::ondemand::value value = field.value();
        if (value.type() == simdjson::ondemand::json_type::string) {
          benchmark::DoNotOptimize(std::string_view(value.get_string()).data());
        } else {
          benchmark::DoNotOptimize(std::int64_t(value.get_int64()));
        }
      }
    }
  }
}
BENCHMARK(ConfigPlainParse)->Unit(benchmark::kMicrosecond);

void ConfigLookup(benchmark::State& state) {
  ConfigManager::Instance().SetSource([](std::string_view) { return TableFile(); });
  int id = 1000;
  for (auto _ : state) {
    benchmark::DoNotOptimize(ConfigUtility::GetMonsterData(id).get());
    id = id < 1100 ? id + 1 : 1000;
  }
}
BENCHMARK(ConfigLookup);
}  // namespace

// What it costs to read a value of a document while buffs change it: bullets ask for dozens of them each frame.

#include <benchmark/benchmark.h>

#include "battle/data/param_modify.h"
#include "battle/data/records.h"
#include "battle/data/unit_data.h"

static void ReadValue(benchmark::State& state, int modifications) {
  UnitDataObjMgr documents([](std::string_view) { return std::nullopt; });
  const auto* record = documents.ParseData<BulletUnitData>(R"({"bulletSpeed": 9000, "bulletSize": 2})");
  ParamModifyMgr buffs;
  const Counted<BulletUnitDataReader> bullet = new BulletUnitDataReader(*record);
  buffs.ModifyDatas(bullet.get(), {});
  for (int i = 0; i < modifications; ++i) {
    buffs.AddModifyData({.field = {"bullet", "bulletSpeed"}, .modifyValue = 100});
  }
  for (auto _ : state) benchmark::DoNotOptimize(bullet->bulletSpeed());
}
BENCHMARK_CAPTURE(ReadValue, AsStored, 0);
BENCHMARK_CAPTURE(ReadValue, ChangedByTenBuffs, 10);

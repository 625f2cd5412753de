#include <benchmark/benchmark.h>

#include "app/client.h"
#include "engine/app.h"
#include "engine/play_script.h"
#include "temporary_folder.h"

// A frame of a battle as players have it: simulation, bodies, effects, numbers, sounds and the display above them,
// while the hero of a survive run walks and fires. Four frames make a logic frame; a frame has 16 ms. What drawing
// costs besides is measured in one land after the other, for each should cost what the meadow does.

namespace {
void FrameOfABattle(benchmark::State& state) {
  TemporaryFolder folder;
  App app({.screen = Screen::None, .assets = GAME_DATA});
  Client client(app, MakeDesktopPlatform(), folder.path, GAME_DATA, {});
  client.StartTestBattle("8:1", 0);
  if (!PlayScript(app, "wait object BattleRoot\nwait 130\nkey f down\nkey d down\nwait 150").Run()) {
    return state.SkipWithError("the battle doesn't begin");
  }
  double slowest = 0;
  for (auto _ : state) {
    const auto start = std::chrono::steady_clock::now();
    app.Step(1.0f / 60);
    const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
    state.SetIterationTime(taken.count());
    slowest = std::max(slowest, taken.count());
  }
  state.counters["slowest_ms"] = slowest * 1000;
  if (!PlayScript(app, "expect no object RogueBuffSelectPopView").Run()) state.SkipWithError("the battle stood");
}

void DrawALand(benchmark::State& state, const std::string& map, Screen screen = Screen::Offscreen) {
  TemporaryFolder folder;
  App app({.screen = screen, .assets = GAME_DATA});
  app.drawsFrames = false;
  Client client(app, MakeDesktopPlatform(), folder.path, GAME_DATA, {});
  client.StartTestBattle(map, 0);
  if (!PlayScript(app, "wait object BattleRoot\nwait 60\nwalk door\nwait 60").Run()) {
    return state.SkipWithError("the battle doesn't begin");
  }
  app.Draw();  // its pictures come into memory
  for (auto _ : state) {
    app.Draw();
    benchmark::DoNotOptimize(app.renderer.Screenshot());  // waits for the last pixel
  }
  state.counters["drawCalls"] = app.renderer.LastFrame().drawCalls;
}

// What the processor does for it, without the pixels.
void PrepareALand(benchmark::State& state, const std::string& map) { DrawALand(state, map, Screen::None); }

BENCHMARK(FrameOfABattle)->Iterations(300)->UseManualTime()->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(DrawALand, Meadow, "1002")
    ->Iterations(20)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK_CAPTURE(DrawALand, Shore, "1118")
    ->Iterations(20)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK_CAPTURE(DrawALand, Peaks, "1111")
    ->Iterations(20)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK_CAPTURE(DrawALand, Mine, "1101")
    ->Iterations(20)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK_CAPTURE(DrawALand, Harbour, "1116")
    ->Iterations(20)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK_CAPTURE(DrawALand, Keep, "1004")
    ->Iterations(20)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK_CAPTURE(DrawALand, Dunes, "4")
    ->Iterations(20)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK_CAPTURE(DrawALand, Vault, "1105")
    ->Iterations(20)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK_CAPTURE(DrawALand, Stars, "3001")
    ->Iterations(20)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK_CAPTURE(PrepareALand, Meadow, "1002")->Iterations(300)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(PrepareALand, Shore, "1118")->Iterations(300)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(PrepareALand, Stars, "3001")->Iterations(300)->Unit(benchmark::kMicrosecond);
}  // namespace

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

void DrawALand(benchmark::State& state, const char* map, Screen screen) {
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

BENCHMARK(FrameOfABattle)->Iterations(300)->UseManualTime()->Unit(benchmark::kMicrosecond);

constexpr struct {
  const char *name, *map;
} kLands[] = {{"Meadow", "1002"}, {"Shore", "1118"}, {"Peaks", "1111"}, {"Mine", "1101"}, {"Harbour", "1116"},
              {"Keep", "1004"},   {"Dunes", "4"},    {"Vault", "1105"}, {"Stars", "3001"}};

// Preparing is what our own thread does for it, without the pixels. Those are made by many threads, whose work counts.
const bool kAreLandsThere = [] {
  for (const auto& [name, map] : kLands) {
    benchmark::RegisterBenchmark(("DrawALand/" + std::string(name)).c_str(), DrawALand, map, Screen::Offscreen)
        ->Iterations(20)
        ->Unit(benchmark::kMillisecond)
        ->MeasureProcessCPUTime()
        ->UseRealTime();
    benchmark::RegisterBenchmark(("PrepareALand/" + std::string(name)).c_str(), DrawALand, map, Screen::None)
        ->Iterations(300)
        ->Unit(benchmark::kMicrosecond);
  }
  return true;
}();
}  // namespace

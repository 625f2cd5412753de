#include <benchmark/benchmark.h>

#include "engine/component_class.h"
#include "hall_world.h"

// Every screen that is registered, opened in the hall without a device to draw with. A screen counts by the longest
// frame until its first request is answered: none should take longer than the 16 ms that a frame has.

namespace {
void OpenEveryScreen(benchmark::State& state) {
  const bool isFirstTime = state.range(0) == 0;
  HallWorld world;
  for (auto _ : state) {
    double sum = 0, slowest = 0;
    int late = 0;
    for (const ScreenInfo& screen : kScreens) {
      if (screen.view.empty() || !ComponentClass::Named(screen.view)) continue;
      if (!isFirstTime) {
        world.Open(screen.type);
        world.CloseAll();
      }
      world.slowestFrame = 0;
      world.Open(screen.type);
      const double taken = world.slowestFrame;
      world.CloseAll();
      world.ForgetScreens();
      sum += taken;
      late += taken > 0.016;
      if (taken <= slowest) continue;
      slowest = taken;
      state.SetLabel("slowest: " + std::string(screen.name));
    }
    state.SetIterationTime(sum);
    state.counters["slowest_ms"] = slowest * 1000;
    state.counters["too_slow"] = late;
  }
}
BENCHMARK(OpenEveryScreen)
    ->ArgName("again")
    ->Arg(0)
    ->Arg(1)
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
}  // namespace

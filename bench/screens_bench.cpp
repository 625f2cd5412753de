#include <benchmark/benchmark.h>

#include "engine/component_class.h"
#include "hall_world.h"
#include "player/changes.h"
#include "ui/framework/renewal.h"

// Every screen that is registered, in the hall without a device to draw with. A screen counts by the longest frame
// until its first request is answered, or by the one after a change of the player's state: none should take longer than
// the 16 ms that a frame has.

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
void RenewEveryScreen(benchmark::State& state) {
  HallWorld world(Screen::None, "Veteran");
  for (auto _ : state) {
    double sum = 0, slowest = 0;
    for (const ScreenInfo& screen : kScreens) {
      if (screen.view.empty() || !ComponentClass::Named(screen.view)) continue;
      world.Open(screen.type);
      world.slowestFrame = 0;
      PlayerState::Changed();
      world.Frame();
      const double taken = world.slowestFrame;
      world.CloseAll();
      world.ForgetScreens();
      sum += taken;
      if (taken <= slowest) continue;
      slowest = taken;
      state.SetLabel("slowest: " + std::string(screen.name));
    }
    state.SetIterationTime(sum);
    state.counters["slowest_ms"] = slowest * 1000;
  }
}
BENCHMARK(RenewEveryScreen)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);

// What a change costs while the player stands in the hall, and what it costs to see that there was none.
void RenewHall(benchmark::State& state) {
  HallWorld world(Screen::None, "Veteran");
  Renewal renewal(world.app);
  const bool isChanged = state.range(0) == 1;
  for (auto _ : state) {
    if (isChanged) PlayerState::Changed();
    renewal.Round();
  }
}
BENCHMARK(RenewHall)->ArgName("changed")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

BENCHMARK(OpenEveryScreen)
    ->ArgName("again")
    ->Arg(0)
    ->Arg(1)
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
}  // namespace

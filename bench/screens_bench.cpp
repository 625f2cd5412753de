#include <benchmark/benchmark.h>

#include "core/common/view_type.h"
#include "engine/component_class.h"
#include "hall_world.h"
#include "player/changes.h"
#include "ui/framework/renewal.h"

// Every screen that is registered, in the hall. A screen counts by the longest frame until its first request is
// answered, or by the one after a change of the player's state: none should take longer than the 16 ms that a frame
// has. Without "drawn" there is no device to draw with; with it, pictures come as in a window.

namespace {
constexpr double kFrame = 0.016;  // seconds

// What the screens took, and which of them take a frame or more.
class Times {
 public:
  void Add(std::string_view screen, double seconds) {
    sum_ += seconds;
    slowest_ = std::max(slowest_, seconds);
    if (seconds < kFrame) return;
    ++tooSlow_;
    names_ += Format("{0} {1:F0} ms  ", screen, seconds * 1000);
  }
  void Report(benchmark::State& state) const {
    state.SetIterationTime(sum_);
    state.SetLabel(names_);
    state.counters["slowest_ms"] = slowest_ * 1000;
    state.counters["too_slow"] = tooSlow_;
  }

 private:
  double sum_ = 0, slowest_ = 0;
  int tooSlow_ = 0;
  std::string names_;
};

void OpenEveryScreen(benchmark::State& state) {
  const bool isFirstTime = state.range(0) == 0, isDrawn = state.range(1) == 1;
  HallWorld world(isDrawn ? Screen::Offscreen : Screen::None);
  world.app.renderer.waitsForPictures = false;
  for (auto _ : state) {
    Times times;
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
      times.Add(screen.name, taken);
    }
    times.Report(state);
  }
}
void RenewEveryScreen(benchmark::State& state) {
  HallWorld world(Screen::None, "Veteran");
  for (auto _ : state) {
    Times times;
    for (const ScreenInfo& screen : kScreens) {
      if (screen.view.empty() || !ComponentClass::Named(screen.view)) continue;
      world.Open(screen.type);
      world.slowestFrame = 0;
      PlayerState::Changed();
      world.Frame();
      const double taken = world.slowestFrame;
      world.CloseAll();
      world.ForgetScreens();
      times.Add(screen.name, taken);
    }
    times.Report(state);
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
    ->ArgNames({"again", "drawn"})
    ->Args({0, 0})
    ->Args({1, 0})
    ->Args({0, 1})
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
}  // namespace

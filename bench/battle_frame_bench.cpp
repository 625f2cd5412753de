#include <benchmark/benchmark.h>

#include "app/client.h"
#include "engine/app.h"
#include "engine/play_script.h"
#include "temporary_folder.h"

// A frame of a battle as players have it: simulation, bodies, effects, numbers, sounds and the display above them,
// while the hero of a survive run walks and fires. Only the drawing itself is left out. Four frames make a logic frame;
// a frame has 16 ms.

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
BENCHMARK(FrameOfABattle)->Iterations(300)->UseManualTime()->Unit(benchmark::kMicrosecond);
}  // namespace

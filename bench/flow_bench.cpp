#include <benchmark/benchmark.h>

#include <array>
#include <deque>
#include <vector>

#include "base/graph_actions.h"
#include "base/message_bus.h"
#include "base/messages/triggermsg.h"
#include "base/state_graph.h"

namespace {

struct Listener : Owner {
  void Hear(const Args& args) { sum += args[0].As<int>(); }
  void Update() { ++sum; }
  int sum = 0;
};

struct Arena : GraphHost {
  int Frame() const override { return frame; }
  Random& Source() override { return random; }
  void SendTo(const GraphObject&, MsgId, int) override {}
  void SendToAll(MsgId, int) override {}
  int frame = 0;
  Random random;
};

// As a monster does: it looks around every 8 frames, and walks now and then.
constexpr std::string_view kMonster = R"({
  "vars": {"roll": 0, "seen": false, "spells": [0, 12, 13], "ready": {"ints": []}}, "start": "Idle",
  "any": {"lockStateEvent": "Locked"},
  "states": {
    "Idle": {"do": [["RandomInt", {"min": 0, "max": 4, "variable": "$roll"}],
                    ["ArrayCopyActionState", {"srcArray": "$spells", "targetArray": "$ready", "endIndex": 2}],
                    ["If", {"value": "$roll", "is": 0, "send": "found"}],
                    ["WaitFrameAction", {"time": 8}]],
             "on": {"found": "Chase", "FINISHED": "Idle"}},
    "Chase": {"do": [["GetBattleFrameAction", {"storeValue": "$roll", "everyFrame": true}],
                     ["WaitFrameAction", {"time": 20, "finishEvent": "near"}]],
              "on": {"near": "Idle"}},
    "Locked": {"on": {"resumeLockState": "Idle"}}}})";

}  // namespace

static void DispatchToTenListeners(benchmark::State& state) {
  MessageManager bus;
  std::array<Listener, 10> listeners;
  for (Listener& listener : listeners) {
    bus.RegisterActionByMsgType(TriggerMsg::DamageHit::kId, Bind<&Listener::Hear>(&listener));
  }
  for (auto _ : state) bus.Dispatch(TriggerMsg::DamageHit::kId, 1, "hit");
}
BENCHMARK(DispatchToTenListeners);

static void StepThreeHundredGraphs(benchmark::State& state) {
  const std::array tables{CommonGraphActions()};
  const StateGraph graph(kMonster, tables);
  Arena arena;
  std::deque<StateMachine> machines;
  for (int i = 0; i < 300; ++i) machines.emplace_back(graph, arena, GraphObject{}).Start();
  for (auto _ : state) {
    for (StateMachine& machine : machines) machine.Step();
    ++arena.frame;
  }
}
BENCHMARK(StepThreeHundredGraphs);

static void MakeAGraphsMachine(benchmark::State& state) {
  const std::array tables{CommonGraphActions()};
  const StateGraph graph(kMonster, tables);
  Arena arena;
  for (auto _ : state) benchmark::DoNotOptimize(StateMachine(graph, arena, {}));
}
BENCHMARK(MakeAGraphsMachine);

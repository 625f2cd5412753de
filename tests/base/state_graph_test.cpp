/*
 * Reads state graphs from JSON text, runs them in a small fake world and checks states, variables
 * and a log. Read keeps a graph, Add makes and starts a machine for it, and Step moves the
 * machines by one frame before it raises the frame number. The world is their host: it supplies
 * frame and random source and passes events on by object id. A test steers a machine by changing
 * the world or sending events, and sees the effect after the next step.
 */
#include "base/state_graph.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <list>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "base/graph_actions.h"

namespace {

using testing::HasSubstr;

// A monster that sees its foe from a distance of 5 and walks until it stands before it.
struct World : GraphHost {
  int Frame() const override { return frame; }
  Random& Source() override { return random; }
  void SendTo(const GraphObject& target, MsgId event, int data) override { Machine(target).Send(event, data); }
  void SendToAll(MsgId event, int data) override {
    for (auto& machine : machines) machine->Send(event, data);
  }
  // An object's id is the index of its machine, which holds because Add takes the size before it
  // pushes; an unknown id makes at() throw.
  StateMachine& Machine(const GraphObject& object) { return *machines.at(object.id); }

  int frame = 0;
  int distance = 9;
  std::string log;
  Random random;
  std::vector<std::unique_ptr<StateMachine>> machines;
};

struct CheckWarnRangeAction {
  Var<bool> storeValue;
  GRAPH_FIELDS(storeValue)
  void Enter(GraphRun run) {
    run[storeValue] = run.Host<World>().distance < 5;
    run.Finish();
  }
};

struct GetMoveTargetAction {
  OwnerVar ownerDefault;
  Var<GraphObject> storeResult;
  GRAPH_FIELDS(ownerDefault, storeResult)
  void Enter(GraphRun run) {
    // kMonster leaves ownerDefault out, which stands for the machine's own object; with id 0 the
    // target becomes 100, the number seen in the log.
    run[storeResult] = {.kind = 1, .id = run[ownerDefault].id + 100, .point = {}};
    run.Finish();
  }
};

struct AIMoveState {
  Var<GraphObject> targetTrans;
  Var<float> endDistance;
  GRAPH_FIELDS(targetTrans, endDistance)
  void Enter(GraphRun run) { run.Host<World>().log += "go to " + std::to_string(run[targetTrans].id) + ";"; }
  void Update(GraphRun run) {
    // The distance shrinks before it is compared: from 3 with an endDistance of 1.5, the first
    // update gives 2 and the second gives 1 and finishes.
    if (static_cast<float>(--run.Host<World>().distance) < run[endDistance]) run.Finish();
  }
  void Leave(GraphRun run) { run.Host<World>().log += "stand;"; }
};

// Says when it begins and ends; remembers how often. Holds a copy of itself open as a routine would.
struct Say {
  Var<std::string> text;
  bool fails = false;
  GRAPH_FIELDS(text, fails)
  int times = 0;
  // Makes Say impossible to copy, so the tests compile only while machines get their actions
  // without copying one.
  std::unique_ptr<int> notCopied;
  void Enter(GraphRun run) {
    run.Host<World>().log += run[text] + std::to_string(++times) + ";";
    if (fails) throw std::runtime_error("failed");
  }
  void Update(GraphRun) {}
  void Leave(GraphRun run) { run.Host<World>().log += "-" + run[text] + ";"; }
};

struct Graphs : testing::Test {
  const StateGraph& Read(std::string_view json) {
    const std::array tables{CommonGraphActions(),
                            GraphActions<CheckWarnRangeAction, GetMoveTargetAction, AIMoveState, Say>()};
    return graphs.emplace_back(json, tables);
  }
  StateMachine& Add(const StateGraph& graph) {
    const int id = static_cast<int>(world.machines.size());
    world.machines.push_back(
        std::make_unique<StateMachine>(graph, world, GraphObject{.kind = 1, .id = id, .point = {}}));
    world.machines.back()->Start();
    return *world.machines.back();
  }
  void Step(int frames = 1) {
    for (int i = 0; i < frames; ++i) {
      for (auto& machine : world.machines) machine->Step();
      ++world.frame;
    }
  }
  template <class T>
  static T Get(const StateMachine& machine, std::string_view variable) {
    return std::get<T>(*machine.Variable(variable));
  }

  // A list keeps the references that Read returns valid while more graphs are added. Declared
  // before world, it also outlives the machines.
  std::list<StateGraph> graphs;
  World world;
};

// Idle stores the target before the If, because the event sent there keeps later actions from
// beginning. When nothing is seen, the wait of 8 frames finishes the state and Idle enters itself
// to look again. Transitions under "any" hold whatever the state, and a value beginning with $
// names a variable.
constexpr std::string_view kMonster = R"({
  "vars": {"seen": false, "foe": {"object": null}}, "start": "Idle",
  "any": {"lockStateEvent": "Locked"},
  "states": {
    "Idle": {"do": [["CheckWarnRangeAction", {"storeValue": "$seen"}],
                    ["GetMoveTargetAction", {"storeResult": "$foe"}],
                    ["If", {"value": "$seen", "send": "found"}],
                    ["WaitFrameAction", {"time": 8}]],
             "on": {"found": "Chase", "FINISHED": "Idle"}},
    "Chase": {"do": [["AIMoveState", {"targetTrans": "$foe", "endDistance": 1.5}]],
              "on": {"FINISHED": "Idle"}},
    "Locked": {"on": {"resumeLockState": "Idle"}}}})";

}  // namespace

TEST_F(Graphs, AMonsterWaitsSeesItsFoeAndWalksToIt) {
  const StateGraph& graph = Read(kMonster);
  StateMachine& monster = Add(graph);
  Add(graph);
  EXPECT_EQ(monster.State(), "");
  Step();
  EXPECT_EQ(monster.State(), "Idle");
  world.machines.pop_back();

  world.distance = 4;
  // The wait began in frame 0 and ends in frame 8, so frames 1 to 7 change nothing. Frame 9 enters
  // Idle again, sees distance 4 and goes on to Chase in that same step.
  Step(7);
  EXPECT_EQ(monster.State(), "Idle") << "it looks again only every 8 frames";
  Step(2);
  EXPECT_EQ(monster.State(), "Chase");
  EXPECT_EQ(world.log, "go to 100;");

  monster.Send(MsgId("lockStateEvent"));
  EXPECT_EQ(monster.State(), "Chase") << "nothing moves but in a step";
  Step(20);
  EXPECT_EQ(monster.State(), "Locked");
  EXPECT_EQ(world.log, "go to 100;stand;");
  monster.Send(MsgId("found"));
  Step();
  EXPECT_EQ(monster.State(), "Locked");

  world.distance = 3;
  world.log.clear();
  monster.Send(MsgId("resumeLockState"));
  // The first step goes from Locked through Idle into Chase and updates it to distance 2. The
  // second reaches 1 and finishes, but the state is left in the step after that, so "stand;" is
  // not logged yet.
  Step(2);
  EXPECT_EQ(world.log, "go to 100;") << "a state is updated in the step that enters it";
  world.distance = 9;
  monster.Send(MsgId("lockStateEvent"));
  // Of the events waiting for a step the last one counts: FINISHED replaces lockStateEvent, so the
  // machine goes to Idle and not to Locked.
  monster.Send(MsgId("FINISHED"));
  Step();
  EXPECT_EQ(monster.State(), "Idle");
}

TEST_F(Graphs, TheLastEventOfAnActionCountsAndLaterActionsAreNotBegun) {
  // The event of SendEvent ends the list of A, so the third Say is neither begun nor left. Its
  // data of 7 can still be read in B.
  const StateGraph& graph = Read(R"({"start": "A", "states": {
    "A": {"do": [["Say", {"text": "a"}], ["SendEvent", {"event": "go", "data": 7}], ["Say", {"text": "never"}]],
          "on": {"go": "B", "FINISHED": "A"}},
    "B": {"do": [["Say", {"text": "b"}]], "on": {"go": "A"}}}})");
  StateMachine& machine = Add(graph);
  Step();
  EXPECT_EQ(world.log, "a1;-a;b1;");
  EXPECT_EQ(machine.EventData(), 7);
  machine.Send(MsgId("go"));
  Step();
  EXPECT_EQ(world.log, "a1;-a;b1;-b;a2;-a;b2;") << "an action remembers beyond its state";

  machine.active = false;
  machine.Send(MsgId("go"));
  world.log.clear();
  Step();
  EXPECT_EQ(world.log, "");

  machine.Reset({});
  machine.Start();
  Step();
  EXPECT_EQ(world.log, "a1;-a;b1;");
}

TEST_F(Graphs, AFailingActionFinishesAndACircleOfStatesEndsTheStep) {
  // Say throws but counts as finished, so Count is reached. Count and Empty then lead to each
  // other without end; a step breaks off after some rounds and the next one goes on, hence the
  // test asks only that count passes 1 and grows.
  const StateGraph& graph = Read(R"({"vars": {"count": 0}, "start": "Fail", "states": {
    "Fail": {"do": [["Say", {"text": "a", "fails": true}]], "on": {"FINISHED": "Count"}},
    "Count": {"do": [["Add", {"variable": "$count", "value": 1}]], "on": {"FINISHED": "Empty"}},
    "Empty": {"on": {"FINISHED": "Count"}}}})");
  StateMachine& machine = Add(graph);
  Step();
  const int first = Get<int>(machine, "count");
  EXPECT_GT(first, 1);
  Step();
  EXPECT_GT(Get<int>(machine, "count"), first);
}

TEST_F(Graphs, EventsReachOneMachineOrAll) {
  const StateGraph& graph = Read(R"({"vars": {"data": 0}, "start": "A", "any": {"door": "Door"}, "states": {
    "A": {"on": {"one": "One", "all": "All"}},
    "One": {"do": [["SendEvent", {"target": "$owner", "event": "door", "data": 3}]]},
    "All": {"do": [["SendEvent", {"toAll": true, "event": "door", "data": 4}]]},
    "Door": {"do": [["GetEventData", {"variable": "$data"}]]}}})");
  StateMachine &a = Add(graph), &b = Add(graph);
  Step();
  b.Send(MsgId("one"));
  Step(2);
  EXPECT_EQ(a.State(), "A");
  EXPECT_EQ(Get<int>(b, "data"), 3);
  // b is already in Door, and the transition under "any" enters it anew, so GetEventData replaces
  // its 3 with 4.
  a.Send(MsgId("all"));
  Step(2);
  EXPECT_EQ(Get<int>(a, "data"), 4);
  EXPECT_EQ(Get<int>(b, "data"), 4);
}

// One state that does `actions` once; the variables afterwards.
TEST_F(Graphs, CommonActionsComputeOnVariables) {
  // The types of x and some are spelled out, since a plain 0 would be an int and an empty list
  // shows no type.
  constexpr std::string_view kVariables = R"("n": 2, "x": {"float": 0}, "text": "0.25", "yes": false,
    "ids": [5, 6, 7, 8, 9], "some": {"ints": []}, "names": ["a", "b"], "name": "")";
  // An end index is exclusive and cut to the list: 2 to 5 gives 7, 8, 9, and 4 to 9 gives the
  // single 9. RandomInt leaves out its max, so 4 to 5 can only give 4. GetArrayActionState with an
  // index past its lists leaves the target as it was. For a stage time of 2 seconds, 30 frames are
  // not yet enough but 31 are.
  const struct {
    const char* actions;
    const char* variable;
    GraphValue expected;
  } cases[] = {
      {R"(["Set", {"variable": "$x", "value": 3}])", "x", 3.0F},
      {R"(["Add", {"variable": "$x", "value": "$n"}])", "x", 2.0F},
      {R"(["GetItem", {"list": "$ids", "index": "$n", "variable": "$n"}])", "n", 7},
      {R"(["GetItem", {"list": "$names", "index": 1, "variable": "$name"}])", "name", std::string("b")},
      {R"(["RandomInt", {"min": 4, "max": 5, "variable": "$n"}])", "n", 4},
      {R"(["ArrayCopyActionState", {"srcArray": "$ids", "targetArray": "$some", "startIndex": 2, "endIndex": 5}])",
       "some", std::vector{7, 8, 9}},
      {R"(["ArrayCopyActionState", {"srcArray": "$ids", "targetArray": "$ids", "isUseIndexs": true,
                                    "indexArray": [3, 3, 0]}])",
       "ids", std::vector{8, 8, 5}},
      {R"(["ArrayCopyActionState", {"srcArray": "$ids", "targetArray": "$some", "startIndex": 4, "endIndex": 9}])",
       "some", std::vector{9}},
      {R"(["GetArrayActionState", {"arrSrcArray": ["$some", "$ids"], "index": 1, "targetArray": "$some"}])", "some",
       std::vector{5, 6, 7, 8, 9}},
      {R"(["GetArrayActionState", {"arrSrcArray": ["$some"], "index": 1, "targetArray": "$ids"}])", "ids",
       std::vector{5, 6, 7, 8, 9}},
      {R"(["ConvertStrToFloatAction", {"srcValue": "$text", "storeResult": "$x"}])", "x", 0.25F},
      // A stage ends when the health falls below its share...
      {R"(["CheckConditionAction", {"cAllStageCount": 1, "curStageHpRate": 0.5, "curHpRate": 0.4,
                                    "storeResult": "$yes"}])",
       "yes", true},
      // ...or more than its 2 seconds have passed...
      {R"(["CheckConditionAction", {"cAllStageCount": 1, "curStageTime": 2, "aiStartTime": 5, "curTime": 35,
                                    "storeResult": "$yes"}])",
       "yes", false},
      {R"(["CheckConditionAction", {"cAllStageCount": 1, "curStageTime": 2, "aiStartTime": 5, "curTime": 36,
                                    "storeResult": "$yes"}])",
       "yes", true},
      // ...but not when it was the last.
      {R"(["CheckConditionAction", {"cAllStageCount": 1, "curStageIndex": 1, "curStageHpRate": 0.5,
                                    "storeResult": "$yes"}])",
       "yes", false},
  };
  for (const auto& test : cases) {
    const StateGraph& graph = Read("{\"vars\": {" + std::string(kVariables) +
                                   R"(}, "start": "A", "states": {"A": {"do": [)" + test.actions + "]}}}");
    world.machines.clear();
    const StateMachine& machine = Add(graph);
    Step();
    EXPECT_EQ(*machine.Variable(test.variable), test.expected) << test.actions;
  }
}

TEST_F(Graphs, ChoicesSendTheEventThatFits) {
  // An event leads to the state of the same name, so the final state tells which one was sent. Int
  // 2 equals float 2, and index 2 lies outside a list of one item, which sends "missing".
  const struct {
    const char* action;
    const char* state;
  } cases[] = {
      {R"(["If", {"value": "$n", "is": {"float": 2}, "send": "a", "otherwise": "b"}])", "a"},
      {R"(["If", {"value": "x", "is": "y", "send": "a", "otherwise": "b"}])", "b"},
      {R"(["Compare", {"value": "$n", "to": 2.5, "less": "a", "equal": "b", "greater": "c"}])", "a"},
      {R"(["Compare", {"value": 3, "to": "$n", "less": "a", "equal": "b", "greater": "c"}])", "c"},
      {R"(["GetItem", {"list": [1], "index": "$n", "variable": "$n", "missing": "b"}])", "b"},
  };
  for (const auto& test : cases) {
    const StateGraph& graph = Read(R"({"vars": {"n": 2}, "start": "start", "any": {"a": "a", "b": "b", "c": "c"},
      "states": {"start": {"do": [)" +
                                   std::string(test.action) + R"(]}, "a": {}, "b": {}, "c": {}}})");
    world.machines.clear();
    const StateMachine& machine = Add(graph);
    Step();
    EXPECT_EQ(machine.State(), test.state) << test.action;
  }
}

TEST_F(Graphs, WaitsEndAfterTheirFrames) {
  // The frame in which the wait ends when it begins in frame `start`.
  const struct {
    const char* fields;
    int start, end;
  } cases[] = {
      {R"("time": 8)", 0, 8},
      {R"("time": 8)", 3, 11},
      {R"("time": 0, "floatTime": 0.5)", 0, 7},
      {R"("time": 0, "floatTime": 0.2)", 0, 3},
      {R"("time": 0, "floatTime": 0.01)", 0, 1},
      {R"("time": 0)", 5, 5},
  };
  for (const auto& test : cases) {
    const StateGraph& graph = Read(R"({"start": "Wait", "any": {"over": "Over"}, "states": {
      "Wait": {"do": [["WaitFrameAction", {)" +
                                   std::string(test.fields) + R"(, "finishEvent": "over"}]]},
      "Over": {"do": [["GetBattleFrameAction", {}]]}}})");
    world.machines.clear();
    world.frame = test.start;
    const StateMachine& machine = Add(graph);
    while (world.frame < 50 && machine.State() != "Over") Step();
    // What an update leads to is entered in the next step.
    const int entered = world.frame - 1;
    // A wait of 8 from frame 0 ends in the update of frame 8 and Over is entered in frame 9, so
    // one is taken off. A wait of 0 ends while it begins, and Over is entered in that same frame.
    EXPECT_EQ(test.end == test.start ? entered : entered - 1, test.end) << test.fields;
  }
}

TEST_F(Graphs, FaultsInTheTextAreAllNamed) {
  try {
    Read(R"({"vars": {"n": 1, "odd": [1, "a"]}, "start": "Nowhere", "states": {
      "A": {"do": [["Fly", {}], ["WaitFrameAction", {"tim": 5, "time": "$m", "floatTime": "$n", "finishEvent": 5}]],
            "on": {"x": "B"}}}})");
    FAIL();
  } catch (const std::runtime_error& error) {
    // Reading goes on after a fault, so one message names all of them, among them the list of
    // mixed types, the undeclared $m and the int variable $n given to floatTime.
    for (const char* fault : {"\"odd\"", "\"Nowhere\"", "\"Fly\"", "\"tim\"", "\"$m\"", "\"$n\"", "\"5\"", "\"B\""}) {
      EXPECT_THAT(error.what(), HasSubstr(fault));
    }
  }
  EXPECT_THROW(Read("{"), std::runtime_error);
}

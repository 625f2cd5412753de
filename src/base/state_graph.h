#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>
#include <new>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "base/json.h"
#include "base/msg_id.h"
#include "base/owner.h"
#include "base/random.h"
#include "base/type_name.h"
#include "base/vector.h"

// State graphs: behaviour that is written as data. A monster, a room or a door is in one state at a time; the state's
// actions do the work, read and write the graph's variables and send events; events lead to other states.
//
//   {"vars": {"seen": false, "foe": {"object": null}}, "start": "Idle",
//    "any": {"lockStateEvent": "Locked"},
//    "states": {
//      "Idle": {"do": [["CheckWarnRangeAction", {"storeValue": "$seen"}],
//                      ["If", {"value": "$seen", "send": "found"}],
//                      ["WaitFrameAction", {"time": 8}]],
//               "on": {"found": "Chase", "FINISHED": "Idle"}},
//      ...
//
// A StateGraph is the compiled text, shared by all who follow it. A StateMachine is one who does. Nothing moves but in
// Step, so machines that are stepped in the same order with the same events do the same. Stepping allocates nothing and
// compares no texts.

class StateMachine;

// Something in the world of the graph's host: an entity, a point of a room... The host numbers kinds and objects; kind
// 0 is none.
struct GraphObject {
  int kind = 0;
  int id = 0;
  Vec2 point;

  explicit operator bool() const { return kind != 0; }
  bool operator==(const GraphObject&) const = default;
};

// What variables hold. In a graph's text a value tells its kind where it can: true, 5, 0.5, "text", [5, 6], ["a", "b"].
// The others, whole floats and lists without items name it: {"float": 5}, {"vector": [0, 1]}, {"object": null},
// {"event": "found"}, {"texts": []}.
using GraphValue = std::variant<bool, int, float, std::string, Vec2, GraphObject, MsgId, std::vector<int>,
                                std::vector<float>, std::vector<std::string>>;

inline bool IsNumber(const GraphValue& value) { return value.index() < 3; }
double NumberOf(const GraphValue& value);  // of a bool, int or float; others throw

// A field of an action that is bound to a variable ("$name"), holds a value of its own, or was left out. An action
// reads and writes it through GraphRun, whichever it is: what is written to a field that was left out, nobody sees.
// Var<GraphValue> takes any kind.
template <class T>
struct Var {
  Var() = default;
  Var(T value) : own(std::move(value)) {}

  T own{};
  std::int16_t variable = -1;
  bool isSet = false;  // the graph names the field
};

// An object field that means the machine's own object unless the graph names another.
struct OwnerVar : Var<GraphObject> {
  OwnerVar() { variable = 0; }
};

// Who runs machines. Actions reach the battle, or whatever else they act on, through it: see GraphRun::Host.
class GraphHost {
 public:
  virtual int Frame() const = 0;  // the logic frame
  virtual Random& Source() = 0;   // of all random draws
  // Passes an event to the machines of that object, or to all machines.
  virtual void SendTo(const GraphObject& target, MsgId event, int data) = 0;
  virtual void SendToAll(MsgId event, int data) = 0;

 protected:
  ~GraphHost() = default;
};

// What an action sees of the machine that runs it. A routine may keep a copy, as long as the machine owns the routine.
class GraphRun {
 public:
  GraphRun(StateMachine& machine, int action) : machine_(&machine), action_(action) {}

  template <class T>
  T& operator[](Var<T>& field) const;
  const GraphValue& operator[](Var<GraphValue>& field) const { return ValueOf(field); }
  // Writes to a field of any kind. The variable keeps its own kind: numbers are converted, the rest must agree.
  void Store(Var<GraphValue>& field, const GraphValue& value) const;
  // The value to change in place, or null where the field holds another kind.
  template <class T>
  T* Find(Var<GraphValue>& field) const {
    return std::get_if<T>(&ValueOf(field));
  }

  // Sends an event to this machine; none does nothing. An action's last event counts, and the actions behind it in the
  // state are not run any more.
  void Send(MsgId event, int data = 0) const;
  // This action is done. A state whose actions are all done sends itself "FINISHED".
  void Finish() const;

  template <class T>
  T& Host() const;
  int Frame() const;
  StateMachine& Machine() const { return *machine_; }

 private:
  GraphValue& ValueOf(Var<GraphValue>& field) const;

  StateMachine* machine_;
  int action_;
};

// An action is a struct with fields, whatever it remembers between frames, and the hooks that it needs:
//
//   struct GetBattleFrameAction {
//     Var<int> storeValue;
//     bool everyFrame = false;                 // set in the graph, no variable
//     GRAPH_FIELDS(storeValue, everyFrame)
//
//     void Enter(GraphRun run);                // its state begins
//     void Update(GraphRun run);               // every step, until the action has finished
//     void Leave(GraphRun run);                // its state ends
//   };
//
// Fields can be a Var, a std::vector<Var>, bool, int, an enumeration (by number). Each machine has actions of its own,
// made once: what an action remembers outlives its state. An action that fails is logged and counts as finished.
#define GRAPH_FIELDS(...)                                   \
  static constexpr std::string_view kFields = #__VA_ARGS__; \
  auto Fields() { return std::tie(__VA_ARGS__); }

class GraphReader;

struct GraphActionType {
  using Hook = void (*)(void* action, GraphRun run);

  std::string_view name;
  std::size_t size;
  void (*make)(void* place, void* pattern);  // with the fields of the pattern; null: with its defaults
  void (*destroy)(void* action);
  void (*read)(void* action, GraphReader& reader);
  Hook enter, update, leave;  // null where the action has none
};

// The actions of a folder as a table, by which graphs find them: GraphActions<AIMoveState, StopAvatarMoveAction, ...>()
template <class... Actions>
std::span<const GraphActionType> GraphActions();

// The actions of all states of a graph, one behind the other in one block of memory.
class GraphActionBlock {
 public:
  struct Slot {
    const GraphActionType* type;
    std::size_t offset;
  };

  GraphActionBlock() = default;
  GraphActionBlock(const GraphActionBlock&) = delete;
  GraphActionBlock& operator=(const GraphActionBlock&) = delete;
  ~GraphActionBlock() { Clear(); }

  // The slots must outlive the block.
  void Make(std::span<const Slot> slots, const GraphActionBlock* patterns = nullptr);
  void Clear();
  void* operator[](int action) const { return &memory_[slots_[action].offset]; }

 private:
  std::span<const Slot> slots_;
  std::unique_ptr<std::byte[]> memory_;
};

class StateGraph {
 public:
  // Throws std::runtime_error with a line for each fault in the text.
  StateGraph(std::string_view json, std::span<const std::span<const GraphActionType>> actions);

 private:
  friend StateMachine;
  friend GraphReader;

  struct Transition {
    MsgId event;
    int state;
  };
  struct State {
    std::string name;
    int firstAction = 0;
    int actionCount = 0;        // at most 64: a machine keeps a bit for each
    std::uint64_t updated = 0;  // those with an update hook
    std::vector<Transition> on;
  };

  int Target(int state, MsgId event) const;  // -1: the event leads nowhere

  std::vector<State> states_;
  std::vector<Transition> any_;
  int start_ = 0;
  std::vector<GraphActionBlock::Slot> slots_;
  GraphActionBlock patterns_;          // the actions as the text has them
  std::vector<std::string> names_;     // of the variables; the first is the owner
  std::vector<GraphValue> variables_;  // as they start
};

// One who follows a graph. The graph and the host outlive it, and it must not be destroyed by its own step.
class StateMachine : public Owner {
 public:
  StateMachine(const StateGraph& graph, GraphHost& host, const GraphObject& owner);
  StateMachine(const StateMachine&) = delete;
  StateMachine& operator=(const StateMachine&) = delete;

  // Goes to the first state at the next step. Later calls do nothing.
  void Start();
  // Goes where events led since the last step, and on as far as those states lead at once; then updates the state's
  // actions. Does nothing while the machine is not active.
  void Step();
  // The state's own transitions come before those from any state. An event that neither knows is lost.
  void Send(MsgId event, int data = 0);

  // Forgets everything, as if made anew, but keeps its memory: for bodies that are used again.
  void Reset(const GraphObject& owner);

  std::string_view State() const;                           // its name; empty before the first step
  int EventData() const { return eventData_; }              // that came with the event which led here
  const GraphValue* Variable(std::string_view name) const;  // null where there is none; searches

  bool active = true;

 private:
  friend GraphRun;

  static constexpr int kNone = -1;

  void Change();
  void Update();
  void Run(GraphActionType::Hook hook, int action);
  void Finish(int action);

  const StateGraph& graph_;
  GraphHost& host_;
  GraphActionBlock actions_;
  std::vector<GraphValue> variables_;
  std::uint64_t entered_ = 0;  // actions of the state, a bit each
  std::uint64_t finished_ = 0;
  int state_ = kNone;
  int next_ = kNone;
  int nextData_ = 0;
  int eventData_ = 0;
};

// ---------------------------------------------------------------------------------------------------------------------

template <class T>
T& GraphRun::operator[](Var<T>& field) const {
  // Graphs are checked when they are read: the variable is of this kind.
  return field.variable < 0 ? field.own : *std::get_if<T>(&machine_->variables_[field.variable]);
}

inline GraphValue& GraphRun::ValueOf(Var<GraphValue>& field) const {
  return field.variable < 0 ? field.own : machine_->variables_[field.variable];
}

template <class T>
T& GraphRun::Host() const {
  return static_cast<T&>(machine_->host_);
}

inline int GraphRun::Frame() const { return machine_->host_.Frame(); }

// Reads the fields of one action from the graph's text.
class GraphReader {
 public:
  GraphReader(const StateGraph& graph, const JsonValue& json, std::string place, std::string& faults)
      : graph_(graph), json_(json), place_(std::move(place)), faults_(faults) {}

  // Names come as GRAPH_FIELDS has them: "time, floatTime".
  template <class... Fields>
  void Read(std::string_view names, std::tuple<Fields&...> fields) {
    CheckNames(names);
    std::apply([&](Fields&... field) { (ReadField(json_[TakeName(names)], field), ...); }, fields);
  }
  void CheckNames(std::string_view names);

 private:
  static std::string_view TakeName(std::string_view& names);

  template <class T>
  void ReadField(const JsonValue& json, Var<T>& field) {
    constexpr bool kAnyKind = std::is_same_v<T, GraphValue>;
    GraphValue own = field.own;
    if (!ReadVar(json, kAnyKind, field.variable, own)) return;
    field.isSet = true;
    if constexpr (kAnyKind) {
      field.own = std::move(own);
    } else {
      field.own = std::get<T>(std::move(own));
    }
  }
  template <class T>
  void ReadField(const JsonValue& json, std::vector<Var<T>>& list) {
    for (const JsonValue& item : json.Items()) ReadField(item, list.emplace_back());
  }
  void ReadField(const JsonValue& json, bool& field) { field = ReadPlain(json, field); }
  void ReadField(const JsonValue& json, int& field) { field = ReadPlain(json, field); }
  template <class T>
  requires std::is_enum_v<T>
  void ReadField(const JsonValue& json, T& field) { field = static_cast<T>(ReadPlain(json, static_cast<int>(field))); }

  // Finds the variable that is named, or reads a value of the kind that `own` has. False where the text has neither.
  bool ReadVar(const JsonValue& json, bool anyKind, std::int16_t& variable, GraphValue& own);
  int ReadPlain(const JsonValue& json, int otherwise);

  const StateGraph& graph_;
  const JsonValue& json_;
  std::string place_;
  std::string& faults_;
};

template <class Action>
GraphActionType GraphActionOf() {
  static_assert(alignof(Action) <= alignof(std::max_align_t));
  GraphActionType type{
      .name = TypeName<Action>(),
      .size = sizeof(Action),
      .make =
          [](void* place, void* pattern) {
            auto* action = new (place) Action();
            if constexpr (requires { &Action::Fields; }) {
              if (pattern) action->Fields() = static_cast<Action*>(pattern)->Fields();
            }
          },
      .destroy = [](void* action) { static_cast<Action*>(action)->~Action(); },
      .read =
          [](void* action, GraphReader& reader) {
            if constexpr (requires { &Action::Fields; }) {
              reader.Read(Action::kFields, static_cast<Action*>(action)->Fields());
            } else {
              reader.CheckNames({});
            }
          },
      .enter = nullptr,
      .update = nullptr,
      .leave = nullptr,
  };
  if constexpr (requires { &Action::Enter; }) {
    type.enter = [](void* action, GraphRun run) { static_cast<Action*>(action)->Enter(run); };
  }
  if constexpr (requires { &Action::Update; }) {
    type.update = [](void* action, GraphRun run) { static_cast<Action*>(action)->Update(run); };
  }
  if constexpr (requires { &Action::Leave; }) {
    type.leave = [](void* action, GraphRun run) { static_cast<Action*>(action)->Leave(run); };
  }
  return type;
}

template <class... Actions>
std::span<const GraphActionType> GraphActions() {
  static const GraphActionType types[] = {GraphActionOf<Actions>()...};
  return types;
}

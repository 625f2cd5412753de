/*
 * Compiles the JSON text of a state graph into flat tables and steps the machines that follow
 * them. The StateGraph constructor numbers variables and states, lays out the actions as slots and
 * fills a pattern of each through GraphReader, gathering faults on the way. A StateMachine copies
 * those patterns and the starting variables. From then on events only set next_, and Step turns
 * that into a change of state. Hooks act through GraphRun, which leads back to the machine's Send
 * and Finish.
 */
#include "base/state_graph.h"

#include <algorithm>
#include <bit>
#include <limits>
#include <stdexcept>

#include "base/guard.h"
#include "base/integer.h"

namespace {
// So many states a machine goes through in one step at most: some lead in a circle and finish at once. It goes on in
// the next step.
constexpr int kMaxChanges = 16;

// The order is that of the alternatives of GraphValue, since a kind is used as its index there;
// the assertion below compares only the counts. It is also the order in which unnamed values are
// tried: 5 becomes an int before float is asked.
constexpr std::string_view kKinds[] = {"bool",   "int",   "float", "text",   "vector",
                                       "object", "event", "ints",  "floats", "texts"};
static_assert(std::size(kKinds) == std::variant_size_v<GraphValue>);

constexpr int kMaxActions = 64;
// The remainder keeps the shift below 64 while the constructor still counts a state with too many
// actions, which it reports only afterwards.
constexpr std::uint64_t Bit(int action) { return std::uint64_t(1) << (action % kMaxActions); }

const MsgId kFinished("FINISHED");

// Reads one kind of value. False where the text has another.
bool ReadValue(const JsonValue& json, bool& value) {
  value = json.Bool();
  return json.IsBool();
}
bool ReadValue(const JsonValue& json, int& value) {
  // kNo lies outside the range of int, so it can't survive the cast and the comparison fails. The
  // same comparison refuses numbers that are too large: 3000000000 would come back as -1294967296.
  constexpr std::int64_t kNo = std::numeric_limits<std::int64_t>::min();
  const std::int64_t number = json.Int(kNo);
  value = static_cast<int>(number);
  return value == number;
}
bool ReadValue(const JsonValue& json, float& value) {
  value = static_cast<float>(json.Number());
  return json.IsNumber();
}
bool ReadValue(const JsonValue& json, std::string& value) {
  value = json.Text();
  return json.IsText();
}
bool ReadValue(const JsonValue& json, Vec2& value) {
  value = {Fixed(json[0].Number()), Fixed(json[1].Number())};
  return json.Items().size() == 2 && json[0].IsNumber() && json[1].IsNumber();
}
bool ReadValue(const JsonValue& json, GraphObject& value) {
  value = {};  // no text can name an object
  return json.IsNull();
}
bool ReadValue(const JsonValue& json, MsgId& value) {
  value = MsgId(json.Text());
  return json.IsText() || json.IsNull();
}
template <class T>
bool ReadValue(const JsonValue& json, std::vector<T>& list) {
  // A list without items passes for any element type, so an unnamed [] becomes "ints", the first
  // list kind that is tried.
  list.clear();
  return json.IsList() &&
         std::ranges::all_of(json.Items(), [&](const JsonValue& item) { return ReadValue(item, list.emplace_back()); });
}

// A value of the kind that `value` holds already.
bool ReadAsKind(const JsonValue& json, GraphValue& value) {
  return std::visit([&](auto& held) { return ReadValue(json, held); }, value);
}

// Makes it an empty value of that kind.
template <std::size_t... kIndex>
void SetKind(GraphValue& value, std::size_t kind, std::index_sequence<kIndex...>) {
  ((kind == kIndex ? void(value.emplace<kIndex>()) : void()), ...);
}

// A value that tells its own kind: by its name, or by being what no kind before it can be.
bool ReadAnyKind(const JsonValue& json, GraphValue& value) {
  // An object with exactly one member is taken as a named value, as {"float": 5}. If the name is
  // no kind, the loop skips every kind and the result is false.
  const bool isNamed = json.Members().size() == 1;
  const std::string_view name = isNamed ? json.Members()[0].first : std::string_view();
  for (std::size_t kind = 0; kind < std::size(kKinds); ++kind) {
    // Without a name these would catch what belongs to others: [5, 6] would become a vector before
    // "ints" is tried, and null would become an object.
    const bool needsName = kKinds[kind] == "vector" || kKinds[kind] == "object" || kKinds[kind] == "event";
    if (isNamed ? kKinds[kind] != name : needsName) continue;
    SetKind(value, kind, std::make_index_sequence<std::variant_size_v<GraphValue>>());
    if (ReadAsKind(isNamed ? json[name] : json, value)) return true;
  }
  return false;
}

// The first table that has the name wins. Slots keep the returned pointer, so the tables must
// outlive the graph and its machines.
const GraphActionType* FindAction(std::string_view name, std::span<const std::span<const GraphActionType>> actions) {
  for (const auto& table : actions) {
    const auto found = std::ranges::find(table, name, &GraphActionType::name);
    if (found != table.end()) return &*found;
  }
  return nullptr;
}

std::size_t NextOffset(const std::vector<GraphActionBlock::Slot>& slots) {
  constexpr std::size_t kAlignment = alignof(std::max_align_t);
  const std::size_t end = slots.empty() ? 0 : slots.back().offset + slots.back().type->size;
  // Rounds up to the next multiple of the alignment: with 16, an end of 20 gives (20 + 15) / 16 *
  // 16 = 32.
  return (end + kAlignment - 1) / kAlignment * kAlignment;
}

void AddFault(std::string& faults, std::string_view place, std::string_view what, std::string_view name = {}) {
  if (!faults.empty()) faults += '\n';
  faults.append(place).append(": ").append(what);
  if (!name.empty()) faults.append(" \"").append(name).append("\"");
}

}  // namespace

double NumberOf(const GraphValue& value) {
  if (const auto* truth = std::get_if<bool>(&value)) return *truth;
  if (const auto* whole = std::get_if<int>(&value)) return *whole;
  if (const auto* fraction = std::get_if<float>(&value)) return *fraction;
  throw std::invalid_argument("a number is needed");
}

void GraphActionBlock::Make(std::span<const Slot> slots, const GraphActionBlock* patterns) {
  Clear();
  if (slots.empty()) return;
  // Allocated once and kept by Clear, so a block must be made with the same slots each time;
  // larger ones would not fit.
  if (!memory_) memory_ = std::make_unique<std::byte[]>(slots.back().offset + slots.back().type->size);
  for (std::size_t i = 0; i < slots.size(); ++i) {
    const int action = static_cast<int>(i);
    slots[i].type->make(&memory_[slots[i].offset], patterns ? (*patterns)[action] : nullptr);
    // Grows by one after each action that is made. If a make throws, Clear destroys just those
    // that exist.
    slots_ = slots.first(i + 1);
  }
}

void GraphActionBlock::Clear() {
  for (const Slot& slot : slots_) slot.type->destroy(&memory_[slot.offset]);
  slots_ = {};
}

StateGraph::StateGraph(std::string_view text, std::span<const std::span<const GraphActionType>> actions) {
  JsonValue json;
  std::string faults;
  if (!ReadJson(text, json, &faults)) throw std::runtime_error("A state graph is no JSON: " + faults);

  // The owner must stay at index 0: OwnerVar is bound to that index and Reset writes the machine's
  // object there.
  names_.emplace_back("owner");
  variables_.emplace_back(GraphObject());
  for (const auto& [name, value] : json["vars"].Members()) {
    names_.push_back(name);
    // The variable is added even if its value is faulty, which keeps names_ and variables_ in
    // step.
    if (!ReadAnyKind(value, variables_.emplace_back())) AddFault(faults, "vars", "the value tells no kind", name);
  }

  // All states get their index before any transition is read, so that a state can lead to one
  // further down.
  for (const auto& [name, state] : json["states"].Members()) states_.emplace_back().name = name;
  const auto findState = [&](std::string_view place, const JsonValue& name) {
    const auto found = std::ranges::find(states_, name.Text(), &State::name);
    if (found == states_.end()) AddFault(faults, place, "there is no state", name.Text());
    // For an unknown name this is one past the last state. It is never followed, because the fault
    // makes the constructor throw at its end.
    return static_cast<int>(found - states_.begin());
  };
  start_ = findState("start", json["start"]);
  for (const auto& [event, target] : json["any"].Members()) any_.push_back({MsgId(event), findState("any", target)});

  // Runs parallel to slots_ and points into json, which therefore must stay unchanged until the
  // fields are read.
  std::vector<const JsonValue*> fields;  // of each action
  for (State& state : states_) {
    const JsonValue& source = json["states"][state.name];
    for (const auto& [event, target] : source["on"].Members()) {
      state.on.push_back({MsgId(event), findState(state.name, target)});
    }
    state.firstAction = static_cast<int>(slots_.size());
    for (const JsonValue& action : source["do"].Items()) {
      const GraphActionType* type = FindAction(action[0].Text(), actions);
      if (!type) {
        AddFault(faults, state.name, "there is no action", action[0].Text());
        continue;
      }
      if (type->update) state.updated |= Bit(state.actionCount);
      ++state.actionCount;
      slots_.push_back({type, NextOffset(slots_)});
      fields.push_back(&action[1]);
    }
    if (state.actionCount > kMaxActions) AddFault(faults, state.name, "a state has at most 64 actions");
  }

  // Only now, when slots_ has its final size: the block keeps a span of it, which would dangle if
  // the vector grew.
  patterns_.Make(slots_);
  for (const State& state : states_) {
    for (int i = state.firstAction; i < state.firstAction + state.actionCount; ++i) {
      GraphReader reader(*this, *fields[i], state.name + ", " + std::string(slots_[i].type->name), faults);
      slots_[i].type->read(patterns_[i], reader);
    }
  }
  if (!faults.empty()) throw std::runtime_error("A state graph has faults.\n" + faults);
}

int StateGraph::Target(int state, MsgId event) const {
  for (const std::vector<Transition>* transitions : {&states_[state].on, &any_}) {
    for (const Transition& transition : *transitions) {
      if (transition.event == event) return transition.state;
    }
  }
  return -1;
}

std::string_view GraphReader::TakeName(std::string_view& names) {
  const std::string_view name = names.substr(0, names.find(','));
  // "time, floatTime" gives "time" and leaves "floatTime"; the next call takes that and leaves
  // nothing. Two characters are dropped after each name, so GRAPH_FIELDS needs a space behind
  // every comma.
  names.remove_prefix(std::min(names.size(), name.size() + 2));  // ", "
  return name;
}

void GraphReader::CheckNames(std::string_view names) {
  for (const auto& [name, value] : json_.Members()) {
    bool known = false;
    for (std::string_view rest = names; !rest.empty() && !known;) known = TakeName(rest) == name;
    if (!known) AddFault(faults_, place_, "there is no field", name);
  }
}

bool GraphReader::ReadVar(const JsonValue& json, bool anyKind, std::int16_t& variable, GraphValue& own) {
  // A field that is left out is no fault: it keeps its default, and an OwnerVar its binding to the
  // owner.
  if (json.IsNull()) return false;
  if (!json.Text().starts_with('$')) {
    // Undoes a binding that the field had by default, or an OwnerVar would go on reading the owner
    // instead of the graph's value.
    variable = -1;
    if (anyKind ? ReadAnyKind(json, own) : ReadAsKind(json, own)) return true;
    AddFault(faults_, place_,
             anyKind ? "this value tells no kind:" : "this value is of another kind:", WriteJson(json));
    return false;
  }
  const auto found = std::ranges::find(graph_.names_, std::string_view(json.Text()).substr(1));
  if (found == graph_.names_.end()) {
    AddFault(faults_, place_, "there is no variable", json.Text());
    return false;
  }
  variable = static_cast<std::int16_t>(found - graph_.names_.begin());
  // Kinds must be the same here, without conversion from int to float: GraphRun later takes the
  // variable as a T without checking.
  if (anyKind || graph_.variables_[variable].index() == own.index()) return true;
  AddFault(faults_, place_, "this variable is of another kind:", json.Text());
  return false;
}

int GraphReader::ReadPlain(const JsonValue& json, int otherwise) {
  int value = otherwise;
  if (json.IsNull()) return value;
  if (json.IsBool()) return json.Bool();
  if (!ReadValue(json, value)) AddFault(faults_, place_, "this is no whole number:", WriteJson(json));
  return value;
}

void GraphRun::Store(Var<GraphValue>& field, const GraphValue& value) const {
  if (field.variable < 0) return;
  GraphValue& variable = ValueOf(field);
  if (variable.index() == value.index()) {
    variable = value;
  } else {
    // Both sides are checked before anything is written, so a throw leaves the variable as it was.
    // Exactly one of the three lines below applies; 0.5 stored in a bool gives true.
    const double number = NumberOf(value);
    if (!IsNumber(variable)) throw std::invalid_argument("a variable of another kind is needed");
    if (auto* truth = std::get_if<bool>(&variable)) *truth = number != 0;
    if (auto* whole = std::get_if<int>(&variable)) *whole = ToInt32(number);
    if (auto* fraction = std::get_if<float>(&variable)) *fraction = static_cast<float>(number);
  }
}

void GraphRun::Send(MsgId event, int data) const { machine_->Send(event, data); }

void GraphRun::Finish() const { machine_->Finish(action_); }

StateMachine::StateMachine(const StateGraph& graph, GraphHost& host, const GraphObject& owner)
    : graph_(graph), host_(host) {
  Reset(owner);
}

// The old actions are destroyed without their leave hooks.
void StateMachine::Reset(const GraphObject& owner) {
  Forget();
  actions_.Make(graph_.slots_, &graph_.patterns_);
  variables_ = graph_.variables_;
  variables_[0] = owner;
  entered_ = finished_ = 0;
  state_ = next_ = kNone;
  eventData_ = nextData_ = 0;
  active = true;
}

void StateMachine::Start() {
  if (state_ == kNone) next_ = graph_.start_;
}

void StateMachine::Send(MsgId event, int data) {
  // Before the first step, events are judged by the state that is about to be entered. Later they
  // are judged by the current state, even when a change is already pending, and the last event
  // with a target replaces the earlier ones.
  const int from = state_ == kNone ? next_ : state_;
  if (!event || from == kNone) return;
  const int target = graph_.Target(from, event);
  if (target == kNone) return;
  next_ = target;
  nextData_ = data;
}

void StateMachine::Step() {
  if (!active) return;
  // If the limit is reached, next_ stays set: Update then runs no action, and the next step goes
  // on from there.
  for (int changes = 0; next_ != kNone && changes < kMaxChanges; ++changes) Change();
  if (state_ != kNone) Update();
}

void StateMachine::Change() {
  // Visits the set bits from the lowest up: 0b101 leaves actions 0 and 2. On the first change no
  // bit is set, so state_, still kNone, is not used as an index.
  for (std::uint64_t left = entered_; left != 0; left &= left - 1) {
    const int action = graph_.states_[state_].firstAction + std::countr_zero(left);
    Run(graph_.slots_[action].type->leave, action);
  }
  // Taken after the leave hooks, so an event that they send can still change the target.
  state_ = std::exchange(next_, kNone);
  eventData_ = std::exchange(nextData_, 0);
  entered_ = finished_ = 0;

  const StateGraph::State& state = graph_.states_[state_];
  for (int i = 0; i < state.actionCount && next_ == kNone; ++i) {
    // Set before the hook runs, because Finish ignores actions that are not entered and an action
    // may finish within its own Enter.
    entered_ |= Bit(i);
    Run(graph_.slots_[state.firstAction + i].type->enter, state.firstAction + i);
  }
  // With no action there is none whose Finish could end the state.
  if (state.actionCount == 0) Send(kFinished);
}

void StateMachine::Update() {
  const StateGraph::State& state = graph_.states_[state_];
  // With updated 0b110 and finished 0b010, only 0b100 is left, the state's third action. The set
  // is fixed at the start: an action that another one finishes meanwhile is still updated this
  // time.
  for (std::uint64_t left = state.updated & ~finished_; left != 0 && next_ == kNone; left &= left - 1) {
    const int action = state.firstAction + std::countr_zero(left);
    Run(graph_.slots_[action].type->update, action);
  }
}

void StateMachine::Run(GraphActionType::Hook hook, int action) {
  if (!hook) return;
  const bool sound = Guard(graph_.slots_[action].type->name, [&] { hook(actions_[action], GraphRun(*this, action)); });
  // A failed action must count as finished, or its state could never send FINISHED.
  if (!sound) Finish(action);
}

void StateMachine::Finish(int action) {
  if (state_ == kNone) return;
  // A routine may finish its action late, when the machine has long gone on.
  const StateGraph::State& state = graph_.states_[state_];
  // Indices run through the whole graph. In a state with firstAction 3 and two actions, a late
  // call for action 7 gives place 4 and is ignored.
  const int place = action - state.firstAction;
  if (place < 0 || place >= state.actionCount || !(entered_ & Bit(place))) return;
  finished_ |= Bit(place);
  const bool all = std::popcount(finished_) == state.actionCount;
  if (all && next_ == kNone) Send(kFinished);  // an event that an action sent comes first
}

std::string_view StateMachine::State() const {
  return state_ == kNone ? std::string_view() : graph_.states_[state_].name;
}

// Points at the machine's own copy, not at the graph's starting value. The name "owner" finds the
// machine's object.
const GraphValue* StateMachine::Variable(std::string_view name) const {
  const auto found = std::ranges::find(graph_.names_, name);
  return found == graph_.names_.end() ? nullptr : &variables_[found - graph_.names_.begin()];
}

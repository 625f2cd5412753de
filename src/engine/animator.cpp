#include "engine/animator.h"

#include <algorithm>

#include "engine/app.h"

REGISTER_COMPONENT(Animator);

namespace {
const std::string kNone;

AnimatorGraph::Transition ReadTransition(const JsonValue& json) {
  AnimatorGraph::Transition transition{json["to"].Text(), {}, float(json["seconds"].Number())};
  using Kind = AnimatorGraph::Condition::Kind;
  for (const JsonValue& condition : json["when"].Items()) {
    const bool greater = !condition["greater"].IsNull(), less = !condition["less"].IsNull();
    const Kind kind = greater ? Kind::Greater : less ? Kind::Less : Kind::Trigger;
    const float value = float(condition[greater ? "greater" : "less"].Number());
    transition.conditions.push_back({condition["parameter"].Text(), kind, value});
  }
  return transition;
}
}  // namespace

AnimatorGraph AnimatorGraph::Read(const JsonValue& json) {
  AnimatorGraph graph;
  for (const JsonValue& item : json["states"].Items()) {
    State& state = graph.states.emplace_back();
    state.name = item["name"].Text();
    state.clip = item["clip"].Text();
    state.speed = float(item["speed"].Number(1));
    for (const JsonValue& way : item["transitions"].Items()) state.transitions.push_back(ReadTransition(way));
  }
  for (const JsonValue& way : json["fromAny"].Items()) graph.fromAny.push_back(ReadTransition(way));
  for (const auto& [name, value] : json["parameters"].Members()) graph.parameters[name] = float(value.Number());
  return graph;
}

// ---------------------------------------------------------------------------------------------------------------------

void Animator::SetGraph(std::shared_ptr<AnimatorGraph> graph) {
  graph_ = std::move(graph);
  clips_.clear();
  parameters_.clear();
  state_ = next_ = -1;
  if (!graph_) return;
  for (const auto& state : graph_->states) {
    clips_.push_back(state.clip.empty() ? nullptr : GetApp().assets.Load<Clip>(state.clip));
  }
  parameters_ = graph_->parameters;
  if (Running()) Enter(0);
}

int Animator::FindState(std::string_view name) const {
  if (!graph_) return -1;
  const auto found = std::ranges::find(graph_->states, name, &AnimatorGraph::State::name);
  return found == graph_->states.end() ? -1 : int(found - graph_->states.begin());
}

void Animator::Play(std::string_view state) {
  if (const int found = FindState(state); found >= 0) Enter(found);
}

void Animator::Enter(int state) {
  if (!graph_ || graph_->states.empty()) return;
  state_ = state;
  next_ = -1;
  time_ = 0;
  if (clips_[state_]) clips_[state_]->Apply(GetObject(), 0);
}

const std::string& Animator::CurrentState() const { return state_ < 0 ? kNone : graph_->states[state_].name; }

void Animator::SetFloat(std::string_view name, float value) {
  if (const auto found = parameters_.find(name); found != parameters_.end()) found->second = value;
}

float Animator::GetFloat(std::string_view name) const {
  const auto found = parameters_.find(name);
  return found == parameters_.end() ? 0 : found->second;
}

bool Animator::Holds(const AnimatorGraph::Transition& transition) const {
  using Kind = AnimatorGraph::Condition::Kind;
  if (transition.conditions.empty()) return !clips_[state_] || time_ >= clips_[state_]->length;
  return std::ranges::all_of(transition.conditions, [&](const AnimatorGraph::Condition& condition) {
    const float value = GetFloat(condition.parameter);
    if (condition.kind == Kind::Greater) return value > condition.value;
    if (condition.kind == Kind::Less) return value < condition.value;
    return value > 0;
  });
}

const AnimatorGraph::Transition* Animator::Choose() const {
  for (const auto* ways : {&graph_->fromAny, &graph_->states[state_].transitions}) {
    for (const auto& way : *ways) {
      if (HasState(way.to) && Holds(way)) return &way;
    }
  }
  return nullptr;
}

void Animator::OnEnable() {
  if (state_ < 0 || !keepState) {
    if (graph_) parameters_ = graph_->parameters;
    Enter(0);
  }
}

void Animator::OnAnimate() {
  if (state_ < 0) return;
  const float seconds = GetApp().clock.delta * speed;
  const float from = time_;
  time_ += seconds * graph_->states[state_].speed;
  if (const auto clip = clips_[state_]) {
    const int state = state_;
    const float now = clip->Advance(GetObject(), from, time_);
    if (state != state_) return;  // an event of the clip played another
    if (clip->loop) time_ = now;
  }
  if (InTransition()) {
    transitionLeft_ -= seconds;
    if (transitionLeft_ <= 0) Enter(next_);
    return;
  }
  const AnimatorGraph::Transition* way = Choose();
  if (!way) return;
  for (const auto& condition : way->conditions) {
    if (condition.kind == AnimatorGraph::Condition::Kind::Trigger) ResetTrigger(condition.parameter);  // used up
  }
  next_ = FindState(way->to);
  transitionLeft_ = way->seconds;
  if (transitionLeft_ <= 0) Enter(next_);
}

void Animator::Describe(Fields& fields) {
  std::shared_ptr<AnimatorGraph> graph = graph_;
  fields("speed", speed)("keepState", keepState)("graph", graph_);
  if (graph != graph_) SetGraph(graph_);
}

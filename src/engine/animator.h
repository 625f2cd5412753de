#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/clip.h"

// States that each play a clip, and the transitions between them: how monsters, heroes and doors move. Triggers and
// numbers that the game sets decide when a transition is taken.
struct AnimatorGraph final : Asset {
  struct Condition {
    enum class Kind : uint8_t { Trigger, Greater, Less };
    std::string parameter;
    Kind kind = Kind::Trigger;
    float value = 0;
  };
  struct Transition {
    std::string to;
    std::vector<Condition> conditions;  // all must hold; none: when the clip is over
    float seconds = 0;                  // for which the animator is "in transition" before the next state counts
  };
  struct State {
    std::string name;
    std::string clip;  // path
    float speed = 1;
    std::vector<Transition> transitions;
  };

  std::vector<State> states;                             // it begins in the first
  std::vector<Transition> fromAny;                       // come before a state's own
  std::map<std::string, float, std::less<>> parameters;  // with the values that they begin with; triggers too

  static AnimatorGraph Read(const JsonValue& json);
};

class Animator : public Component {
 public:
  float speed = 1;
  bool keepState = false;  // across being disabled; otherwise it begins anew

  void SetGraph(std::shared_ptr<AnimatorGraph> graph);

  bool HasState(std::string_view state) const { return FindState(state) >= 0; }
  void Play(std::string_view state);  // from time 0; one that isn't there changes nothing
  const std::string& CurrentState() const;
  bool InTransition() const { return next_ >= 0; }

  void SetTrigger(std::string_view name) { SetFloat(name, 1); }
  void ResetTrigger(std::string_view name) { SetFloat(name, 0); }
  void SetFloat(std::string_view name, float value);  // one that the graph doesn't have is ignored
  float GetFloat(std::string_view name) const;

  void OnEnable() override;
  void OnAnimate() override;
  void Describe(Fields& fields) override;

 private:
  int FindState(std::string_view name) const;
  void Enter(int state);
  const AnimatorGraph::Transition* Choose() const;
  bool Holds(const AnimatorGraph::Transition& transition) const;

  std::shared_ptr<AnimatorGraph> graph_;
  std::vector<std::shared_ptr<Clip>> clips_;  // by state
  std::map<std::string, float, std::less<>> parameters_;
  int state_ = -1, next_ = -1;
  float time_ = 0, transitionLeft_ = 0;
};

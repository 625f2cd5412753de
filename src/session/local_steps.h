#pragma once
#include <utility>

#include "battle/battle_record.h"
#include "session/battle_pace.h"
#include "session/step_source.h"

// Steps at the client's own pace, with what its player does.
class LocalSteps : public StepSource {
 public:
  void Input(BattleInput input) override { inputs_.push_back(std::move(input)); }
  std::optional<std::vector<BattleInput>> Next(float seconds) override {
    // One a rendered frame at most.
    if (seconds <= 0 || !pace_.IsStepDue(seconds)) return std::nullopt;
    return std::exchange(inputs_, {});
  }
  float Part() const override { return pace_.Share(); }

 private:
  std::vector<BattleInput> inputs_;
  BattlePace pace_;
};

// A battle that was fought before.
class RecordedSteps final : public StepSource {
 public:
  explicit RecordedSteps(const BattleRecord& record) : record_(record) {}

  void Input(BattleInput) override {}
  std::optional<std::vector<BattleInput>> Next(float seconds) override {
    if (seconds <= 0 || !pace_.IsStepDue(seconds)) return std::nullopt;
    isOver_ = step_ == record_.steps;
    return isOver_ ? std::nullopt : std::optional(record_.Inputs(step_++));
  }
  float Part() const override { return pace_.Share(); }
  bool IsOver() const override { return isOver_; }

 private:
  const BattleRecord& record_;
  int step_ = 0;
  bool isOver_ = false;
  BattlePace pace_;
};

#include "base/routine.h"

#include <algorithm>

#include "base/guard.h"

struct RoutineHandle::Run : Owner {
  Run(const Owner& owner, Routine routine) : owner(owner.Life(), this), routine(std::move(routine)) {}

  bool Ended() const { return stopped || !owner.get(); }

  // What the routine holds ends now, or when its code is left. Its destructors may start and stop other routines.
  void End() {
    stopped = true;
    if (!active) const Routine ended = std::move(routine);
  }

  WeakPointer owner;
  Routine routine;
  Routine::Progress progress;
  bool stopped = false;
  bool active = false;  // its code is on the stack
};

RoutineHandle::RoutineHandle(Run& run) : run_(&run) {}

bool RoutineHandle::Running() const { return run_ && !run_->Ended(); }

void RoutineHandle::Stop() {
  if (run_) run_->End();
}

RoutineRunner::RoutineRunner() = default;

RoutineRunner::~RoutineRunner() { StopAll(); }

void RoutineRunner::StopAll() {
  for (std::size_t i = 0; i < runs_.size(); ++i) runs_[i]->End();
}

RoutineRunner::Run& RoutineRunner::Add(const Owner& owner, Routine routine) {
  Run& run = *runs_.emplace_back(std::make_unique<Run>(owner, std::move(routine)));
  run.progress.innermost = run.routine.coroutine_;
  run.progress.clock = &clock_;
  run.routine.coroutine_.promise().progress = &run.progress;
  return run;
}

void RoutineRunner::Step(Run& run) {
  Routine::Progress& progress = run.progress;
  run.active = true;
  const bool sound = Guard("A routine", [&] {
    if (progress.over && (!progress.over(progress.wait, clock_) || run.Ended())) return;
    do {
      progress.over = nullptr;
      progress.innermost.resume();
    } while (progress.innermost && !progress.over && !run.Ended());
    if (!progress.innermost) run.routine.await_resume();  // throws what the routine failed with
  });
  run.active = false;
  if (!sound || !progress.innermost || run.Ended()) run.End();
}

void RoutineRunner::StepAll(bool newestFirst) {
  const std::size_t count = runs_.size();
  for (std::size_t i = 0; i < count; ++i) {
    Run& run = *runs_[newestFirst ? count - 1 - i : i];
    if (run.Ended()) {
      run.End();
    } else if (!run.active) {
      Step(run);
    }
  }
  std::erase_if(runs_, [](const auto& run) { return !run->routine; });
}

RoutineHandle Routines::Start(const Owner& owner, Routine routine) {
  if (!routine) return {};
  Run& run = Add(owner, std::move(routine));
  const RoutineHandle handle(run);
  RoutineRunner::Step(run);
  return handle;
}

void Routines::Step(float seconds, float realSeconds) {
  ++clock_.frame;
  clock_.time += Fixed(seconds);
  clock_.realTime += Fixed(realSeconds);
  StepAll(false);
}

void Routines::Step(RoutineMoment moment) {
  clock_.moment = moment;
  StepAll(false);
  clock_.moment = RoutineMoment::Frame;
}

RoutineHandle BattleRoutines::Start(const Owner& owner, Routine routine) {
  if (!routine) return {};
  return RoutineHandle(Add(owner, std::move(routine)));
}

void BattleRoutines::Step(int frame, Fixed battleTime) {
  clock_.frame = frame;
  clock_.time = clock_.realTime = battleTime;
  StepAll(true);
}

#pragma once
#include <coroutine>
#include <exception>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/fixed.h"
#include "base/owner.h"

// Work that goes on over many frames, written as one function:
//
//   Routine Screen::Open() {
//     co_await Seconds(0.5f);
//     co_await Slide(title);                                  // another routine
//     co_await Until([&] { return loaded; });
//   }
//   RoutineHandle opening = routines.Start(*this, Open());    // ends with the screen, or by opening.Stop()
//
// Routines steps them once a rendered frame, BattleRoutines once a logic frame. A routine takes no further step once
// its owner is gone. Its locals may end a little later than that, so their destructors must not need the owner.
//
// One loop resumes the innermost routine, which keeps the stack flat however many routines await each other.

// Within a frame of the engine, routines go on at up to three moments. Most waits end at the first.
enum class RoutineMoment { Frame, FixedStep, EndOfFrame };

// What waits are measured by.
struct RoutineClock {
  RoutineMoment moment = RoutineMoment::Frame;
  int frame = 0;
  Fixed time;      // seconds of the game, which pauses and slow motion hold back; in a battle, battle time
  Fixed realTime;  // seconds of the player
};

class [[nodiscard]] Routine {
 public:
  struct promise_type;
  using Coroutine = std::coroutine_handle<promise_type>;

  // Shared by a started routine and those that it awaits.
  struct Progress {
    Coroutine innermost;
    const RoutineClock* clock = nullptr;
    bool (*over)(void* wait, const RoutineClock&) = nullptr;  // null: go on at once
    void* wait = nullptr;
  };

  struct promise_type {
    Progress* progress = nullptr;
    Coroutine awaiting;  // the routine that goes on when this one is done
    std::exception_ptr error;

    struct Final {
      bool await_ready() noexcept { return false; }
      void await_suspend(Coroutine done) noexcept { done.promise().progress->innermost = done.promise().awaiting; }
      void await_resume() noexcept {}
    };
    Routine get_return_object() { return Routine(Coroutine::from_promise(*this)); }
    std::suspend_always initial_suspend() noexcept { return {}; }
    Final final_suspend() noexcept { return {}; }
    void return_void() {}
    void unhandled_exception() { error = std::current_exception(); }
  };

  Routine() = default;
  Routine(Routine&& other) noexcept : coroutine_(std::exchange(other.coroutine_, {})) {}
  Routine& operator=(Routine&& other) noexcept {
    std::swap(coroutine_, other.coroutine_);
    return *this;
  }
  ~Routine() {
    if (coroutine_) coroutine_.destroy();  // and with it all that it awaits
  }
  explicit operator bool() const { return bool(coroutine_); }

  bool await_ready() const noexcept { return false; }
  void await_suspend(Coroutine awaiting) noexcept {
    promise_type& promise = coroutine_.promise();
    promise.awaiting = awaiting;
    promise.progress = awaiting.promise().progress;
    promise.progress->innermost = coroutine_;
  }
  void await_resume() const {
    if (coroutine_.promise().error) std::rethrow_exception(coroutine_.promise().error);
  }

 private:
  friend class RoutineRunner;
  explicit Routine(Coroutine coroutine) : coroutine_(coroutine) {}

  Coroutine coroutine_;
};

// The base of what a routine can wait for: Begin is called at once, Over at every step from the next frame on.
template <class Derived>
struct RoutineWait {
  static constexpr RoutineMoment kMoment = RoutineMoment::Frame;

  bool await_ready() const noexcept { return false; }
  void await_suspend(Routine::Coroutine routine) {
    Routine::Progress& progress = *routine.promise().progress;
    static_cast<Derived*>(this)->Begin(*progress.clock);
    progress.wait = static_cast<Derived*>(this);
    progress.over = [](void* wait, const RoutineClock& clock) {
      return clock.moment == Derived::kMoment && static_cast<Derived*>(wait)->Over(clock);
    };
  }
  void await_resume() const noexcept {}
  void Begin(const RoutineClock&) {}
};

struct NextFrame : RoutineWait<NextFrame> {
  bool Over(const RoutineClock&) const { return true; }
};

struct FixedStep : RoutineWait<FixedStep> {
  static constexpr RoutineMoment kMoment = RoutineMoment::FixedStep;
  bool Over(const RoutineClock&) const { return true; }
};

// When everything has moved, before the frame is drawn.
struct EndOfFrame : RoutineWait<EndOfFrame> {
  static constexpr RoutineMoment kMoment = RoutineMoment::EndOfFrame;
  bool Over(const RoutineClock&) const { return true; }
};

// Frames(0) waits for the next one too.
struct Frames : RoutineWait<Frames> {
  explicit Frames(int count) : until(count) {}
  void Begin(const RoutineClock& clock) { until += clock.frame; }
  bool Over(const RoutineClock& clock) const { return clock.frame >= until; }
  int until;
};

struct Seconds : RoutineWait<Seconds> {
  explicit Seconds(double seconds) : until(seconds) {}
  explicit Seconds(Fixed seconds) : until(seconds) {}
  void Begin(const RoutineClock& clock) { until += clock.time; }
  bool Over(const RoutineClock& clock) const { return clock.time >= until; }
  Fixed until;
};

struct RealSeconds : RoutineWait<RealSeconds> {
  explicit RealSeconds(double seconds) : until(seconds) {}
  void Begin(const RoutineClock& clock) { until += clock.realTime; }
  bool Over(const RoutineClock& clock) const { return clock.realTime >= until; }
  Fixed until;
};

template <class Condition>
struct Until : RoutineWait<Until<Condition>> {
  // g++ 12 destroys a capture twice when the lambda stands inside the co_await expression.
  static_assert(std::is_trivially_destructible_v<Condition>, "capture by reference, or name the value first");
  explicit Until(Condition condition) : condition(condition) {}
  bool Over(const RoutineClock&) { return condition(); }
  Condition condition;
};

// A started routine. Forgetting the handle lets the routine run on.
class RoutineHandle {
 public:
  struct Run;

  RoutineHandle() = default;
  explicit RoutineHandle(Run& run);

  bool Running() const;
  void Stop();  // also from within the routine, which then goes no further than its next wait

 private:
  Weak<Run> run_;
};

// What both runners share. Routines may start and stop others, but neither step nor destroy their runner.
class RoutineRunner {
 public:
  void StopAll();

 protected:
  using Run = RoutineHandle::Run;

  RoutineRunner();
  ~RoutineRunner();

  Run& Add(const Owner& owner, Routine routine);
  void Step(Run& run);
  void StepAll(bool newestFirst);

  RoutineClock clock_;

 private:
  std::vector<std::unique_ptr<Run>> runs_;  // in the order of their start
};

// Steps routines once a rendered frame, the oldest first. A new one runs up to its first wait at once.
class Routines : public RoutineRunner {
 public:
  RoutineHandle Start(const Owner& owner, Routine routine);
  void Step(float seconds, float realSeconds);
  void Step(RoutineMoment moment);  // another moment of the same frame
};

// Steps routines once a logic frame, the newest first. A new one takes its first step in the next frame.
class BattleRoutines : public RoutineRunner {
 public:
  RoutineHandle Start(const Owner& owner, Routine routine);
  void Step(int frame, Fixed battleTime);
};

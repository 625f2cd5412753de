/*
 * Steps coroutine routines by hand and reads from a shared log in what order and in which frame
 * they ran. The Run fixture holds two schedulers: routines takes game and real seconds and begins
 * a routine inside Start, while battle takes a frame number and battle time and begins it in the
 * next step. Both tie a routine to an Owner and return a handle that can stop it.
 */
#include "base/routine.h"

#include <gtest/gtest.h>

#include <memory>
#include <optional>
#include <stdexcept>
#include <string>

namespace {

// The log is declared first and so destroyed last, which lets a routine still write to it while a
// scheduler is torn down.
struct Run : testing::Test {
  std::string log;
  Owner owner;
  Routines routines;
  BattleRoutines battle;
  int frame = 0;

  void Frames(int count) {
    // One second takes 4 of these steps in game time but 2 in real time.
    for (int i = 0; i < count; ++i) routines.Step(0.25F, 0.5F);
  }
  void LogicFrames(int count) {
    for (int i = 0; i < count; ++i) {
      ++frame;
      battle.Step(frame, Fixed(frame) * Fixed(0.067F));
    }
  }

  Routine Twice(char name) {
    log += name;
    co_await NextFrame();
    log += name;
  }
  template <class Wait>
  Routine After(Wait wait) {
    co_await wait;
    log += std::to_string(frame);
  }
};

}  // namespace

TEST_F(Run, RenderedFramesStartAtOnceAndStepTheOldestFirst) {
  routines.Start(owner, Twice('a'));
  routines.Start(owner, Twice('b'));
  EXPECT_EQ(log, "ab");
  Frames(3);
  EXPECT_EQ(log, "abab");
}

TEST_F(Run, LogicFramesStartAtTheNextAndStepTheNewestFirst) {
  // Run comes in as a parameter because a coroutine keeps its parameters, but not the captures of
  // its lambda.
  const auto starter = [](Run& run) -> Routine {
    run.log += 's';
    run.battle.Start(run.owner, run.Twice('c'));  // begins in the next frame
    co_return;
  };
  battle.Start(owner, Twice('a'));
  battle.Start(owner, starter(*this));
  EXPECT_EQ(log, "");
  LogicFrames(1);
  EXPECT_EQ(log, "sa");
  LogicFrames(1);
  EXPECT_EQ(log, "saca");
}

TEST_F(Run, BattleWaitsAreCountedInWholeFramesOrBattleTime) {
  // Each begins to wait in frame 1.
  const auto endOf = [&](auto wait) {
    BattleRoutines fresh;
    log.clear();
    fresh.Start(owner, After(wait));
    for (frame = 1; frame < 100 && log.empty(); ++frame) fresh.Step(frame, Fixed(frame) * Fixed(0.067F));
    return log;
  };
  // The end is the first frame plus the wait: 1 + 12 = 13. The 11.9 frames of 0.8 seconds round up
  // to 12, and a wait of 0 still lasts until the next frame.
  EXPECT_EQ(endOf(::Frames(0)), "2");
  EXPECT_EQ(endOf(::Frames(1)), "2");
  EXPECT_EQ(endOf(::Frames(12)), "13");
  EXPECT_EQ(endOf(Seconds(0.067F)), "2");
  EXPECT_EQ(endOf(Seconds(0.8)), "13");  // 0.8 / 0.067 = 11.9
}

TEST_F(Run, GameTimeAndRealTimeAreApart) {
  const RoutineHandle game = routines.Start(owner, After(Seconds(1)));
  const RoutineHandle real = routines.Start(owner, After(RealSeconds(1)));
  Frames(2);
  EXPECT_FALSE(real.Running());
  EXPECT_TRUE(game.Running());
  Frames(2);
  EXPECT_FALSE(game.Running());
}

TEST_F(Run, AwaitsOthersAndPassesTheirErrorsOn) {
  const auto fail = []() -> Routine {
    co_await NextFrame();
    throw std::runtime_error("failed");
  };
  // Frame 1 logs the second a and b, frame 2 throws into the catch, and frame 3 throws with
  // nothing to catch it, which ends outer before its last line.
  const auto outer = [&](Run& run) -> Routine {
    co_await run.Twice('a');
    try {
      co_await fail();
    } catch (const std::runtime_error& error) {
      run.log += error.what();
    }
    for (int i = 0; i < 100'000; ++i) co_await [](int) -> Routine { co_return; }(i);  // needs no stack
    co_await fail();
    run.log += "never";
  };
  routines.Start(owner, outer(*this));
  routines.Start(owner, Twice('b'));
  Frames(5);
  EXPECT_EQ(log,
            "abab"
            "failed");
}

TEST_F(Run, EndWithTheirOwner) {
  auto screen = std::make_unique<Owner>();
  const auto close = [&](Run& run) -> Routine {
    // The deleter writes the dot when the coroutine's frame is destroyed, so the log shows when
    // cleanup happened.
    const std::shared_ptr<Run> end(&run, [](Run* ended) { ended->log += '.'; });
    co_await NextFrame();
    // The routine still runs on to its next co_await and is destroyed there; b, whose turn comes
    // later in the same step, no longer runs.
    screen.reset();  // from within
    co_await NextFrame();
    run.log += "never";
  };
  routines.Start(*screen, Twice('a'));
  routines.Start(*screen, close(*this));
  routines.Start(*screen, Twice('b'));
  Frames(1);
  EXPECT_EQ(log, "aba.");
}

TEST_F(Run, CanBeStoppedByThemselvesAndByOthers) {
  RoutineHandle self, other;
  const auto stop = [&](Run& run) -> Routine {
    const std::shared_ptr<Run> end(&run, [](Run* ended) { ended->log += '.'; });
    co_await NextFrame();
    other.Stop();
    self.Stop();
    run.log += 's';
    co_await NextFrame();
    run.log += "never";
  };
  self = battle.Start(owner, stop(*this));
  LogicFrames(1);
  other = battle.Start(owner, After(NextFrame()));
  LogicFrames(3);
  EXPECT_EQ(log, "s.");
  EXPECT_FALSE(self.Running() || other.Running());
  self.Stop();

  battle.Start(owner, Twice('a'));
  battle.StopAll();
  LogicFrames(1);
  EXPECT_EQ(log, "s.");
}

TEST_F(Run, AConditionThatFailsOrStopsItsRoutineEndsIt) {
  RoutineHandle handle;
  const auto wait = [&](Run& run, bool fails) -> Routine {
    co_await Until([&] {
      if (fails) throw std::runtime_error("failed");
      handle.Stop();
      return true;
    });
    run.log += "never";
  };
  handle = routines.Start(owner, wait(*this, false));
  routines.Start(owner, wait(*this, true));
  Frames(2);
  EXPECT_EQ(log, "");
  EXPECT_FALSE(routines.Start(owner, Routine()).Running());
}

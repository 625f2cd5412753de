/*
 * Checks that log lines reach a replaceable sink and the living listeners, and that Guard turns an
 * exception into an error line and a false result. The sink is shared, so both tests put the
 * former one back when they are done.
 */
#include "base/log.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

#include "base/guard.h"

TEST(Log, GuardLogsAnErrorAndGoesOn) {
  std::string lines;
  const Log::Sink before = Log::SetSink([&](Log::Level level, std::string_view line) {
    lines += std::to_string(static_cast<int>(level)) + " " + std::string(line) + "\n";
  });
  Log::Info("row {0}", 5);
  EXPECT_TRUE(Guard("Screen::Open", [] {}));
  EXPECT_FALSE(Guard("Screen::Open", [] { throw std::runtime_error("no template"); }));
  Log::SetSink(before);
  EXPECT_EQ(lines, "0 row 5\n2 Screen::Open failed: no template\n");
}

TEST(Log, ListenersHearLinesWhileTheyLive) {
  std::string heard;
  int written = 0;
  const Log::Sink before = Log::SetSink([&](Log::Level, std::string_view) { ++written; });
  {
    const Log::Listener listener([&](Log::Level, std::string_view line) {
      heard += std::string(line) + ";";
      // A listener may log and hears its own line too; that one isn't "one", so it stops there.
      if (line == "one") Log::Info("heard it");
    });
    Log::Warning("one");
  }
  Log::Error("two");
  Log::SetSink(before);
  EXPECT_EQ(heard, "one;heard it;");
  EXPECT_EQ(written, 3);
}

#include "core/common/time_manager.h"

#include <gtest/gtest.h>

#include "base/message_bus.h"
#include "base/messages/globalmsg.h"
#include "config_tables.h"
#include "core/common/date_text.h"

namespace {

class TimeManagerTest : public testing::Test {
 protected:
  TimeManagerTest() {
    UseTables({{"networkconfiglang", R"({"dataList":[{"id":10,"value":"{0}d {1}h"},{"id":11,"value":"{0}h {1}m"},
        {"id":12,"value":"{0}m {1}s"},{"id":13,"value":"{0}s"}]})"},
               {"mailLang", R"({"dataList":[{"id":3,"value":"{0}年{1}{2}日","value_en":"{2} {1} {0}"}]})"},
               {"commonTipslang",
                R"({"dataList":[{"id":23,"value":"3月","value_en":"Mar"},{"id":24,"value":"4月","value_en":"Apr"}]})"},
               {"gameArg", R"({"dataList":[{"id":6,"arg":"5:45"}]})"}});
    ConfigManager::Instance().SetLanguage(LanguageTypeEnum::CN);
    clock.stopwatch = [this] { return elapsed; };
  }

  // The server's clock shows this, in zone 8.
  void Set(const DateTime& time) {
    clock.timeZone = 8;
    clock.ResetSystemTime(std::uint32_t(clock.GetUtcTimeStamp(time)), 8, 8);
  }

  double elapsed = 1000;
  TimeManager clock;
};

TEST_F(TimeManagerTest, ShowsTheServersZoneAndGoesWithTheStopwatch) {
  clock.timeZone = 8;
  EXPECT_EQ(clock.GetTime(0), DateTime::On(1970, 1, 1, 8));
  EXPECT_EQ(clock.GetUtcTimeStamp(DateTime::On(1970, 1, 1, 8)), 0);

  Set(DateTime::On(2024, 2, 28, 23, 59, 59));
  elapsed += 2.9;
  EXPECT_EQ(clock.GetDateTime(), DateTime::On(2024, 2, 29, 0, 0, 1));
  EXPECT_EQ(clock.GetDateTime().Month(), 2);
  EXPECT_EQ(clock.GetDateTime().Day(), 29);
}

TEST_F(TimeManagerTest, AGameDayBeginsAtFive) {
  Set(DateTime::On(2024, 7, 1, 4, 59, 30));  // a Monday
  EXPECT_EQ(clock.GetFiveClockDateTime(clock.GetCurrentTime()), DateTime::On(2024, 6, 30, 5));
  EXPECT_EQ(clock.GetTimeLeft(), TimeSpan{30});
  EXPECT_EQ(clock.GetCurWeekOfDay(), 7);

  elapsed += 30;
  EXPECT_EQ(clock.GetFiveClockDateTime(clock.GetCurrentTime()), DateTime::On(2024, 7, 1, 5));
  EXPECT_EQ(clock.GetTimeLeft(), TimeSpan::Of(1, 0, 0, 0));
  EXPECT_EQ(clock.GetCurWeekOfDay(), 1);
  EXPECT_EQ(clock.GetNextDayTime(), DateTime::On(2024, 7, 2, 5, 45));
}

TEST_F(TimeManagerTest, WritesDaysAsTheLanguageDoes) {
  EXPECT_EQ(DateText(DateTime::On(2026, 4, 3)), "2026年4月3日");
  ConfigManager::Instance().SetLanguage(LanguageTypeEnum::EN);
  clock.timeZone = 8;
  const auto at = [this](DateTime time) { return std::uint64_t(clock.GetUtcTimeStamp(time)); };
  EXPECT_EQ(clock.GetPeriodText(at(DateTime::On(2026, 3, 31, 18, 5)), at(DateTime::On(2026, 4, 3))),
            "31 Mar 2026 18:05 - 3 Apr 2026 00:00");
  UseTables({{"mailLang", R"({"dataList":[{"id":3,"value_en":"{0}-{1}-{2}"}]})"}});  // without names of months
  EXPECT_EQ(DateText(DateTime::On(2026, 4, 3)), "2026-4-3");
}

TEST_F(TimeManagerTest, CountDownsShowTheTwoLargestParts) {
  const std::pair<TimeSpan, const char*> cases[] = {{TimeSpan::Of(1, 3, 10, 0), "1d 3h"},
                                                    {TimeSpan::Of(0, 1, 0, 5), "1h 0m"},
                                                    {{61}, "1m 1s"},
                                                    {{59}, "59s"},
                                                    {{-30}, "-30s"}};
  for (const auto& [span, text] : cases) EXPECT_EQ(TimeManager::GetTimeString(span), text);
  EXPECT_EQ(TimeManager::GetTimeStrWithDay(TimeSpan::Of(1, 2, 5, 7)), "26:05:07");
}

TEST_F(TimeManagerTest, AsksForEachNewDayOnceEvenIfTheClientSleptMeanwhile) {
  struct Heard : Owner {
    int days = 0;
    void OnDay() { ++days; }
  } heard;
  const MessageManager::Subscription day{MessageManager::Instance(), GlobalMsg::NewDayBegun::kId,
                                         Bind<&Heard::OnDay>(&heard)};
  const auto run = [&](int seconds) {
    for (int i = 0; i < seconds; ++i) {
      elapsed += 1;
      clock.Update(1.01f);
    }
  };
  Set(DateTime::On(2024, 7, 1, 4, 59, 50));
  run(120);
  EXPECT_EQ(heard.days, 1);
  elapsed += 86400 - 130;  // nothing runs until shortly before the next day
  run(120);
  EXPECT_EQ(heard.days, 2);
  elapsed += 100'000;  // or until it has long begun
  run(120);
  EXPECT_EQ(heard.days, 3);
}

}  // namespace

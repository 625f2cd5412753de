#include "player/rules/show_board.h"

#include <gtest/gtest.h>

#include "base/preferences.h"
#include "core/common/time_manager.h"

TEST(ShowBoardTest, AMutedBoardOpensAgainWithTheNextGameDayOrAfterAWholeOne) {
  constexpr std::uint32_t kMidnight = 1798416000, kHour = 3600;
  struct Case {
    std::uint32_t muted, asked;  // hours from midnight
    bool isMuted;
  };
  constexpr Case kCases[] = {{4, 4, true},   {4, 5, false},   {10, 23, true},
                             {10, 29, true}, {10, 34, false}, {23, 28, true}};
  TimeManager& time = TimeManager::Instance();
  for (const Case& each : kCases) {
    Preferences preferences;
    time.ResetSystemTime(kMidnight + each.muted * kHour, 0, 0);
    ShowBoard::SetMuted(preferences, true);
    time.ResetSystemTime(kMidnight + each.asked * kHour, 0, 0);
    EXPECT_EQ(ShowBoard::IsMuted(preferences), each.isMuted) << each.muted << " to " << each.asked;
  }
}

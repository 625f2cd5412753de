#include <gtest/gtest.h>

#include "core/common/screens/mainactivityview.h"
#include "core/common/screens/themeraceview.h"
#include "core/common/time_manager.h"
#include "hall_world.h"
#include "player/changes.h"
#include "player/models/activity_model.h"
#include "player/models/race_season.h"

namespace {
TEST(SeasonsTest, AClosedWeekOnlyCountsDown) {
  HallWorld world;
  world.Open(Screens::ThemeRaceView::kType);
  world.Play("expect object start\nexpect object ranking\nexpect no object closed");
  OwnThemeRace().seasonState = RaceSeasonState::WeekFightClose;
  OwnThemeRace().nextWeekTime = static_cast<std::uint64_t>(TimeManager::Instance().GetCurrentTime()) + 3600;
  PlayerState::Changed();
  world.Play("wait 2\nexpect object closed\nexpect text \"Opens in\"\nexpect object raceTasks");
  for (const char* part : {"start", "giveUp", "grade", "ranking", "podium", "fights"}) {
    world.Play("expect no object " + std::string(part));
  }
}

TEST(SeasonsTest, TheTabOfAnOverEventSaysSoUntilTheServersNextListIsThere) {
  constexpr int kFestivalTasks = 3;
  HallWorld world;
  world.Open(Screens::MainActivityView::kType);
  const TimeManager& time = TimeManager::Instance();
  OwnActivities().Find(kFestivalTasks)->endTime = time.GetTime(time.GetCurrentTime() - 1);
  world.Play("expect no text 00:00:00\nwait text 00:00:00\nwait no text 00:00:00");
  EXPECT_GT(OwnActivities().Find(kFestivalTasks)->endTime, time.GetDateTime());
}
}  // namespace

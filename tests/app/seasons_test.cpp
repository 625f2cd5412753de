#include <gtest/gtest.h>

#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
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

// Within a frame, or nobody would hear of it.
Routine Fall(const Battle& battle, Hero& hero) {
  co_await Until([&battle, now = battle.frameCount()] { return battle.frameCount() > now; });
  hero.RunDeadLogic();
}

TEST(SeasonsTest, EachRaceHasRevivalsOfItsOwn) {
  HallWorld world(Screen::None, "Veteran");
  const auto fall = [&world](const std::string& next) {
    Battle& battle = const_cast<Battle&>(*BattleManager::Instance().battle());
    Hero& hero = static_cast<Hero&>(*battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0]));
    battle.routines.Start(hero, Fall(battle, hero));
    world.Play("wait text \"Revive?\"\nwait 60\n" + next);
  };
  world.Open(Screens::ThemeRaceView::kType);
  for (int race = 0; race < 2; ++race) {
    world.Play(
        "tap start\nwait text \"Choose a Hero\"\nwait still\ntap role2/choose\nwait object BattleRoot\nwait still");
    fall("tap revive\nwait 120\nexpect no text \"Revive?\"");
    fall("expect text \"Revives left: 0\"\ntap giveUp\nwait object end/end\nwait still\ntap end/end");
    world.Play(
        "wait object ThemeRaceEndView\nwait still\ntap save\nwait object ThemeRaceView\nwait text \"Attempts left\"\n"
        "wait still\ntap giveUp\nwait still\ntap Sure\nwait no object giveUp");
  }
}
}  // namespace

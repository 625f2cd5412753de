#include "session/battle_end.h"

#include "base/messages/networkmsg.h"
#include "base/preferences.h"
#include "base/text.h"
#include "battle/flow/battle_logic.h"
#include "config/enums/trialtype.h"
#include "last_room.h"
#include "net/commands/rogue.h"
#include "net/commands/task.h"
#include "net/commands/trial.h"
#include "net/messages/rogue.pb.h"
#include "net/messages/task.pb.h"
#include "net/messages/trial.pb.h"
#include "net/room/room_client.h"
#include "player/models/wild_boss.h"
#include "session/start_run.h"
#include "session/test_stage.h"
#include "session_world.h"

// What the server grants, and when. That each way leads out stands in tests/app/battle_end_test.cpp.
namespace {
using enum BattleEnd::Stage;

constexpr int kMainTrial = int(TrialType::Main);
}  // namespace

struct Rooms {
  RoomClient rooms;  // outlives the battles
};

class BattleEndTest : Rooms, public SessionWorld {
 protected:
  BattleEndTest() { Login(); }
  BattleEnd::Stage Stage() { return battles.end()->stage(); }
  bool IsAnswered() { return Stage() == kRefused || Stage() >= kTold; }
  void WinMainTrial(bool isTeam = false) {
    MainTrialOpenRequest way;
    way.set_type(kMainTrial);
    way.set_level(1);
    client.Send<MainTrialOpen>(std::move(way));
    MainTrialFightRequest fight;
    fight.set_type(kMainTrial);
    fight.set_index(1);
    client.Send<MainTrialFight>(std::move(fight));
    StartBattle(kMainTrial, isTeam);
    Win();
  }
};

TEST_F(BattleEndTest, AVictoryBringsItsReward) {
  WinMainTrial();
  ASSERT_TRUE(Until([&] { return IsAnswered(); }));
  const auto isCoins = [](const Item& item) { return item.tplId() == kCoinId; };
  EXPECT_TRUE(std::ranges::any_of(battles.result.winItems, isCoins));
  EXPECT_EQ(Stage(), kTold);
}

// Each of these fights is begun and reported by commands of its own.
TEST_F(BattleEndTest, TowersHuntsAndWildBossesPayForAVictory) {
  constexpr int kHunt = 20;
  const auto winAt = [&](std::string_view stage) {
    BattleData battle = TestStage(stage);
    battle.worldBoss.activityTplId = kHunt;
    hasLoaded = false;
    StartBattle(std::move(battle));
    Win();
    ASSERT_TRUE(Until([&] { return IsAnswered(); })) << stage;
    EXPECT_EQ(Stage(), kShown) << stage;
    EXPECT_FALSE(battles.result.winItems.empty()) << stage;
  };
  Login("Veteran");
  FightSpaceTowerRequest floor;
  floor.set_stageid(1);
  client.Send<FightSpaceTower>(std::move(floor));
  winAt("9:1");

  client.Send<GetActivityInfo>({});  // the hunt begins
  ActivityWorldHuntStageFightRequest stage;
  stage.set_tplid(kHunt);
  stage.set_sort(1);
  client.Send<ActivityWorldHuntStageFight>(std::move(stage));
  winAt("15:1");
  ActivityWorldHuntBossFightRequest boss;
  boss.set_tplid(kHunt);
  client.Send<ActivityWorldHuntBossFight>(std::move(boss));
  winAt("14:1");

  OwnWildBoss().bossIdList = {1, 2};
  server.Change(client.id, [](Caller& caller) {
    for (const int each : OwnWildBoss().bossIdList) caller.player.mutable_wildbosslist(0)->add_bossidlist(each);
  });
  FightRogueWildBossRequest wild;
  wild.set_bossid(1);
  client.Send<FightRogueWildBoss>(std::move(wild));
  winAt("10:1");
  EXPECT_EQ(OwnWildBoss().bossIdList, std::vector{2});
}

// Whoever leaves the window while the last boss still dies has won, as later.
TEST_F(BattleEndTest, WhoeverLeavesBehindTheLastBlowHasWon) {
  const std::function<void()> window = [&] { battles.end()->Settle(); };
  const std::function<void()> menu = [&] { battles.end()->Leave(); };
  battles.onLeave = [] {};  // there is no lobby here
  for (const int framesLater : {0, 120, 170, 180, 240}) {
    for (const auto& leave : {window, menu}) {
      hasLoaded = false;
      ResumeRun(RunInItsLastRoom(), Preferences());
      ASSERT_TRUE(Until([&] { return hasLoaded; }));
      battles.Fight();
      ASSERT_TRUE(Until([&] {
        KillMonsters();
        return TheBattle().battleLogic->IsBossDying();
      }));
      Frames(framesLater);
      leave();
      EXPECT_TRUE(battles.result.hasWin);
    }
  }
}

// The window loses nothing that still waits there. Whoever closes it goes.
TEST_F(BattleEndTest, AWonRoomStaysInUseWhileThePlayerLooksAway) {
  ResumeRun(RunInItsLastRoom(), Preferences());
  ASSERT_TRUE(Until([&] { return hasLoaded; }));
  battles.Fight();
  Frames(10);
  Win();
  ASSERT_TRUE(Until([&] { return Stage() != kFighting; }));
  battles.end()->Settle();
  EXPECT_EQ(Stage(), kInUse);
  battles.end()->Close();
  EXPECT_EQ(Stage(), kTelling);
}

// Beside a wheel the server doesn't know of the victory yet.
TEST_F(BattleEndTest, WhoIsKilledInAWonLastRoomGoesOnBehindItsFight) {
  const Messages::RogueEnterPlace run = RunInItsLastRoom();
  Preferences device;
  for (const bool wasWon : {false, true}) {
    hasLoaded = false;
    ResumeRun(run, device);
    ASSERT_TRUE(Until([&] { return hasLoaded; }));
    battles.Fight();
    Frames(60);
    EXPECT_EQ(battles.battle()->IsOver(), wasWon);
    EXPECT_EQ(battles.battle()->result.hasWin, wasWon);
    NoteVictory(battles.battle()->data, device);
  }

  Messages::RogueStartResponse another;  // through the same rooms
  *another.mutable_stageinfolist() = run.stageinfolist();
  for (const bool isResumed : {false, true}) {
    hasLoaded = false;
    isResumed ? ResumeRun(run, device) : StartRun(1, another, device);
    ASSERT_TRUE(Until([&] { return hasLoaded; }));
    battles.Fight();
    Frames(60);
    EXPECT_FALSE(battles.battle()->IsOver());
  }
}

// One member opens the result for all, whose servers answer when they do.
TEST_F(BattleEndTest, AMemberOfATeamSeesTheResultOnceItsOwnServerHasAnswered) {
  WinMainTrial(true);
  ASSERT_TRUE(Until([&] { return Stage() != kFighting; }));
  ASSERT_EQ(Stage(), kTelling);
  Tell(NetworkMsg::NetBattleShowResult());
  Tell(NetworkMsg::NetBattleBackHome());  // the others have seen theirs
  EXPECT_EQ(Stage(), kTelling);
  EXPECT_TRUE(Until([&] { return Stage() == kShown; }));
}

#include "base/messages/battleviewmsg.h"
#include "base/preferences.h"
#include "base/text.h"
#include "battle/flow/battle_logic.h"
#include "config/enums/rogueeventtype.h"
#include "config/enums/trialtype.h"
#include "net/commands/rogue.h"
#include "net/commands/task.h"
#include "net/commands/trial.h"
#include "net/messages/rogue.pb.h"
#include "net/messages/task.pb.h"
#include "net/messages/trial.pb.h"
#include "player/models/survive_info.h"
#include "session/start_run.h"
#include "session/test_stage.h"
#include "session_world.h"

namespace {
struct Heard : Owner {
  explicit Heard(MsgId message) : subscription(MessageManager::Instance(), message, Bind<&Heard::Hear>(this)) {}
  void Hear(const Args& args) {
    ++count;
    numbers.clear();
    for (const Boxed& value : args) {
      if (value.Is<std::int64_t>()) numbers.push_back(value.As<int>());
    }
  }
  int count = 0;
  std::vector<int> numbers;
  MessageManager::Subscription subscription;
};

constexpr int kMainTrial = int(TrialType::Main), kUnknownTrial = 99;

// Its boss waits there, and a wheel.
Messages::RogueEnterPlace RunInItsLastRoom() {
  constexpr int kLair = 2021, kRoom = 11, kWheel = int(RogueEventType::RET_EffectChange);
  Messages::RogueEnterPlace run;
  run.set_isstartrogue(true);
  run.set_grade(1);
  run.set_stage(1);
  run.set_roomid(kRoom);
  run.set_curevent(Format(R"({"type":{0},"data":{"all":[1,2,3],"choose":2},"is_complete":false})", kWheel));
  run.mutable_rogueinfo()->set_hp(1000);
  Messages::RogueStageInfo& stage = *run.add_stageinfolist();
  stage.set_index(1);
  Messages::RogueRoomInfo& room = *stage.add_roomlist();
  room.set_roomid(kRoom);
  room.set_eventid(kWheel);
  room.set_mapid(kLair);
  return run;
}
}  // namespace

class BattleRequestsTest : public SessionWorld {
 protected:
  BattleRequestsTest() { Login(); }
  bool IsHeroAlive() { return battles.GetPlayer() && !battles.GetPlayer()->IsDead(); }

  Heard offers{BattleViewMsg::RogueRebirth::kId}, ends{BattleViewMsg::ShowEndBtn::kId};
};

TEST_F(BattleRequestsTest, ADeadHeroIsRevivedOnceItIsPaid) {
  StartBattle(kMainTrial);
  KillHero();
  ASSERT_EQ(offers.count, 1);
  EXPECT_EQ(offers.numbers, (std::vector{kDiamondId, 20, 2, 2}));
  Answer(true);
  Answer(true);  // a second touch pays nothing
  EXPECT_FALSE(IsHeroAlive());
  EXPECT_TRUE(Until([&] { return IsHeroAlive(); }));
  Frames(100);
  EXPECT_EQ(client.host.updates.size(), 1u);
}

TEST_F(BattleRequestsTest, ARefusedRevivalIsOfferedAgainAndADeclinedOneEndsTheBattle) {
  StartBattle(kUnknownTrial);
  KillHero();
  Answer(true);
  EXPECT_TRUE(Until([&] { return offers.count == 2; }));
  EXPECT_FALSE(IsHeroAlive());
  Answer(false);
  EXPECT_TRUE(Until([&] { return ends.count == 1; }));
  EXPECT_FALSE(battles.battle()->result.hasWin);
  Answer(true);  // too late
  Frames(100);
  EXPECT_FALSE(IsHeroAlive());
}

TEST_F(BattleRequestsTest, AnAnswerToABattleThatWasLeftReachesNobody) {
  StartBattle(kMainTrial);
  KillHero();
  Answer(true);
  battles.Dispose();
  hasLoaded = false;
  StartBattle(kMainTrial);
  Frames(100);
  EXPECT_EQ(battles.battle()->data.pveReviveTimes, 0);
}

TEST_F(BattleRequestsTest, AVictoryBringsItsReward) {
  MainTrialOpenRequest way;
  way.set_type(kMainTrial);
  way.set_level(1);
  client.Send<MainTrialOpen>(std::move(way));
  MainTrialFightRequest fight;
  fight.set_type(kMainTrial);
  fight.set_index(1);
  client.Send<MainTrialFight>(std::move(fight));
  StartBattle(kMainTrial);
  Win();
  ASSERT_TRUE(Until([&] { return ends.count == 1; }));
  const auto isCoins = [](const Item& item) { return item.tplId() == kCoinId; };
  EXPECT_TRUE(std::ranges::any_of(battles.result.winItems, isCoins));
  EXPECT_FALSE(battles.requests()->CanReportAgain());
}

// Each of these fights is begun and reported by commands of its own.
TEST_F(BattleRequestsTest, TowersAndHuntsPayForAVictory) {
  constexpr int kHunt = 20;
  const auto winAt = [&](std::string_view stage) {
    BattleData battle = TestStage(stage);
    battle.worldBoss.activityTplId = kHunt;
    hasLoaded = false;
    StartBattle(std::move(battle));
    const int before = ends.count;
    Win();
    ASSERT_TRUE(Until([&] { return ends.count > before; })) << stage;
    EXPECT_FALSE(battles.requests()->CanReportAgain()) << stage;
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
}

TEST_F(BattleRequestsTest, ARefusedReportShowsTheWayOutAndMayBeSentAgain) {
  StartBattle(kUnknownTrial);
  Win();
  ASSERT_TRUE(Until([&] { return ends.count == 1; }));
  EXPECT_TRUE(battles.requests()->CanReportAgain());
  battles.requests()->ReportResult();
  EXPECT_FALSE(battles.requests()->CanReportAgain());
  EXPECT_TRUE(Until([&] { return ends.count == 2; }));
}

// Whoever leaves the window while "Victory" is shown has pressed no button, and whoever leaves while the last boss
// still dies hasn't even seen it.
TEST_F(BattleRequestsTest, AWonRunCountsWhenTheWindowIsLeft) {
  for (const bool isSeen : {true, false}) {
    Login("Veteran");
    SurviveRogueFightRequest run;
    run.set_fightid(1);
    client.Send<SurviveRogueFight>(std::move(run));
    hasLoaded = false;
    StartBattle(TestStage("8:1"));
    OwnSurvive().normal = {};
    Win();
    if (isSeen) {
      const int before = ends.count;
      ASSERT_TRUE(Until([&] { return ends.count > before; }));
    } else {
      battles.Settle();
    }
    EXPECT_TRUE(battles.requests()->IsReporting());
    ASSERT_TRUE(Until([&] { return !battles.requests()->IsReporting(); }));
    EXPECT_FALSE(battles.requests()->CanReportAgain());
    EXPECT_GT(OwnSurvive().normal.cap, 0);  // as the server answered
  }
}

// A boss dies for some seconds, in which the battle isn't over yet. Whoever leaves then has beaten it, as later.
TEST_F(BattleRequestsTest, WhoeverLeavesBehindTheLastBlowHasWon) {
  const std::function<void()> window = [&] { battles.Settle(); };
  const std::function<void()> menu = [&] {
    if (!battles.requests()->GiveUp()) battles.Leave();
  };
  battles.onLeave = [] {};  // there is no lobby here
  for (const int framesLater : {0, 240}) {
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

// Beside a wheel the server doesn't know of the victory yet.
TEST_F(BattleRequestsTest, WhoIsKilledInAWonLastRoomGoesOnBehindItsFight) {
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

// Each kind of fight, won, lost and given up, left by each way at several moments, beside a server that grants the
// result at once or only when it is asked again. Whatever happens, the player reaches the hall by what he sees, and the
// server was told once.

#include <gtest/gtest.h>

#include <array>
#include <atomic>
#include <cstdlib>

#include "battle/battle.h"
#include "battle/flow/battle_logic.h"
#include "config/enums/trialtype.h"
#include "hall_world.h"
#include "last_room.h"
#include "net/commands/guild.h"
#include "net/commands/race.h"
#include "net/commands/rogue.h"
#include "net/commands/session.h"
#include "net/commands/trial.h"
#include "net/result_codes.h"
#include "session/start_run.h"
#include "session/test_stage.h"

namespace {
// Some of them take seconds, all of them minutes.
const bool kAll = std::getenv("EVERY_CROSSING");

constexpr int kShares = 4;

enum class Outcome { kWon, kLost, kGivenUp };
enum class Way { kButton, kMenu, kBackKey, kWindow, kClosed };

constexpr std::string_view kReports[] = {
    MainTrialFightComplete::kInfo.name,    WarriorRecordComplete::kInfo.name,
    MainTrialEventComplete::kInfo.name,    RogueClean::kInfo.name,
    SurviveRogueFightComplete::kInfo.name, FightSpaceTowerComplete::kInfo.name,
    FightWildBossComplete::kInfo.name,     BeaconFightComplete::kInfo.name,
    ThemeRaceStageComplete::kInfo.name,    ActivityWorldHuntBossFightComplete::kInfo.name,
    BattleArenaFight::kInfo.name,          ActivityWorldHuntStageFightComplete::kInfo.name,
    GuildActionFight::kInfo.name};

struct Kind {
  std::string_view stage;      // as TestStage reads it, or one of those below
  int reports[3] = {1, 1, 0};  // when it is won, lost and given up
};
constexpr std::string_view kRun = "run", kRunWithWheel = "run with a wheel", kRunWithBlessing = "run with a blessing",
                           kRace = "race", kDefence = "defence";
constexpr Kind kKinds[] = {
    {kRun, {1, 1, 1}},
    {kRunWithWheel, {1, 1, 1}},
    {kRunWithBlessing, {1, 1, 1}},
    {"8:1", {1, 1, 1}},
    {kRace},
    {kDefence, {0, 0, 0}},
    {"13:1", {1, 0, 0}},
    {"1001", {0, 0, 0}},  // practice
    {"2:1001", {1, 0, 0}},
    {"3:1002"},
    {"5:1"},
    {"7:1"},
    {"9:1"},
    {"10:1"},
    {"11:308010001"},
    {"14:1"},
    {"15:1"},
    {"16:2"},
};

RogueEventType EventOf(std::string_view run) {
  if (run == kRunWithWheel) return RogueEventType::RET_EffectChange;
  return run == kRunWithBlessing ? RogueEventType::RET_SingleBuff : RogueEventType::RET_RestRoom;
}

// In shares, which run beside each other.
class BattleEndTest : public testing::TestWithParam<int>, protected HallWorld {
 protected:
  BattleEndTest() {
    battles.onLeave = [this] { hasLeft = true; };
    games.SetStandIn([this](std::string_view command, google::protobuf::Message&, const auto& perform) {
      if (command == RogueDoEvent::kInfo.name) return SUCCESSED;  // the server doesn't know of this run
      const bool isTutorial = command == NoviceSet::kInfo.name;
      if (!isTutorial && std::ranges::find(kReports, command) == std::end(kReports)) return perform();
      if (refusals > 0) return --refusals, ERR_UNKNOW;
      if (isTutorial) return perform();
      ++reports;
      return SUCCESSED;
    });
  }
  ~BattleEndTest() override { battles.onLeave = {}; }

  void Frames(int count) {
    for (; count > 0; --count) Frame();
  }
  template <class Condition>
  bool Until(Condition isDone, int frames = 1800) {
    for (; frames > 0 && !isDone(); --frames) Frame();
    return isDone();
  }
  bool IsThere(const std::string& name) { return bool(PlayScript(app, "").Find(name)); }

  void Begin(std::string_view stage) {
    hasLeft = false;
    reports = 0;
    if (stage.starts_with(kRun)) {
      ResumeRun(RunInItsLastRoom(EventOf(stage)), Preferences());
    } else {
      BattleData battle = TestStage(stage == kDefence ? "13:1" : stage == kRace ? "1001" : stage);
      if (stage == kDefence) battle.arena.isSetDefence = true;
      if (stage == kRace) {
        battle.battleType = BattleType::BT_THEME_RACE;
        battle.race = {.layerIndex = 1, .secondsLeft = 60};
        battle.race.layers = {{.layerSort = 1, .tplId = 1, .mapId = 2021, .roomId = 1, .eventSupIds = {}}};
      }
      battles.StartBattle({.data = std::move(battle)});
    }
    ASSERT_TRUE(Until([&] { return battles.battle() && battles.battle()->battleLogic->phase() == Phase::kRunning; }));
  }

  void End(Outcome outcome) {
    if (outcome == Outcome::kGivenUp) return;
    const MessageId end = outcome == Outcome::kWon ? MessageId::kGameOver : MessageId::kGameFailedOver;
    const_cast<Battle&>(*battles.battle()).bus.Send(RoomFlowMsg{.id = end});
  }

  void Go(Way way) {
    switch (way) {
      case Way::kButton:
        return;
      case Way::kMenu:
        Play("key back\nwait 20");
        if (IsThere("card/buttons/home")) Play("tap card/buttons/home");
        return;
      case Way::kBackKey:
        for (int i = 0; i < 3 && !hasLeft; ++i) Play("key back\nwait 10");
        return;
      case Way::kWindow:
        for (const bool isAway : {true, false}) app.host->OnPause(isAway);
        return;
      case Way::kClosed:
        app.host->OnQuit();
        battles.Leave();
    }
  }

  // Somebody who presses what is in front of him, and waits where there is nothing.
  bool FindsTheWayOut() {
    static const std::string kButtons[] = {"Sure",
                                           "buttons/resume",
                                           "card1",
                                           "FightRaceEndView/Info/Panel/leave",
                                           "FightRaceEndSetView/Info/Panel/home",
                                           "ThemeRaceEndView/Info/Panel/save",
                                           "page/buttons/leave",
                                           "end/end"};
    return Until(
        [this, frame = 0]() mutable {
          if (hasLeft || ++frame % 20) return hasLeft;
          const auto button = std::ranges::find_if(kButtons, [this](const auto& name) { return IsThere(name); });
          if (button != std::end(kButtons)) Play("tap " + *button);
          return hasLeft;
        },
        3000);
  }

  BattleManager& battles = BattleManager::Instance();
  bool hasLeft = false;
  std::atomic<int> reports = 0, refusals = 0;
};

TEST_P(BattleEndTest, EveryWayOutLeadsToTheHallAndTheServerIsToldOnce) {
  constexpr std::array kMoments = {0, 4, 45, 150};  // frames behind the last blow
  int turn = 0;  // of ways, moments and refusals, so that each kind meets some, and all of them meet all
  for (std::size_t i = 0; i < std::size(kKinds); ++i) {
    const Kind& kind = kKinds[i];
    for (const Outcome outcome : {Outcome::kWon, Outcome::kLost, Outcome::kGivenUp}) {
      for (const Way way : {Way::kButton, Way::kMenu, Way::kBackKey, Way::kWindow, Way::kClosed}) {
        if (outcome == Outcome::kGivenUp ? way != Way::kMenu : ++turn % 7 > 0 && !kAll) continue;
        if (int(i % kShares) != GetParam()) continue;
        const int moment = kMoments[turn % kMoments.size()];
        const bool isRefused = turn / kMoments.size() % 2 == 0;  // at each moment
        SCOPED_TRACE(Format("{0}, outcome {1}, way {2}, {3} frames later, {4} refusals", kind.stage, int(outcome),
                            int(way), moment, int(isRefused)));
        Begin(kind.stage);
        refusals = isRefused;
        End(outcome);
        Frames(moment);
        Go(way);
        EXPECT_TRUE(FindsTheWayOut());
        if (!hasLeft) battles.Leave();
        EXPECT_EQ(reports, kind.reports[int(outcome)]);
        refusals = 0;
      }
    }
  }
}
INSTANTIATE_TEST_SUITE_P(All, BattleEndTest, testing::Range(0, kShares));

// There the way leads on into the first expedition, also for whoever looks away or meets a server that has to be asked
// again.
using TutorialEndTest = BattleEndTest;
TEST_P(TutorialEndTest, LeadsIntoTheFirstExpedition) {
  const auto isInExpedition = [this] { return battles.battleType() == BattleType::BT_ROGUE_PVE; };
  const Way way = GetParam() == 0 ? Way::kButton : GetParam() == 1 ? Way::kWindow : Way::kBackKey;
  Begin("4:1001");
  refusals = GetParam() == 1;
  End(Outcome::kWon);
  Frames(4);
  Go(way);
  EXPECT_TRUE(Until([&] {
    if (IsThere("end/end")) Play("tap end/end\nwait 20\ntap Sure");
    return isInExpedition();
  }));
}
INSTANTIATE_TEST_SUITE_P(All, TutorialEndTest, testing::Range(0, 3));
}  // namespace

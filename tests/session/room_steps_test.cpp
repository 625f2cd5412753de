#include "session/room_steps.h"

#include <gtest/gtest.h>

#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/flow/score.h"
#include "player/player_net_info.h"
#include "servers/room/room_server.h"
#include "session/hall_steps.h"
#include "team_fight.h"
#include "udp_relay.h"

// Players on several clients fight one battle, frame for frame the same, over bad lines.

namespace {
constexpr int kUsers[] = {kFirstUser, kFirstUser + 1};
constexpr std::uint32_t kSeed = 5;

// The way to a room service in this process, on a clock of the test. Each message takes its time. What is sent reliably
// keeps its order; all else may overtake another, or get lost.
struct BadNetwork {
  RoomService service;
  double now = 0;
  Random random;
  int loss = 10;              // percent
  int least = 0, most = 400;  // milliseconds that a message takes
  std::multimap<double, std::function<void()>> underWay;

  double Arrival() { return now + random.Range(least, most + 1) / 1000.0; }
  void Send(double& last, std::function<void()> arrive) {
    last = std::max(last, Arrival());
    underWay.emplace(last, std::move(arrive));
  }
  void SendUnreliably(std::function<void()> arrive) {
    if (random.Range(0, 100) >= loss) underWay.emplace(Arrival(), std::move(arrive));
  }
  void Step(double seconds) {
    now += seconds;
    while (!underWay.empty() && underWay.begin()->first <= now) {
      const auto arrive = std::move(underWay.begin()->second);
      underWay.erase(underWay.begin());
      arrive();
    }
    service.Step(now);
  }
};

class BadLine final : public RoomLine {
 public:
  BadLine(BadNetwork& network, std::map<RoomService::Line, BadLine*>& lines) : network_(network), lines_(lines) {}

  bool Connect(const std::string&, std::uint16_t) override {
    if (isCut) return false;
    ++calls;
    if (isRefused) {
      came_.push_back([](Listener& listener) { listener.OnLineDisconnected(); });
      return true;
    }
    id_ = RoomService::Line(lines_.size() + 1);
    lines_[id_] = this;
    network_.service.Connect(id_);
    came_.push_back([](Listener& listener) { listener.OnLineConnected(); });
    return true;
  }
  void Disconnect() override {
    Drop();
    came_.push_back([](Listener& listener) { listener.OnLineDisconnected(); });
  }
  void Drop() override {
    End();
    came_.clear();
  }
  void Cut() {
    isCut = true;
    Disconnect();
  }
  void Send(const RoomNet::RoomMessage& message) override {
    network_.Send(lastOut_, [this, id = id_, message] { network_.service.Receive(id, message, network_.now); });
  }
  void SendUnreliably(const RoomNet::RoomMessage& message) override {
    network_.SendUnreliably([this, id = id_, message] { network_.service.Receive(id, message, network_.now); });
  }
  void Service(Listener& listener) override {
    for (const auto& tell : std::exchange(came_, {})) tell(listener);
  }
  void Arrive(const RoomNet::RoomMessage& message, bool isReliable) {
    const auto arrive = [this, id = id_, message] {
      if (id == id_) came_.push_back([message](Listener& listener) { listener.OnMessage(message); });
    };
    isReliable ? network_.Send(lastIn_, arrive) : network_.SendUnreliably(arrive);
  }

  bool isCut = false, isRefused = false;
  int calls = 0;

 private:
  void End() {
    if (!id_) return;
    network_.service.Disconnect(id_);
    lines_[id_] = nullptr;
    id_ = 0;
  }

  BadNetwork& network_;
  std::map<RoomService::Line, BadLine*>& lines_;
  RoomService::Line id_ = 0;
  double lastOut_ = 0, lastIn_ = 0;
  std::vector<std::function<void(Listener&)>> came_;
};

const Hero* HeroOf(const Battle& battle, int user) {
  for (const int id : battle.entities->HeroEntityIds()) {
    const auto* hero = static_cast<const Hero*>(battle.entities->GetEntityByID(id));
    if (hero && !hero->IsDead() && hero->userId == std::uint64_t(user)) return hero;
  }
  return nullptr;
}

struct FrameCount : RoomListener {
  using RoomListener::RoomListener;
  void OnFrames(const RoomNet::Frames& frames, bool) override { count += frames.size(); }
  int count = 0;  // 15 a second
};

class RoomStepsTest : public testing::Test {
 protected:
  RoomStepsTest() {
    GameAssets();
    network.random.Seed(kSeed);
    const auto over = [this](bool isReliable) {
      return [this, isReliable](RoomService::Line line, const RoomNet::RoomMessage& message) {
        if (BadLine* end = lines[line]) end->Arrive(message, isReliable);
      };
    };
    network.service.send = over(true);
    network.service.sendUnreliably = over(false);
    Call(2);
  }

  // Instead of those before.
  void Call(int players) {
    for (auto& [id, line] : lines) {
      network.service.Disconnect(id);
      line = nullptr;
    }
    network.underWay.clear();
    fighters.clear();
    ends.clear();
    for (int i = 0; i < players; ++i) {
      auto line = std::make_unique<BadLine>(network, lines);
      ends.push_back(line.get());
      fighters.push_back(std::make_unique<Fighter>(i, players, std::move(line)));
    }
  }

  void Frames(int count) {
    for (int i = 0; i < count; ++i) {
      network.Step(1.0 / 30);
      for (const auto& fighter : fighters) fighter->Update(1.0f / 30);
    }
  }

  void Meet() {
    RoomClient& first = fighters[0]->client;
    for (const auto& fighter : fighters) fighter->Connect("here", 1);
    Frames(30);
    first.CreateRoom({.name = "Ours", .maxPlayerNum = 4}, {});
    Frames(60);
    ASSERT_TRUE(first.InRoom());
    for (std::size_t i = 1; i < fighters.size(); ++i) {
      fighters[i]->client.JoinRoom(first.CurrentRoom()->roomId);
      Frames(60);
      ASSERT_TRUE(fighters[i]->client.InRoom());
    }
  }

  void Begin() {
    Meet();
    fighters[0]->client.EnterGame();
    bool areReady = false;
    for (int i = 0; i < 300 && !areReady; ++i) {
      Frames(1);
      areReady = HaveAllBegun(fighters);
    }
    ASSERT_TRUE(areReady);
  }

  // As somebody else, who says what he likes.
  ReturnCode Ask(const RoomNet::RoomMessage& message) {
    constexpr RoomService::Line kStranger = 99;
    std::vector<RoomNet::RoomMessage> answers;
    const auto send = std::exchange(network.service.send, [&](RoomService::Line line, const RoomNet::RoomMessage& to) {
      if (line == kStranger) answers.push_back(to);
    });
    network.service.Connect(kStranger);
    RoomNet::RoomMessage hello;
    hello.set_application("Game");
    network.service.Receive(kStranger, hello, network.now);
    network.service.Receive(kStranger, message, network.now);
    network.service.send = send;
    return ReturnCode(answers.at(0).result());
  }

  std::map<RoomService::Line, BadLine*> lines;
  BadNetwork network;
  std::vector<BadLine*> ends;
  Fighters fighters;
};

TEST_F(RoomStepsTest, TwoClientsSeeTheSameBattleOverABadLine) {
  Begin();
  std::vector<bool> signs;
  fighters[1]->steps->onReconnecting = [&](bool isReconnecting) { signs.push_back(isReconnecting); };
  while (fighters[0]->battle.frameCount() < 3000) {
    const int frame = fighters[0]->battle.frameCount();
    if (frame >= 1000 && signs.empty() && !ends[1]->isCut) ends[1]->Cut();
    if (frame >= 1300) ends[1]->isCut = false;
    for (const auto& fighter : fighters) fighter->Play();
    Frames(1);
  }
  Frames(90);
  const auto [both, firstDifference] = Compare(*fighters[0], *fighters[1]);
  EXPECT_EQ(firstDifference, 0);
  EXPECT_GE(both, 3000);
  EXPECT_GT(fighters[0]->inputCount, 500);
  EXPECT_GT(fighters[0]->battle.counters.killCount, 2) << "they have met nobody";
  ASSERT_GE(signs.size(), 2u);
  EXPECT_TRUE(signs.front());
  EXPECT_FALSE(signs.back());
}

TEST_F(RoomStepsTest, ABattleHardlyStandsWhereTheLineLosesPackets) {
  struct Case {
    int least, most;  // milliseconds
    float seconds;    // of a minute
  };
  for (const auto& [least, most, seconds] : {Case{50, 60, 1}, Case{50, 400, 5}}) {
    SCOPED_TRACE(most);
    network.least = least;
    network.most = most;
    Call(3);
    Begin();
    for (const auto& fighter : fighters) fighter->sinceStep = fighter->stood = 0;
    for (int i = 0; i < 60 * 30; ++i) {
      for (const auto& fighter : fighters) fighter->Play();
      Frames(1);
    }
    for (const auto& fighter : fighters) {
      EXPECT_LT(fighter->stood, seconds);
      EXPECT_GT(fighter->battle.frameCount(), 880);
      EXPECT_EQ(Compare(*fighters[0], *fighter).second, 0);
    }
  }
}

TEST_F(RoomStepsTest, TwoWhoFallShortlyAfterEachOtherComeBackForAll) {
  Call(3);
  Begin();
  const auto countLiving = [](const Fighter& fighter) {
    return std::ranges::count_if(std::array{0, 1, 2},
                                 [&](int i) { return HeroOf(fighter.battle, kFirstUser + i) != nullptr; });
  };
  for (const auto& fighter : fighters) {
    fighter->onStep = [](Battle& battle) {
      const int fallen = battle.frameCount() == 100 ? 1 : battle.frameCount() == 115 ? 2 : 0;
      for (const int id : battle.entities->HeroEntityIds()) {
        auto* hero = static_cast<Hero*>(battle.entities->GetEntityByID(id));
        if (fallen && hero && hero->userId == std::uint64_t(kFirstUser + fallen)) hero->RunDeadLogic();
      }
    };
  }
  Frames(10 * 30);
  for (const auto& fighter : fighters) EXPECT_EQ(countLiving(*fighter), 1);
  Frames(10 * 30);
  for (const auto& fighter : fighters) {
    EXPECT_EQ(countLiving(*fighter), 3);
    EXPECT_EQ(Compare(*fighters[0], *fighter).second, 0);
  }
}

// Though all others have gone home by the time that his line is back.
TEST_F(RoomStepsTest, WhoHasNoLineAtTheEndOfAFightWinsItLikeTheOthers) {
  Call(3);
  Begin();
  const auto fight = [&](const std::function<bool()>& isDone) {
    for (int i = 0; i < 60 * 30 && !isDone(); ++i) {
      for (const auto& fighter : fighters) fighter->Play();
      Frames(1);
    }
    return isDone();
  };
  ASSERT_TRUE(fight([&] { return fighters[2]->battle.counters.killCount > 0; }));
  ends[2]->Cut();
  ASSERT_TRUE(fight([&] { return fighters[0]->battle.IsOver(); }));
  const int last = fighters[0]->battle.frameCount();
  ASSERT_TRUE(fight([&] {
    const bool hasFirstWon = fighters[0]->HasWon();  // each has to be asked, as in every frame of a client
    return fighters[1]->HasWon() && hasFirstWon;
  }));
  fighters[0]->client.LeaveRoom();
  Frames(20 * 30);
  EXPECT_FALSE(fighters[1]->client.InRoom());
  EXPECT_TRUE(network.service.Rooms().empty()) << "others could come in";
  EXPECT_FALSE(fighters[2]->HasWon());
  ends[2]->isCut = false;
  EXPECT_TRUE(fight([&] { return fighters[2]->HasWon(); }));
  EXPECT_EQ(fighters[0]->hashes[last], fighters[2]->hashes[last]);
}

TEST_F(RoomStepsTest, WhoLeavesFallsInTheSameFrameForAllAndStaysDown) {
  Begin();
  Frames(60);
  fighters[1]->client.LeaveRoom();
  Frames(60);
  EXPECT_TRUE(HeroOf(fighters[0]->battle, kUsers[0]));
  EXPECT_FALSE(HeroOf(fighters[0]->battle, kUsers[1]));
  EXPECT_TRUE(HeroOf(fighters[1]->battle, kUsers[1])) << "the leaver goes on alone";
  EXPECT_FALSE(HeroOf(fighters[1]->battle, kUsers[0]));
  Frames(1800);
  EXPECT_FALSE(HeroOf(fighters[0]->battle, kUsers[1]));
}

TEST_F(RoomStepsTest, AfterAMinuteWithoutALineTheBattleGoesOnAlone) {
  Begin();
  bool isOffline = false;
  fighters[1]->steps->onOffline = [&] { isOffline = true; };
  Frames(60);
  fighters[1]->steps->Input({.kind = InputKind::kStickEnter});
  fighters[1]->steps->Input({.kind = InputKind::kStickMove, .direction = kRight2});
  Frames(15);
  ends[1]->Cut();
  Frames(1);
  fighters[1]->steps->Input({.kind = InputKind::kStickExit});
  const Vec2 place = HeroOf(fighters[1]->battle, kUsers[1])->GetPosition();
  Frames(30);
  const int stood = fighters[1]->battle.frameCount();
  Frames(50 * 30);
  EXPECT_EQ(fighters[1]->battle.frameCount(), stood);
  Frames(15 * 30);
  EXPECT_TRUE(isOffline);
  EXPECT_FALSE(HasOthers(fighters[1]->client)) << "a pause would say that the team fights on";
  EXPECT_GT(fighters[1]->battle.frameCount(), stood + 30);
  EXPECT_LT(Distance(HeroOf(fighters[1]->battle, kUsers[1])->GetPosition(), place), 1) << "the stick is still pressed";
}

// Else the result of a fight that was decided would stand behind the sign of a lost line.
TEST_F(RoomStepsTest, WhoLeavesWithoutALineIsAloneAtOnce) {
  Begin();
  bool isReconnecting = false;
  fighters[1]->steps->onReconnecting = [&](bool isLost) { isReconnecting = isLost; };
  ends[1]->Cut();
  Frames(30);
  EXPECT_TRUE(isReconnecting);
  const int stood = fighters[1]->battle.frameCount();
  fighters[1]->client.Disconnect();
  Frames(60);
  EXPECT_FALSE(isReconnecting);
  EXPECT_GT(fighters[1]->battle.frameCount(), stood + 20);
}

TEST_F(RoomStepsTest, WhoeverIsLeftAloneMayPause) {
  Begin();
  const auto framesInPause = [&](Fighter& fighter) {
    fighter.steps->Input({.kind = InputKind::kPause, .flag = true});
    Frames(15);
    const int stood = fighter.battle.frameCount();
    Frames(60);
    return fighter.battle.frameCount() - stood;
  };
  EXPECT_GT(framesInPause(*fighters[0]), 20);
  fighters[1]->client.LeaveRoom();
  Frames(30);
  EXPECT_EQ(framesInPause(*fighters[0]), 0);
  EXPECT_EQ(framesInPause(*fighters[1]), 0);
  fighters[0]->steps->Input({.kind = InputKind::kPause});
  const int stood = fighters[0]->battle.frameCount();
  Frames(60);
  EXPECT_GT(fighters[0]->battle.frameCount(), stood + 20);
}

// His old place would hold the others up at each door.
TEST_F(RoomStepsTest, WhoLogsInAnewHasLeftHisTeam) {
  Begin();
  ends[1]->Cut();
  Frames(30);
  EXPECT_TRUE(HeroOf(fighters[0]->battle, kUsers[1]));
  network.service.RemoveUser(std::uint64_t(kUsers[1]));
  Frames(30);
  EXPECT_FALSE(HeroOf(fighters[0]->battle, kUsers[1]));
  EXPECT_EQ(fighters[0]->client.CurrentRoom()->players.size(), 1u);
}

TEST_F(RoomStepsTest, WhoComesTooLateHearsThatTheTeamFights) {
  Begin();
  RoomNet::RoomMessage message;
  message.set_code(std::uint32_t(OperationCode::JoinGame));
  message.set_room(std::to_string(fighters[0]->client.CurrentRoom()->roomId));
  EXPECT_EQ(Ask(message), ReturnCode::InvalidOperation);
}

// A client that was tampered with could else hold a battle up, lead the team into another, or end it for all.
TEST_F(RoomStepsTest, OnlyTheMasterSpeaksForTheRoom) {
  using namespace RoomNet::RoomPropConfig;
  Begin();
  RoomClient &master = fighters[0]->client, &member = fighters[1]->client;
  member.SetRoomProperties({{kPauseBattleMsg, 1}});
  member.SetRoomProperties({{kEnterBattleData, std::string("{}")}});
  member.SetRoomProperties({{kBackToHomeMsg, 1}});
  Frames(60);
  EXPECT_TRUE(master.CurrentRoom()->properties.empty());
  master.SetRoomProperties({{kPauseBattleMsg, 0}});
  master.EndGame();
  Frames(60);
  member.SetRoomProperties({{kBackToHomeMsg, 1}});
  Frames(60);
  EXPECT_EQ(master.CurrentRoom()->properties.Number(kBackToHomeMsg), 1);
}

TEST_F(RoomStepsTest, ABattleThatAMemberCallsOffDoesNotBegin) {
  using RoomNet::RoomPropConfig::kEnterBattleData;
  Meet();
  fighters[0]->client.SetRoomProperties({{kEnterBattleData, std::string("{}")}});
  Frames(60);
  fighters[1]->client.SetRoomProperties({{kEnterBattleData, std::string()}});
  Frames(60);
  fighters[0]->client.EnterGame();
  Frames(60);
  EXPECT_FALSE(fighters[0]->entry.isTold);
}

TEST_F(RoomStepsTest, TheResultCountsWhenAllWhoAreThereHaveEnded) {
  Begin();
  EXPECT_FALSE(fighters[0]->steps->IsSettled(true));
  Frames(60);
  EXPECT_FALSE(fighters[0]->steps->IsSettled(true));
  EXPECT_FALSE(fighters[1]->steps->IsSettled(true));
  Frames(60);
  EXPECT_TRUE(fighters[0]->steps->IsSettled(true));
  EXPECT_TRUE(fighters[1]->steps->IsSettled(true));
}

// Else the battle would be reported as it stood before it was won.
TEST_F(RoomStepsTest, WhoeverCatchesUpWhenAllHaveEndedSeesTheEndFirst) {
  Begin();
  const auto fallBehind = [&] {
    for (int i = 0; i < 60; ++i) {
      network.Step(1.0 / 30);
      fighters[0]->Update(1.0f / 30);
      fighters[1]->client.Update(1.0f / 30);
    }
  };
  fallBehind();
  fighters[0]->client.EndGame();
  fallBehind();
  EXPECT_TRUE(fighters[0]->steps->IsSettled(true));
  EXPECT_FALSE(fighters[1]->steps->IsSettled(false));
  Frames(10);
  EXPECT_TRUE(fighters[1]->steps->IsSettled(true));
}

TEST_F(RoomStepsTest, ThoseWhoAreAwayHoldNobodyUp) {
  Call(3);
  Begin();
  ends[1]->Cut();
  Frames(60);
  EXPECT_FALSE(fighters[2]->steps->IsSettled(true));
  ends[0]->Cut();
  Frames(60);
  EXPECT_TRUE(fighters[2]->client.IsMaster());
  EXPECT_TRUE(fighters[2]->steps->IsSettled(true));
}

TEST_F(RoomStepsTest, ATeamWalksTheHallTogether) {
  struct Walker {
    Walker(int user, RoomClient& client) : hall(Setup(user), GameAssets()), steps(hall, client) {
      hall.Step(std::array{BattleInput{.kind = InputKind::kStart}});
      PlayerNetInfo info;
      info.id = std::uint64_t(user);
      info.ownHeroList = {hall.data.curPlayers[0].avatarData};
      client.SetOwnProperties({{RoomNet::RoomPlayerPropConfig::kPlayerInfoData, WritePlayerNetInfo(info)}});
    }
    static BattleSetup Setup(int user) {
      BattleSetup setup = TeamBattle(std::uint64_t(user), 2);
      setup.isTeam = false;
      setup.isHall = true;
      setup.data.battleId = 11;
      std::erase_if(setup.data.curPlayers, [&](const auto& player) { return player.userId != std::uint64_t(user); });
      return setup;
    }
    Battle hall;
    HallSteps steps;
  };
  Walker walkers[] = {{kUsers[0], fighters[0]->client}, {kUsers[1], fighters[1]->client}};
  const auto walk = [&](int frames) {
    for (int i = 0; i < frames; ++i) {
      Frames(1);
      for (Walker& walker : walkers) {
        for (float seconds = 1.0f / 30;; seconds = 0) {
          const auto inputs = walker.steps.Next(seconds);
          if (!inputs) break;
          walker.hall.Step(*inputs);
        }
      }
    }
  };
  Meet();
  walk(60);
  const Hero* seen = HeroOf(walkers[0].hall, kUsers[1]);
  ASSERT_TRUE(seen);
  ASSERT_TRUE(HeroOf(walkers[1].hall, kUsers[0]));
  const Vec2 start = seen->GetPosition();
  EXPECT_GT(Distance(start, HeroOf(walkers[0].hall, kUsers[0])->GetPosition()).ToFloat(), 0.8f);  // both are seen
  const auto press = [&](InputKind kind, Vec2 direction = kRight2) {
    walkers[1].steps.Input({.kind = kind, .userId = std::uint64_t(kUsers[1]), .direction = direction});
  };
  press(InputKind::kStickEnter);
  press(InputKind::kStickMove);
  walk(20);
  press(InputKind::kStickMove, {});  // held in its middle, which stops nobody in a team
  walk(20);
  const Vec2 onWay = seen->GetPosition();
  walk(20);
  EXPECT_NE(seen->GetPosition(), onWay);
  press(InputKind::kStickExit);
  walk(40);
  EXPECT_NE(seen->GetPosition(), start);
  EXPECT_EQ(seen->GetPosition(), HeroOf(walkers[1].hall, kUsers[1])->GetPosition());

  ends[1]->Cut();
  walk(60);
  EXPECT_FALSE(HeroOf(walkers[0].hall, kUsers[1]));
  EXPECT_FALSE(HeroOf(walkers[1].hall, kUsers[0]));
  press(InputKind::kStickEnter);
  press(InputKind::kStickMove);
  walk(30);
  press(InputKind::kStickExit);
  ends[1]->isCut = false;
  walk(90);
  for (const int user : kUsers) {
    ASSERT_TRUE(HeroOf(walkers[0].hall, user) && HeroOf(walkers[1].hall, user)) << "he is back";
    const Vec2 here = HeroOf(walkers[0].hall, user)->GetPosition();
    EXPECT_LT(Distance(here, HeroOf(walkers[1].hall, user)->GetPosition()), Fixed(0.1));
  }

  network.least = network.most = 0;
  ends[1]->Disconnect();  // and he is back before the hall's next step
  walk(90);
  for (const int user : kUsers) {
    for (const Walker& walker : walkers) EXPECT_TRUE(HeroOf(walker.hall, user));
  }

  fighters[1]->client.LeaveRoom();
  walk(60);
  EXPECT_FALSE(HeroOf(walkers[0].hall, kUsers[1]));
  EXPECT_FALSE(HeroOf(walkers[1].hall, kUsers[0]));
  EXPECT_TRUE(HeroOf(walkers[1].hall, kUsers[1]));
}

TEST_F(RoomStepsTest, WhoLosesTheLineInTheHallHasHisPlaceForHalfAMinute) {
  constexpr const char* kKey = "mark";
  Meet();
  RoomClient &master = fighters[0]->client, &member = fighters[1]->client;
  const std::uint64_t room = member.CurrentRoom()->roomId;
  FrameCount frames(master);
  ends[0]->Cut();
  Frames(20 * 30);
  EXPECT_EQ(member.CurrentRoom()->players.size(), 1u);
  EXPECT_FALSE(member.IsMaster());
  EXPECT_FALSE(master.InRoom());
  frames.count = 0;
  ends[0]->isCut = false;
  Frames(60);
  EXPECT_TRUE(master.IsMaster());
  ASSERT_EQ(member.CurrentRoom()->players.size(), 2u);
  EXPECT_LT(frames.count, 30) << "what he missed in the hall is over";
  EXPECT_GT(frames.count, 10);
  master.SetOwnProperties({{kKey, true}});
  Frames(60);
  EXPECT_TRUE(member.CurrentRoom()->Find(1)->properties.Flag(kKey));

  ends[0]->Cut();
  Frames(40 * 30);
  EXPECT_EQ(member.CurrentRoom()->players.size(), 1u);
  EXPECT_TRUE(member.IsMaster());
  ends[0]->isCut = false;
  Frames(60);
  EXPECT_EQ(master.CurrentRoom(), nullptr);
  fighters[0]->Connect("here", 1);
  Frames(60);
  master.JoinRoom(room);
  Frames(60);
  EXPECT_TRUE(master.InRoom());
  EXPECT_FALSE(master.IsMaster());
}

TEST_F(RoomStepsTest, AServerThatTakesNobodyInIsCalledNowAndThen) {
  Meet();
  ends[0]->calls = 0;
  ends[0]->isRefused = true;
  ends[0]->Disconnect();
  Frames(19 * 30);
  EXPECT_EQ(ends[0]->calls, 4);
  ends[0]->isRefused = false;
  Frames(6 * 30);
  EXPECT_TRUE(fighters[0]->client.InRoom());
}

// Without those who can't come along.
TEST_F(RoomStepsTest, ATeamBeginsWithWhoIsThere) {
  Call(3);
  Meet();
  ends[2]->Cut();
  Frames(60);
  fighters[0]->client.EnterGame();
  Frames(60);
  EXPECT_TRUE(fighters[1]->entry.isTold);
  EXPECT_EQ(fighters[1]->client.CurrentRoom()->players.size(), 2u);
}

// He would pay for it, and be there alone.
TEST_F(RoomStepsTest, WhoLeavesWhileTheMasterBeginsStaysBehind) {
  network.least = network.most = 100;
  Meet();
  fighters[0]->client.EnterGame();
  fighters[1]->client.LeaveRoom();
  Frames(60);
  EXPECT_TRUE(fighters[0]->entry.isTold);
  EXPECT_FALSE(fighters[1]->entry.isTold);
}

TEST_F(RoomStepsTest, AMasterWhoLeavesTheHallDissolvesTheTeam) {
  Call(3);
  Meet();
  ends[2]->Cut();  // also for who has no line just then
  Frames(60);
  fighters[0]->client.LeaveRoom();
  Frames(60);
  ends[2]->isCut = false;
  Frames(120);
  for (const auto& fighter : fighters) EXPECT_FALSE(fighter->client.InRoom());
}

// Nobody can speak for another, take a lost place without its key, or do what is the master's.
TEST_F(RoomStepsTest, TheServerBelievesNobody) {
  Meet();
  EXPECT_EQ(fighters[1]->client.LocalPlayer().actorNumber, 2);
  fighters[1]->client.KickUser(1);
  fighters[1]->client.EnterGame();
  Frames(60);
  EXPECT_EQ(fighters[0]->client.CurrentRoom()->players.size(), 2u);

  RoomNet::RoomMessage message;
  message.set_code(std::uint32_t(OperationCode::RejoinGame));
  message.set_room(std::to_string(fighters[0]->client.CurrentRoom()->roomId));
  message.set_actor(1);
  EXPECT_EQ(Ask(message), ReturnCode::NoPermission);
}

// Friends who are late cost no star.
TEST(TeamClock, BeginsWithTheFight) {
  constexpr int kAwhile = 300, kLong = 900;  // frames
  Battle battle(TeamBattle(kFirstUser, 2), GameAssets());
  CarefulPlayer players[] = {CarefulPlayer(battle, 0), CarefulPlayer(battle, 1)};
  std::vector<BattleInput> inputs = {{.kind = InputKind::kStart}};
  const auto walk = [&](int count, int frames) {
    for (int frame = 0; frame < frames && !IsFought(battle); ++frame) {
      battle.Step(std::exchange(inputs, {}));
      EXPECT_EQ(SecondsFought(battle), 0);
      for (int i = 0; i < count; ++i) {
        for (BattleInput& input : players[i].Play()) {
          input.userId = std::uint64_t(kFirstUser + i);
          inputs.push_back(std::move(input));
        }
      }
    }
  };
  walk(1, kAwhile);  // the other doesn't come to the door
  walk(2, kLong);
  ASSERT_TRUE(IsFought(battle));
  EXPECT_EQ(battle.RoomFrames(), 2);
}

// ----- The same over ENet -----

bool Until(const Fighters& fighters, const std::function<bool()>& isDone) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(3);
  while (!isDone() && std::chrono::steady_clock::now() < end) {
    for (const auto& fighter : fighters) fighter->Update(0.002f);
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
  return isDone();
}

// What waits for a lost message would else come half a minute late, and the line would end.
TEST(RoomSteps, WhatABadLineLostIsSoonSentAgain) {
  constexpr int kBroken = 80, kSoon = 60;
  constexpr const char* kKey = "mark";
  GameAssets();
  RoomServer server;
  UdpRelay relay(server.Port(), kSeed, {.loss = 0, .least = 300, .most = 400});
  Fighters fighters;
  for (int i = 0; i < 2; ++i) fighters.push_back(std::make_unique<Fighter>(i, 2, MakeRoomLine()));
  RoomClient &near = fighters[0]->client, &far = fighters[1]->client;
  FrameCount clock(near);
  near.Connect(RoomServer::kAddress, server.Port(), {.userId = 1, .nickName = "Ann"});
  far.Connect(RoomServer::kAddress, relay.Port(), {.userId = 2, .nickName = "Bob"});
  ASSERT_TRUE(Until(fighters, [&] { return near.IsConnectedAndReady() && far.IsConnectedAndReady(); }));
  near.CreateRoom({.name = "Two", .maxPlayerNum = 2}, {});
  ASSERT_TRUE(Until(fighters, [&] { return near.InRoom(); }));
  far.JoinRoom(near.CurrentRoom()->roomId);
  ASSERT_TRUE(Until(fighters, [&] { return far.InRoom() && near.CurrentRoom()->players.size() == 2; }));

  relay.isBroken = true;
  far.SetOwnProperties({{kKey, true}});
  const int broken = clock.count;
  ASSERT_TRUE(Until(fighters, [&] { return clock.count >= broken + kBroken; }));
  relay.isBroken = false;
  const int mended = clock.count;
  ASSERT_TRUE(Until(fighters, [&] { return near.CurrentRoom()->Find(2)->properties.Flag(kKey); }));
  EXPECT_LT(clock.count - mended, kSoon);
}

TEST(RoomSteps, StayTogetherOverTheNetwork) {
  GameAssets();
  // On a busy machine a line can be lost for ten seconds; its server must not have given up the player by then.
  RoomServer server(0, 3);
  UdpRelay relay(server.Port(), kSeed, {});
  Fighters fighters;
  for (int i = 0; i < 2; ++i) fighters.push_back(std::make_unique<Fighter>(i, 2, MakeRoomLine()));
  Fighter &first = *fighters[0], &second = *fighters[1];
  const auto until = [&](const std::function<bool()>& isDone) { return Until(fighters, isDone); };
  for (const auto& fighter : fighters) fighter->Connect(RoomServer::kAddress, relay.Port());
  ASSERT_TRUE(until([&] { return first.client.IsConnectedAndReady() && second.client.IsConnectedAndReady(); }));
  first.client.CreateRoom({.name = "Two", .maxPlayerNum = 2}, {});
  ASSERT_TRUE(until([&] { return first.client.InRoom(); }));
  second.client.JoinRoom(first.client.CurrentRoom()->roomId);
  ASSERT_TRUE(until([&] { return second.client.InRoom() && first.client.CurrentRoom()->players.size() == 2; }));
  EXPECT_EQ(server.Rooms("two").size(), 1u);  // who looks for it minds no capitals
  first.client.EnterGame();
  ASSERT_TRUE(until([&] { return HaveAllBegun(fighters); }));
  int presses = 0;
  ASSERT_TRUE(until([&] {
    if (++presses % 10 == 0) first.Play();
    if (presses % 10 == 5) second.Play();
    return first.battle.frameCount() >= 300 && second.battle.frameCount() >= 300;
  }));
  const auto [both, firstDifference] = Compare(first, second);
  EXPECT_EQ(firstDifference, 0);
  EXPECT_GE(both, 300);
  EXPECT_GT(relay.Dropped(), 10);
}

// The line brings a step a frame early, and the next one a frame late.
TEST(TeamPace, GlidesThroughStepsThatComeUnevenly) {
  TeamPace pace;
  float shown = 0;
  int steps = 0;
  for (int frame = 1; frame <= 600; ++frame) {
    pace.Pass(1.0f / 60);
    if (frame % 8 == 3 || frame % 8 == 0) {
      pace.Step();
      ++steps;
    }
    const float last = std::exchange(shown, float(steps) + pace.Part());
    if (frame < 60) continue;
    EXPECT_NEAR(shown - last, 0.25f, 0.05f) << frame;
  }
  EXPECT_NEAR(shown, 600.0f / 4, 0.75f);
}
}  // namespace

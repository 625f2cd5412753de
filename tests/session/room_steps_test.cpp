#include "session/room_steps.h"

#include <gtest/gtest.h>

#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "game_assets.h"
#include "net/room/room_client.h"
#include "player/player_net_info.h"
#include "servers/room/room_server.h"
#include "session/hall_steps.h"
#include "simple_player.h"
#include "udp_relay.h"

// Two players on two clients fight one battle, frame for frame the same, over a bad line.

namespace {
constexpr int kUsers[] = {7001, 7002};
constexpr std::uint32_t kSeed = 5;

// The way to a room service in this process, on a clock of the test. Each message takes its time, but none overtakes
// another.
struct BadNetwork {
  RoomService service;
  double now = 0;
  Random random;
  std::multimap<double, std::function<void()>> underWay;

  void Send(double& last, std::function<void()> arrive) {
    last = std::max(last, now + random.Range(0, 400) / 1000.0);
    underWay.emplace(last, std::move(arrive));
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
    id_ = RoomService::Line(lines_.size() + 1);
    lines_[id_] = this;
    network_.service.Connect(id_);
    came_.push_back([](Listener& listener) { listener.OnLineConnected(); });
    return true;
  }
  void Disconnect() override {
    End();
    came_.push_back([](Listener& listener) { listener.OnLineDisconnected(); });
  }
  void Cut() {
    isCut = true;
    Disconnect();
  }
  void Send(const RoomNet::RoomMessage& message) override {
    network_.Send(lastOut_, [this, id = id_, message] { network_.service.Receive(id, message, network_.now); });
  }
  void Service(Listener& listener) override {
    for (const auto& tell : std::exchange(came_, {})) tell(listener);
  }
  void Arrive(const RoomNet::RoomMessage& message) {
    const bool isFrame = message.isevent() && EventCode(message.code()) == EventCode::SyncFrame;
    if (isFrame && losesFrames && network_.random.Range(0, 50) == 0) return;
    network_.Send(lastIn_, [this, id = id_, message] {
      if (id == id_) came_.push_back([message](Listener& listener) { listener.OnMessage(message); });
    });
  }

  bool isCut = false;
  bool losesFrames = false;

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

BattleSetup TeamBattle(std::uint64_t localUser) {
  BattleSetup setup;
  setup.data.battleType = BattleType::BT_PVE;
  setup.data.battleId = 1001;
  setup.data.randFactor = 3;
  setup.data.specifyMonsterData = "1,1";
  setup.isTeam = true;
  setup.localUser = localUser;
  for (int actor = 1; actor <= 2; ++actor) {
    BattlePlayerData player;
    player.userId = std::uint64_t(kUsers[actor - 1]);
    player.netId = actor;
    player.avatarData.tplId = 1;
    player.avatarData.skinId = 101;
    player.avatarData.equipDatas.push_back({.equipServerId = 1, .equipId = 101010000, .equipLevel = 1, .curPos = 1});
    setup.data.curPlayers.push_back(player);
  }
  return setup;
}

// One of the two: a room client, a battle, and a player who fights through it and presses anything meanwhile.
struct Fighter {
  Fighter(int user, std::unique_ptr<RoomLine> line)
      : client(std::move(line)),
        random(std::uint32_t(user)),
        battle(TeamBattle(std::uint64_t(user)), GameAssets()),
        player(battle, user - kUsers[0]) {}

  void Update(float seconds) {
    client.Update(seconds);
    if (!steps) return;
    for (int i = 0; i < 30; ++i) {
      const auto inputs = steps->Next(i == 0 ? seconds : 0);
      if (!inputs) break;
      inputCount += int(inputs->size());
      battle.Step(*inputs);
      hashes[battle.frameCount()] = battle.StateHash();
    }
  }

  void Play() {
    for (const BattleInput& input : player.Play()) steps->Input(input);
    const Vec2 direction{Fixed(random.Range(-100, 100)) / 100, Fixed(random.Range(-100, 100)) / 100};
    const InputKind kinds[] = {InputKind::kDodge, InputKind::kReload, InputKind::kFireUp, InputKind::kFireDown};
    if (random.Range(0, 10) == 0) {
      steps->Input({.kind = kinds[random.Range(0, int(std::size(kinds)))], .direction = direction});
    }
  }

  struct Entry : RoomListener {
    using RoomListener::RoomListener;
    void OnEnterGame() override { isTold = true; }
    bool isTold = false;
  };

  RoomClient client;
  Entry entry{client};
  Random random;
  Battle battle;
  SimplePlayer player;
  std::unique_ptr<RoomSteps> steps;
  std::map<int, std::uint64_t> hashes;
  int inputCount = 0;
};

// All enter a battle when their master begins; whoever said before that they are ready would be forgotten.
bool HaveAllBegun(Fighter& first, Fighter& second) {
  bool hasBegun = true;
  for (Fighter* fighter : {&first, &second}) {
    if (!fighter->entry.isTold) return false;
    if (!fighter->steps) fighter->steps = std::make_unique<RoomSteps>(fighter->battle, fighter->client);
    hasBegun = fighter->steps->Begin() && hasBegun;
  }
  return hasBegun;
}

// How many frames both ran, and the first in which they differ.
std::pair<int, int> Compare(const Fighter& a, const Fighter& b) {
  int both = 0;
  for (const auto& [frame, hash] : a.hashes) {
    const auto other = b.hashes.find(frame);
    if (other == b.hashes.end()) continue;
    if (other->second != hash) return {both, frame};
    ++both;
  }
  return {both, 0};
}

const Hero* HeroOf(const Battle& battle, int user) {
  for (const int id : battle.entities->HeroEntityIds()) {
    const auto* hero = static_cast<const Hero*>(battle.entities->GetEntityByID(id));
    if (hero && !hero->IsDead() && hero->userId == std::uint64_t(user)) return hero;
  }
  return nullptr;
}

class RoomStepsTest : public testing::Test {
 protected:
  RoomStepsTest() {
    GameAssets();
    network.random.Seed(kSeed);
    network.service.send = [this](RoomService::Line line, const RoomNet::RoomMessage& message) {
      if (BadLine* end = lines[line]) end->Arrive(message);
    };
    for (int i = 0; i < 2; ++i) {
      auto line = std::make_unique<BadLine>(network, lines);
      ends[i] = line.get();
      fighters[i] = std::make_unique<Fighter>(kUsers[i], std::move(line));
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
    RoomClient& second = fighters[1]->client;
    for (int i = 0; i < 2; ++i) {
      fighters[i]->client.Connect("here", 1, {.userId = std::uint64_t(kUsers[i]), .nickName = "Player"});
    }
    Frames(30);
    first.CreateRoom({.name = "Two", .maxPlayerNum = 2}, {});
    Frames(60);
    ASSERT_TRUE(first.InRoom());
    second.JoinRoom(first.CurrentRoom()->roomId);
    Frames(60);
    ASSERT_TRUE(second.InRoom());
  }

  void Begin() {
    Meet();
    fighters[0]->client.EnterGame();
    bool areReady = false;
    for (int i = 0; i < 300 && !areReady; ++i) {
      Frames(1);
      areReady = HaveAllBegun(*fighters[0], *fighters[1]);
    }
    ASSERT_TRUE(areReady);
  }

  std::map<RoomService::Line, BadLine*> lines;
  BadNetwork network;
  BadLine* ends[2];
  std::unique_ptr<Fighter> fighters[2];
};

TEST_F(RoomStepsTest, TwoClientsSeeTheSameBattleOverABadLine) {
  Begin();
  ends[1]->losesFrames = true;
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
  ends[1]->Cut();
  Frames(30);
  const int stood = fighters[1]->battle.frameCount();
  Frames(50 * 30);
  EXPECT_EQ(fighters[1]->battle.frameCount(), stood);
  Frames(15 * 30);
  EXPECT_TRUE(isOffline);
  EXPECT_GT(fighters[1]->battle.frameCount(), stood + 30);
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

TEST_F(RoomStepsTest, TheMasterWhoIsAwayHoldsNobodyUp) {
  Begin();
  EXPECT_FALSE(fighters[1]->steps->IsSettled(true));
  ends[0]->Cut();
  Frames(60);
  EXPECT_TRUE(fighters[1]->client.IsMaster());
  EXPECT_TRUE(fighters[1]->steps->IsSettled(true));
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
      BattleSetup setup = TeamBattle(std::uint64_t(user));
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
  const auto press = [&](InputKind kind) {
    walkers[1].steps.Input({.kind = kind, .userId = std::uint64_t(kUsers[1]), .direction = kRight2});
  };
  press(InputKind::kStickEnter);
  press(InputKind::kStickMove);
  walk(40);
  press(InputKind::kStickExit);
  walk(40);
  EXPECT_NE(seen->GetPosition(), start);
  EXPECT_EQ(seen->GetPosition(), HeroOf(walkers[1].hall, kUsers[1])->GetPosition());

  fighters[1]->client.LeaveRoom();
  walk(60);
  EXPECT_FALSE(HeroOf(walkers[0].hall, kUsers[1]));
  EXPECT_FALSE(HeroOf(walkers[1].hall, kUsers[0]));
  EXPECT_TRUE(HeroOf(walkers[1].hall, kUsers[1]));
}

// In the hall there is nothing to catch up with: a lost line gives the place back, and its player may come again.
TEST_F(RoomStepsTest, WhoLosesTheLineInTheHallLeavesTheRoom) {
  Meet();
  const std::uint64_t room = fighters[1]->client.CurrentRoom()->roomId;
  fighters[0]->client.Disconnect();
  Frames(60);
  EXPECT_EQ(fighters[1]->client.CurrentRoom()->players.size(), 1u);
  EXPECT_TRUE(fighters[1]->client.IsMaster());
  fighters[0]->client.Connect("", 0, {.userId = kUsers[0], .nickName = "Ann"});
  Frames(60);
  fighters[0]->client.JoinRoom(room);
  Frames(60);
  EXPECT_TRUE(fighters[0]->client.InRoom());
  EXPECT_FALSE(fighters[0]->client.IsMaster());
}

TEST_F(RoomStepsTest, AMasterWhoLeavesTheHallDissolvesTheTeam) {
  Meet();
  fighters[0]->client.LeaveRoom();
  Frames(60);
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

  std::vector<RoomNet::RoomMessage> answers;
  const auto send = network.service.send;
  network.service.send = [&](RoomService::Line line, const RoomNet::RoomMessage& message) {
    line == 99 ? answers.push_back(message) : send(line, message);
  };
  network.service.Connect(99);
  RoomNet::RoomMessage message;
  message.set_application("Game");
  network.service.Receive(99, message, network.now);
  message.set_code(std::uint32_t(OperationCode::RejoinGame));
  message.set_room(std::to_string(fighters[0]->client.CurrentRoom()->roomId));
  message.set_actor(1);
  network.service.Receive(99, message, network.now);
  ASSERT_EQ(answers.size(), 1u);
  EXPECT_EQ(ReturnCode(answers[0].result()), ReturnCode::NoPermission);
}

// The same over ENet and a line that drops a tenth of all packets.
TEST(RoomSteps, StayTogetherOverTheNetwork) {
  GameAssets();
  // On a busy machine a line can be lost for ten seconds; its server must not have given up the player by then.
  RoomServer server(0, 3);
  UdpRelay relay(server.Port(), kSeed);
  Fighter first(kUsers[0], MakeRoomLine()), second(kUsers[1], MakeRoomLine());
  const auto until = [&](const std::function<bool()>& isDone) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(3);
    while (!isDone() && std::chrono::steady_clock::now() < end) {
      first.Update(0.002f);
      second.Update(0.002f);
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return isDone();
  };
  first.client.Connect(RoomServer::kAddress, relay.Port(), {.userId = 7001, .nickName = "Ann"});
  second.client.Connect(RoomServer::kAddress, relay.Port(), {.userId = 7002, .nickName = "Ben"});
  ASSERT_TRUE(until([&] { return first.client.IsConnectedAndReady() && second.client.IsConnectedAndReady(); }));
  first.client.CreateRoom({.name = "Two", .maxPlayerNum = 2}, {});
  ASSERT_TRUE(until([&] { return first.client.InRoom(); }));
  second.client.JoinRoom(first.client.CurrentRoom()->roomId);
  ASSERT_TRUE(until([&] { return second.client.InRoom() && first.client.CurrentRoom()->players.size() == 2; }));
  EXPECT_EQ(server.Rooms().size(), 1u);
  first.client.EnterGame();
  ASSERT_TRUE(until([&] { return HaveAllBegun(first, second); }));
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
}  // namespace

#include "session/team_room.h"

#include <chrono>

#include "net/commands/room.h"
#include "net/messages/room.pb.h"
#include "session_world.h"
#include "udp_relay.h"

class TeamRoomTest : public SessionWorld {
 protected:
  struct Asker : Requester {
    void Ask() { Send<CreateRoom>({}, &Asker::OnReply); }
    void OnReply(const CreateRoomResponse& reply) { address = {reply.ip(), std::uint16_t(reply.port())}; }
    RoomAddress address;
  };

  // A battle's steps hear the room's client, so they go before it.
  ~TeamRoomTest() override { battles.Dispose(); }

  // The room server has a clock of its own, and on a busy machine it takes its time.
  bool UntilTeam(const std::function<bool()>& isDone) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(3);
    while (!isDone() && std::chrono::steady_clock::now() < end) {
      Frame();
      rooms.Update(1.0f / 60);
      usleep(200);
    }
    return isDone();
  }

  RoomClient rooms;
  TeamRoom team;
};

// ENet ends an attempt without a word.
TEST_F(TeamRoomTest, ALogoutWhileConnectingLeavesTheWayToTheNextTeamFree) {
  constexpr std::uint16_t kNobody = 9;
  Login();
  Asker asker;
  asker.Ask();
  ASSERT_TRUE(UntilTeam([&] { return asker.address.port != 0; }));
  team.CreateRoom({asker.address.ip, kNobody}, {.name = "Nowhere", .maxPlayerNum = 4}, {});
  ASSERT_EQ(rooms.state(), RoomClient::State::Connecting);
  rooms.Disconnect();
  team.CreateRoom(asker.address, {.name = "Ours", .maxPlayerNum = 4}, {});
  EXPECT_TRUE(UntilTeam([&] { return rooms.InRoom(); }));
}

TEST_F(TeamRoomTest, AGoalIsHarderForWhoHasGrownTooLittle) {
  Login();
  EXPECT_GT(BattleOf({.abilityParam = "1000,1000"}).growthAbility, 0);
}

// One who is left alone with a team's battle fights it by the own clock.
TEST_F(TeamRoomTest, TheMasterBeginsTheBattleThatTheRoomNames) {
  Login();
  constexpr int kCoat = 313010002, kFrame = 3, kLuck = 77;
  User().playerInfo.framePic = kFrame;
  for (HeroDressData& dress : User().playerInfo.dressDatas) dress.isDressed = dress.tplId == kCoat;
  Asker asker;
  asker.Ask();
  ASSERT_TRUE(UntilTeam([&] { return asker.address.port != 0; }));
  team.CreateRoom(asker.address, {.name = "Ours", .maxPlayerNum = 4, .visible = RoomVisibleType::Public}, {});
  ASSERT_TRUE(UntilTeam([&] { return rooms.InRoom(); }));

  EnterBattleData battle;
  battle.trialType = TrialType::Daily;
  battle.gradeGroup = battle.trialGradeId = 1;
  battle.battleType = BattleType::BT_PVE;
  battle.battleId = 1001;
  battle.randFactor = kLuck;
  rooms.SetRoomProperties({{RoomNet::RoomPropConfig::kEnterBattleData, WriteJson(battle)}});
  rooms.EnterGame();
  rooms.SetRoomProperties({{RoomNet::RoomPropConfig::kEnterBattleData, std::string()}});  // too late
  ASSERT_TRUE(UntilTeam([&] { return hasLoaded; }));
  ASSERT_TRUE(battles.battle());
  EXPECT_TRUE(battles.battle()->setup.isTeam);
  EXPECT_EQ(battles.battle()->data.randFactor, kLuck) << "or each member would fight a battle of his own";
  const BattlePlayerData& fighter = battles.battle()->data.curPlayers.at(0);
  EXPECT_EQ(fighter.avatarData.equipDatas.size(), 1u);
  EXPECT_EQ(fighter.avatarData.avatarSkins[0], kCoat);
  EXPECT_EQ(fighter.framePic, kFrame);
  EXPECT_TRUE(battles.GetPlayer());
  EXPECT_TRUE(UntilTeam([&] { return battles.battle()->frameCount() > 30; }));
}

// A friend on a client of his own, who leads the team.
struct Leader {
  struct Ready final : RoomListener {
    explicit Ready(RoomClient& client) : RoomListener(client), client(client) {}
    void OnEnterGame() override { client.GameReady(); }
    RoomClient& client;
  };
  RoomClient leader;  // made first: the last one is the player's own
  Ready ready{leader};
};

// Who goes home, or into another fight, has left the team, also while his line is broken: once that is back, it would
// take him into the team again, which waits for him.
class TeamFightTest : protected Leader, public TeamRoomTest {
 protected:
  void SetUp() override {
    Login();
    battles.onLeave = [] {};
    Asker asker;
    asker.Ask();
    ASSERT_TRUE(UntilBoth([&] { return asker.address.port != 0; }));
    const auto& [host, port] = asker.address;
    relay.emplace(port, 1, UdpRelay::Way{.loss = 0, .least = 0, .most = 0});
    leader.Connect(host, port, {.userId = 2, .nickName = "Ann"});
    ASSERT_TRUE(UntilBoth([&] { return leader.IsConnectedAndReady(); }));
    leader.CreateRoom({.name = "Ours", .maxPlayerNum = 4}, {});
    ASSERT_TRUE(UntilBoth([&] { return leader.InRoom(); }));
    team.JoinRoom({host, relay->Port()}, leader.CurrentRoom()->roomId, false);
    ASSERT_TRUE(UntilBoth([&] { return rooms.InRoom() && leader.CurrentRoom()->players.size() == 2; }));
  }

  bool UntilBoth(const std::function<bool()>& isDone) {
    return UntilTeam([&] {
      leader.Update(1.0f / 60);
      return isDone();
    });
  }
  void Name(int battleId) {
    EnterBattleData battle;
    battle.trialType = TrialType::Daily;
    battle.gradeGroup = battle.trialGradeId = 1;
    battle.battleType = BattleType::BT_PVE;
    battle.battleId = battleId;
    leader.SetRoomProperties({{RoomNet::RoomPropConfig::kEnterBattleData, WriteJson(battle)}});
  }
  void Fight() {
    Name(kBattle);
    leader.EnterGame();
    ASSERT_TRUE(UntilBoth([&] { return hasLoaded && battles.battle()->frameCount() > 10; }));
  }
  void LoseLine() {
    relay->isBroken = true;
    ASSERT_TRUE(UntilBoth([&] { return !rooms.InRoom(); }));
    ASSERT_TRUE(rooms.CurrentRoom());
  }
  bool IsBackInTeam() {
    relay->isBroken = false;
    int frames = 0;
    UntilBoth([&] { return rooms.InRoom() || ++frames > 1200; });
    return rooms.InRoom();
  }

  static constexpr int kBattle = 1001;
  std::optional<UdpRelay> relay;
};

TEST_F(TeamFightTest, WhoWasAwayEntersTheFightThatWasNamedMeanwhile) {
  LoseLine();
  Name(kBattle);
  ASSERT_TRUE(IsBackInTeam());
  leader.EnterGame();
  EXPECT_TRUE(UntilBoth([&] { return hasLoaded; }));
}

TEST_F(TeamFightTest, WhoGoesHomeWithoutALineHasLeftTheFight) {
  Fight();
  LoseLine();
  battles.end()->Leave();
  EXPECT_FALSE(IsBackInTeam());
}

TEST_F(TeamFightTest, WhoGoesHomeWithoutALineBehindTheResultHasLeftTheTeam) {
  Fight();
  Win();
  leader.EndGame();
  ASSERT_TRUE(UntilBoth([&] { return battles.end()->GoOn() || battles.end()->stage() == BattleEnd::Stage::kShown; }));
  LoseLine();
  battles.end()->Leave();
  EXPECT_FALSE(IsBackInTeam());
}

TEST_F(TeamFightTest, WhoFightsAloneReadsHisResultWhenTheOthersGoHome) {
  bool hasLeft = false;
  battles.onLeave = [&] { hasLeft = true; };
  StartBattle(0);
  Win();
  ASSERT_TRUE(UntilBoth([&] { return battles.end()->GoOn() || battles.end()->stage() == BattleEnd::Stage::kShown; }));
  leader.ToggleRoomProperty(RoomNet::RoomPropConfig::kBackToHomeMsg);
  int frames = 0;
  UntilBoth([&] { return hasLeft || ++frames > 60; });
  EXPECT_FALSE(hasLeft);
}

TEST_F(TeamFightTest, WhoSetsOutAloneWithoutALineHasLeftTheTeam) {
  LoseLine();
  StartBattle(1);
  EXPECT_FALSE(IsBackInTeam());
}

// The others would see their loading screen for good.
TEST_F(TeamFightTest, WhoCannotBuildTheFightLeavesIt) {
  constexpr int kUnknown = 999999;
  Name(kUnknown);
  leader.EnterGame();
  EXPECT_TRUE(UntilBoth([&] { return leader.CurrentRoom()->players.size() == 1; }));
}

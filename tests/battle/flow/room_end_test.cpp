#include "battle/flow/rules/battle_room_end_logic.h"

#include "battle/map/map.h"
#include "battle_world.h"

namespace {
class RoomEnd;

// The rules of a room, what happens there, and how often it was won and lost by then.
struct Case {
  std::string_view won, lost;
  void (*play)(RoomEnd&);
  int wins, defeats;
};
std::span<const Case> Cases();

class RoomEnd : public BattleWorld {
 protected:
  RoomEnd()
      : BattleWorld(
            {}, {{"monsterSpawn", SpawnRows()}, {"room", std::string(kRoom)}, {"monster", std::string(kMonsters)}}) {
    assets.spawnSets["Yard"].points["goal"] = kGoal;
    map.AppendRoom(std::make_unique<Room>(battle, 1, 1, asset_, true)).SetupBornSpawnPoints("IL");
    map.curRoomId = 1;
    AddHero();
    AddHero();
  }

 public:
  static constexpr Vec2 kGoal{5, 0};

  void Enter(int spawnRow) {
    wins = defeats = 0;
    const std::string row = std::to_string(spawnRow);
    battle.bus.Send(RoomFlowMsg{.id = MessageId::kRoomStartSpawnLogic, .text = row});
  }
  void Frames(int count) {
    for (; count > 0; --count) {
      battle.Step();
      rules_.Update();
    }
  }
  void Kill(int monster, int killer = 0) {
    Monster& victim = AddMonster({0, 9}, monster);
    victim.killerId = killer;
    victim.RunDeadLogic();
  }
  Hero& HeroAt(int index) {
    return static_cast<Hero&>(*battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[index]));
  }
  Monster& Send(int monster, Vec2 place) { return AddMonster(place, monster); }
  void Hit() { battle.bus.Send(ShowHitWhiteMsg{&HeroAt(0)}); }
  void Score(int score) {
    battle.counters.specialScore = score;
    battle.bus.Send(RoomFlowMsg{.id = MessageId::kShowSpecialScore});
  }
  void EndWave(int wave) {
    battle.counters.battleWaveCount = wave;
    battle.bus.Send(RoomFlowMsg{.id = MessageId::kRoomWaveClear});
  }
  void EndSpawn() { battle.bus.Send(RoomFlowMsg{.id = MessageId::kRoomSpawnEnd}); }
  void StepOnLine(bool isRight) { battle.bus.Send(RoomFlowMsg{.id = MessageId::kSingleLineEnter, .flag = isRight}); }

  int wins = 0, defeats = 0;
  Map& map = *battle.map;

 private:
  static constexpr std::string_view kRoom = R"({"dataList":[{"id":1,"perfabSpawnPoints":"IL,Yard"}]})";
  static constexpr std::string_view kMonsters = R"({"dataList":[
      {"id":1,"type":1,"propertyType":1,"propertyId":1,"prefabPath":"Monster","monsterDeadPoint":5},
      {"id":2,"type":1,"propertyType":1,"propertyId":1,"prefabPath":"Monster"}]})";
  static std::string SpawnRows() {
    std::string rows;
    for (const Case& c : Cases()) {
      rows += Format(R"({0}{"id":{1},"endRoomType":"{2}","failTarget":"{3}"})", rows.empty() ? "" : ",",
                     &c - Cases().data() + 1, c.won, c.lost);
    }
    return R"({"dataList":[)" + rows + "]}";
  }
  void OnWin(const RoomFlowMsg&) { ++wins; }
  void OnDefeat(const RoomFlowMsg&) { ++defeats; }

  RoomAsset asset_;
  BattleRoomEndLogic rules_{battle};
  Subscription win_ = battle.bus.Listen(MessageId::kRoomWaveEndSend, this, &RoomEnd::OnWin);
  Subscription defeat_ = battle.bus.Listen(MessageId::kRoomWaveFailEndSend, this, &RoomEnd::OnDefeat);
};

constexpr Case kCases[] = {
    // Waves. Between two of them nobody lives, either.
    {"", "", [](RoomEnd& room) { room.Kill(1), room.EndWave(1), room.Frames(30); }, 0, 0},
    {"", "", [](RoomEnd& room) { room.EndWave(1), room.EndSpawn(), room.Frames(1); }, 1, 0},
    {"2|2", "", [](RoomEnd& room) { room.EndWave(1), room.EndSpawn(), room.Frames(1); }, 0, 0},
    {"2|2", "", [](RoomEnd& room) { room.EndWave(2); }, 1, 0},
    {"11|", "", [](RoomEnd& room) { room.EndWave(1), room.EndSpawn(), room.Frames(1); }, 0, 0},
    // Kills.
    {"3|2", "", [](RoomEnd& room) { room.Kill(1); }, 0, 0},
    {"3|2", "", [](RoomEnd& room) { room.Kill(1), room.Kill(2), room.Kill(1); }, 1, 0},
    {"5|1,2", "", [](RoomEnd& room) { room.Kill(2), room.Kill(2); }, 0, 0},
    {"5|1,2", "", [](RoomEnd& room) { room.Kill(2), room.Kill(1); }, 1, 0},
    {"7|1:2", "", [](RoomEnd& room) { room.Kill(1), room.Kill(2); }, 0, 0},
    {"7|1:2", "", [](RoomEnd& room) { room.Kill(1), room.Kill(1); }, 1, 0},
    {"", "2|0", [](RoomEnd& room) { room.Kill(2); }, 0, 1},
    {"", "2|0,1", [](RoomEnd& room) { room.Kill(2); }, 0, 0},
    {"", "6|1,2", [](RoomEnd& room) { room.Kill(1), room.Kill(2); }, 0, 1},
    {"", "7|1:2,2:1", [](RoomEnd& room) { room.Kill(1), room.Kill(1); }, 0, 0},
    {"", "7|1:2,2:1", [](RoomEnd& room) { room.Kill(1), room.Kill(1), room.Kill(2); }, 0, 1},
    // Time, in 1/30 s. Who wins in a frame can't lose in it.
    {"4|60", "", [](RoomEnd& room) { room.Frames(29); }, 0, 0},
    {"4|60", "1|60", [](RoomEnd& room) { room.Frames(40); }, 1, 0},
    {"4|90", "1|60", [](RoomEnd& room) { room.Frames(60); }, 0, 1},
    // Places: of the first hero who lives, of one monster, and of monsters that get through.
    {"6|goal", "", [](RoomEnd& room) { room.HeroAt(1).SetupPosition(RoomEnd::kGoal), room.Frames(2); }, 0, 0},
    {"6|goal", "", [](RoomEnd& room) { room.HeroAt(0).SetupPosition(RoomEnd::kGoal), room.Frames(2); }, 1, 0},
    {"6|nowhere", "", [](RoomEnd& room) { room.Frames(2); }, 0, 0},
    {"8|goal,2", "", [](RoomEnd& room) { room.Send(1, RoomEnd::kGoal).RunDeadLogic(), room.Frames(2); }, 0, 0},
    {"8|goal,2", "", [](RoomEnd& room) { room.Send(2, RoomEnd::kGoal), room.Frames(2); }, 1, 0},
    {"", "3|goal,3",
     [](RoomEnd& room) {  // the last case left one there, and the dead have come through too
       Monster& first = room.Send(1, RoomEnd::kGoal);
       room.Frames(2);
       first.RunDeadLogic();
       EXPECT_EQ(room.defeats, 0);
       room.Send(1, RoomEnd::kGoal), room.Frames(2);
     },
     0, 1},
    // Scores, hits and steps.
    {"9|10", "", [](RoomEnd& room) { room.Score(9), room.Score(10), room.Score(11); }, 1, 0},
    {"12|10", "", [](RoomEnd& room) { room.Score(9); }, 0, 0},
    {"10|10", "", [](RoomEnd& room) { room.Score(0), room.Kill(1), room.Kill(1, -1), room.Kill(2); }, 0, 0},
    {"10|10", "", [](RoomEnd& room) { room.Score(0), room.Kill(1), room.Kill(1); }, 1, 0},
    {"", "4|2", [](RoomEnd& room) { room.Hit(); }, 0, 0},
    {"", "4|2", [](RoomEnd& room) { room.Hit(), room.Hit(), room.Hit(); }, 0, 1},
    {"", "5|2", [](RoomEnd& room) { room.StepOnLine(false), room.StepOnLine(true); }, 0, 0},
    {"", "5|2", [](RoomEnd& room) { room.StepOnLine(false), room.StepOnLine(false); }, 0, 1},
};
std::span<const Case> Cases() { return kCases; }

TEST_F(RoomEnd, ComesByTheRulesOfTheRoom) {
  for (const Case& c : kCases) {
    Enter(int(&c - kCases) + 1);
    c.play(*this);
    EXPECT_EQ(wins, c.wins) << c.won << " after case " << &c - kCases;
    EXPECT_EQ(defeats, c.defeats) << c.lost << " after case " << &c - kCases;
  }
}

// A hero who was revived stands last in the registry, behind bullets and summons.
TEST_F(RoomEnd, AGoalWaitsForTheFirstHeroWhoLives) {
  const auto goal = std::find_if(std::begin(kCases), std::end(kCases), [](const Case& c) { return c.won == "6|goal"; });
  HeroAt(0).RunDeadLogic();
  Send(1, kGoal).SetLogicEntityType(EntityType::ET_PLAYER);
  Enter(int(goal - kCases) + 1);
  Frames(2);
  EXPECT_EQ(wins, 0);
  HeroAt(1).SetupPosition(kGoal);
  Frames(1);
  EXPECT_EQ(wins, 1);
}
}  // namespace

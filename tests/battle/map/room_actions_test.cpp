#include <gtest/gtest.h>

#include <algorithm>

#include "base/messages/viewmsg.h"
#include "base/text.h"
#include "battle/battle.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/entity/monster.h"
#include "battle/map/map.h"
#include "game_assets.h"

namespace {
constexpr std::string_view kFightGraph = "Common/Graphs/Room/Fight";

using Tables = std::map<std::string, std::string, std::less<>>;

BattleSetup Setup() {
  BattlePlayerData player;
  player.avatarData.tplId = 1;
  player.avatarData.level = player.avatarData.quality = 1;
  BattleSetup setup;
  setup.data.battleType = BattleType::BT_WARRIOR_PVE;
  setup.data.battleId = 1;
  setup.data.specifyMonsterData = "1,1";
  setup.data.curPlayers = {player};
  return setup;
}

BattleAssets WithGraph(std::string graph, Tables tables) {
  BattleAssets assets = GameAssets(std::move(tables));
  assets.graphs[std::string(kFightGraph)] = std::move(graph);
  return assets;
}

// A room that follows a graph of the test; it has the points "1" to "6".
struct GraphRoom {
  explicit GraphRoom(std::string graph, Tables tables = {})
      : assets(WithGraph(std::move(graph), std::move(tables))), battle(setup, assets) {
    const BattleInput start{.kind = InputKind::kStart};
    battle.Step({&start, 1});
    battle.Step();
    room.active = true;
    room.SetupFsmActive(true);
  }

  std::string_view StepTo(int frames) {
    for (int i = 0; i < frames; ++i) battle.Step();
    return room.graph->machine.State();
  }
  List<IEntity*> Monsters() const {
    List<IEntity*> monsters;
    battle.entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, monsters);
    return monsters;
  }
  template <class T>
  T Variable(std::string_view name) const {
    return std::get<T>(*room.graph->machine.Variable(name));
  }

  const BattleSetup setup = Setup();
  const BattleAssets assets;
  Battle battle;
  Room& room = *battle.map->GetRoom(2);
};

constexpr const char* kWaveGraph = R"({"start":"Wave","states":{
    "Wave":{"do":[["SpawnMonstersAction",{"spawnStr":"1","sendEvent":"done"}]],"on":{"done":"Done"}},
    "Done":{"do":[["StageChangeState",{}]]}}})";
}  // namespace

TEST(SpawnMonstersAction, BringsEveryWaveToAnEnd) {
  struct Case {
    const char* wave;
    int monsters;
    int frames;  // from the wave's beginning to its event
  };
  const Case cases[] = {
      {"1|3|1,2,3|1001|0", 3, 17},
      {"1|0|1|1001|0", 0, 17},
      {"1|2|1|1001|0.5", 2, 7 + 17 + 2},
      {"1|3|1,nowhere,3|1001|0", 2, 17},  // a point that the room doesn't have
      {"1|3|1,nowhere,3|1001|0.5", 2, 14 + 17 + 2},
      {"1|2|1|99|0", 0, 17},             // an unknown monster
      {"9|2|1|1001|0.5", 0, 7 + 7 + 1},  // an unknown way to choose
  };
  for (const Case& test : cases) {
    SCOPED_TRACE(test.wave);
    GraphRoom world(kWaveGraph,
                    {{"monsterSpawnWave", Format(R"({"dataList":[{"id":1,"waveInfo":"{0}"}]})", test.wave)}});
    int frames = 0;
    while (world.StepTo(1) != "Done" && frames < 200) ++frames;
    EXPECT_EQ(int(world.Monsters().size()), test.monsters);
    EXPECT_NEAR(frames, test.frames, 2);
    for (const IEntity* monster : world.Monsters()) EXPECT_TRUE(monster->canBeAtk());
  }
}

// The second wave knows fewer ways than the first, and each wave begins where the last one left off.
TEST(SpawnMonstersAction, EveryPatrollerOfALaterWaveHasAWay) {
  GraphRoom world(R"({"vars":{"wave":"1"},"start":"Wave","states":{
      "Wave":{"do":[["SpawnMonstersAction",{"spawnStr":"$wave","sendEvent":"done"}]],"on":{"done":"Next"}},
      "Next":{"do":[["If",{"value":"$wave","is":"2","send":"over"}],["Set",{"variable":"$wave","value":"2"}]],
              "on":{"over":"Over","FINISHED":"Wave"}},
      "Over":{"do":[["StageChangeState",{}]]}}})",
                  {{"monsterSpawnWave", R"({"dataList":[{"id":1,"waveInfo":"1|1|1|7|0","patrolInfo":"1,2|3,4"},
                      {"id":2,"waveInfo":"1|1|1|7|0","patrolInfo":"5,6"}]})"},
                   {"monster", R"({"dataList":[{"id":7,"type":1,"propertyType":1,"propertyId":1,"moveType":"2|1",
                       "prefabPath":"Common/Monster/Slime"}]})"}});
  EXPECT_EQ(world.StepTo(60), "Over");
  ASSERT_EQ(world.Monsters().size(), 2u);
  for (IEntity* monster : world.Monsters()) EXPECT_NE(monster->AsAvatar()->AsMonster()->GetCurPatrolPoint(), "");
}

TEST(SpawnMonstersAction, StopsWithItsState) {
  GraphRoom world(kWaveGraph);
  world.StepTo(5);
  static const MsgId kDone("done");
  world.room.graph->machine.Send(kDone);
  world.StepTo(30);
  EXPECT_TRUE(world.Monsters().empty());
}

TEST(RoomEndEventAction, DoesWhatTheRowsSay) {
  struct Case {
    const char* rows;
    const char* state;
    bool allOpen, more;
    const char* result;
  };
  const Case cases[] = {
      {"", "Finished", false, false, ""},    {"1", "Won", true, false, ""},
      {"1,2", "Lost", true, false, ""},      {"1,3", "Won", false, false, "IL|OR"},
      {"4,99", "Finished", true, false, ""}, {"6", "Finished", true, true, "2|3"},
  };
  const Tables tables = {{"endRoomEvent", R"({"dataList":[{"id":1,"eventType":1},{"id":2,"eventType":2},
      {"id":3,"eventType":3,"parameter1":"IL|OR"},{"id":4,"eventType":4},{"id":6,"eventType":6,"parameter1":"2|3"}]})"}};
  for (const Case& test : cases) {
    SCOPED_TRACE(test.rows);
    GraphRoom world(Format(R"({"vars":{"open":false,"more":false,"result":""},"start":"End","states":{
        "End":{"do":[["RoomEndEventAction",{"endEventStr":"{0}","allDoorOpen":"$open","needSpawnMonster":"$more",
                      "storeResult":"$result","endWinEvent":"win","endFailEvent":"lose"}]],
               "on":{"win":"Won","lose":"Lost","FINISHED":"Finished"}},
        "Won":{"do":[["StageChangeState",{}]]},"Lost":{"do":[["StageChangeState",{}]]},
        "Finished":{"do":[["StageChangeState",{}]]}}})",
                           test.rows),
                    tables);
    EXPECT_EQ(world.StepTo(2), test.state);
    EXPECT_EQ(world.Variable<bool>("open"), test.allOpen);
    EXPECT_EQ(world.Variable<bool>("more"), test.more);
    EXPECT_EQ(world.Variable<std::string>("result"), test.result);
  }
}

// A room without monsters, in which nobody has died yet.
TEST(IsBattleEndAction, AnyGoalOfTheRoomIsEnough) {
  const std::pair<const char*, bool> cases[] = {{"", true},         {"6|1", false},    {"6|1&1|", true},
                                                {"3|1&5|7", false}, {"3|1&4|0", true}, {"2|1&7|7:1", false}};
  for (const auto& [goals, holds] : cases) {
    GraphRoom world(Format(R"({"start":"Judge","states":{
        "Judge":{"do":[["IsBattleEndAction",{"checkParams":"{0}","continueCheck":true,"sendEvent":"won"}]],
                 "on":{"won":"Won"}},
        "Won":{"do":[["StageChangeState",{}]]}}})",
                           goals));
    EXPECT_EQ(world.StepTo(3) == "Won", holds) << goals;
  }
}

TEST(DispatchEventState, OpensAScreen) {
  GraphRoom world(R"({"start":"Open","states":{"Open":{"do":[["DispatchEventState",
      {"msgEventType":0,"sendMsgStr":"ViewMsg.show","viewId":12}]]}}})");
  const auto isMeant = [](const BattleEvent& event) {
    const auto* message = std::get_if<MessageSent>(&event);
    return message && message->id == ViewMsg::Show::kId && message->fields[0].As<int>() == 12;
  };
  bool isSent = false;
  for (int i = 0; i < 3; ++i) {
    world.StepTo(1);
    isSent |= std::ranges::any_of(world.battle.Events(), isMeant);
  }
  EXPECT_TRUE(isSent);
}

TEST(ReceiveEventState, HearsOneMessageEvenWhenItsStateHasEnded) {
  GraphRoom world(R"({"vars":{"count":0},"start":"Ask","any":{"came":"Count"},"states":{
      "Ask":{"do":[["ReceiveEventState",{"msgEventType":"Some.Message","sendEvent":"came"}]],"on":{"FINISHED":"Wait"}},
      "Wait":{"do":[["StageChangeState",{}]]},
      "Count":{"do":[["Add",{"variable":"$count","value":1}]],"on":{"FINISHED":"Wait"}}}})");
  world.StepTo(3);
  for (int i = 0; i < 3; ++i) {
    world.battle.bus.Send(RoomFlowMsg{.id = world.battle.bus.FindId("Some.Message")});
    world.StepTo(2);
  }
  EXPECT_EQ(world.Variable<int>("count"), 1);
}

TEST(DropItems, FlyToAHeroWhoComesNear) {
  GraphRoom world(kWaveGraph);
  Hero& hero = static_cast<Hero&>(*world.battle.entities->GetEntityByID(world.battle.entities->HeroEntityIds()[0]));
  hero.healthMgr->UpdateHp(-300, false);
  const auto health = hero.healthMgr->curAvatarHp();
  DropItems& drops = world.battle.map->drops;
  drops.Add("Common/Drop/Heart", hero.GetPosition() + Vec2{3, 0});
  drops.Add("Common/Drop/None", hero.GetPosition());
  world.StepTo(30);
  EXPECT_EQ(drops.items().size(), 1u);
  EXPECT_EQ(hero.healthMgr->curAvatarHp(), health);
  hero.SetupPosition(hero.GetPosition() + Vec2{Fixed(3) / 2, 0}, true);
  world.StepTo(5);
  EXPECT_TRUE(drops.items().empty());
  EXPECT_EQ(hero.healthMgr->curAvatarHp(), health + hero.healthMgr->curMaxHp() / 10);
}

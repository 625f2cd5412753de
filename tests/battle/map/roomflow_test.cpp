#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <string>

#include "base/messages/battleviewmsg.h"
#include "battle/battle.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/map/map.h"
#include "config/tables/map.h"
#include "config/tables/room.h"
#include "game_assets.h"

// Battles through the rooms of the sample game, in which the hero is put where he is needed and the monsters die by
// themselves: what is tested is how rooms and doors follow from each other.
namespace {
BattleSetup SetupOf(int mapId, int players = 1) {
  BattleSetup setup;
  setup.data.battleType = BattleType::BT_WARRIOR_PVE;
  setup.data.battleId = mapId;
  setup.data.randFactor = mapId;
  setup.data.specifyMonsterData = "1,1";
  setup.isTeam = players > 1;
  for (int i = 0; i < players; ++i) {
    BattlePlayerData player;
    player.userId = std::uint64_t(i + 1);
    player.avatarData.tplId = 1;
    player.avatarData.level = player.avatarData.quality = 1;
    setup.data.curPlayers.push_back(player);
  }
  return setup;
}

class Course {
 public:
  explicit Course(const BattleSetup& setup, std::map<std::string, std::string, std::less<>> tables = {})
      : battle(setup, GameAssets(std::move(tables))) {
    const BattleInput start{.kind = InputKind::kStart};
    battle.Step({&start, 1});
    Step(3);
  }

  void Step(int frames) {
    for (int i = 0; i < frames; ++i) battle.Step();
  }
  template <class Condition>
  bool StepUntil(Condition condition, int frames = 600) {
    while (frames-- > 0 && !condition()) battle.Step();
    return condition();
  }

  void Place(int hero, Vec2 position) {
    battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[hero])->SetupPosition(position, true);
  }
  void PlaceAll(Vec2 position) {
    for (int i = 0; i < int(battle.entities->HeroEntityIds().size()); ++i) Place(i, position);
  }

  List<IEntity*> Monsters() const {
    List<IEntity*> monsters;
    battle.entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, monsters);
    return monsters;
  }
  void KillAll() {
    for (IEntity* monster : Monsters()) {
      if (monster->canBeAtk()) monster->AsAvatar()->ForceDead();
    }
  }

  bool GoThrough(Room& room, RoomCross& exit) {
    Room& next = *battle.map->GetRoom(exit.otherRoomId);
    const RoomCross& entry = *next.GetInCrossInfo(exit.otherCrossId);
    PlaceAll(room.Placed(exit.asset->area[0]).Center().Flat());
    if (!StepUntil([&] { return next.active; }, 30)) return false;
    EXPECT_EQ(battle.map->SightOf(next), RoomSight::kNext);
    PlaceAll(next.Placed(entry.asset->area[0]).Center().Flat());
    if (!StepUntil([&] { return battle.map->GetCurRoom() == &next; }, 30)) return false;
    Step(3);
    EXPECT_EQ(battle.map->SightOf(next), RoomSight::kHere);
    EXPECT_EQ(battle.map->SightOf(room), RoomSight::kEntered);
    EXPECT_TRUE(entry.isGateOpen);
    EXPECT_FALSE(exit.isGateOpen);
    PlaceAll(next.Placed(next.asset.points.at("born")));
    return true;
  }

  bool Clear(const Room& room) {
    if (!StepUntil([&] { return !Monsters().empty(); })) return false;
    for (const RoomCross& door : room.allOutCrossDic()) EXPECT_FALSE(door.isGateOpen);
    return StepUntil([&] {
      KillAll();
      return battle.IsOver() || room.graph->machine.State() == "Over";
    });
  }

  // Through all rooms behind this one, and back.
  void Visit(Room& room) {
    for (RoomCross& exit : room.allOutCrossDic()) {
      if (!exit.enable || battle.IsOver()) continue;
      SCOPED_TRACE(std::string("exit ") + exit.asset->id + " of room " + std::to_string(room.roomId));
      EXPECT_TRUE(exit.isGateOpen);
      ASSERT_TRUE(GoThrough(room, exit));
      Room& next = *battle.map->GetCurRoom();
      ASSERT_TRUE(Clear(next));
      Visit(next);
      if (battle.IsOver()) return;
      PlaceAll(room.Placed(exit.asset->area[0]).Center().Flat());
      ASSERT_TRUE(StepUntil([&] { return battle.map->GetCurRoom() == &room; }, 30));
      Step(3);
    }
  }

  Battle battle;
};

TEST(RoomFlow, EveryMapCanBeWon) {
  GameAssets();
  for (const MapData& row : GetConfigDic<MapData>()) {
    if (!LeadsToBoss(row)) continue;
    SCOPED_TRACE("map " + std::to_string(row.id));
    Course course(SetupOf(row.id));
    const auto hasGame = [](const auto& room) { return room->roomTplData() && room->roomTplData()->gamesId > 0; };
    if (std::ranges::any_of(course.battle.map->roomList(), hasGame)) continue;  // which wants more than a fight
    course.Visit(*course.battle.map->GetBornRoom());
    EXPECT_TRUE(course.battle.IsOver());
    EXPECT_TRUE(course.battle.result.hasWin);
  }
}

// No one is left behind where the walls of his room don't count any more, and nobody has to leave it side by side.
TEST(RoomFlow, ADoorWaitsForAllWhoLive) {
  Course course(SetupOf(1, 3));
  Map& map = *course.battle.map;
  Room &first = *map.GetRoom(1), &second = *map.GetRoom(2);
  const Vec2 before = first.Placed(first.GetOutCrossInfo("OR")->asset->area[0]).Center().Flat();
  const Vec2 behind = second.Placed(second.GetInCrossInfo("IL")->asset->area[0]).Center().Flat();
  for (int hero = 0; hero < 2; ++hero) {
    course.Place(hero, before);
    course.Step(20);
    course.Place(hero, behind);
    course.Step(20);
  }
  EXPECT_FALSE(second.active);
  course.Place(2, before);
  course.Step(20);
  EXPECT_TRUE(second.active);
  EXPECT_EQ(map.curRoomId, 1);
  course.battle.entities->GetEntityByID(course.battle.entities->HeroEntityIds()[2])->AsAvatar()->ForceDead();
  course.Step(5);
  EXPECT_EQ(map.curRoomId, 2);
}

TEST(RoomFlow, ARoomIsWonByItsWaves) {
  for (const auto& [goal, waves] : {std::pair{"2|1", 1}, {"2|2", 2}, {"1|", 2}, {"", 2}}) {
    SCOPED_TRACE(goal);
    const std::string rooms = Format(
        R"({"dataList":[{"id":1,"waveNum":2,"monsterSpawnType":"1|1","endRoomType":"{0}","victoryRoomEvent":"1"}]})",
        goal);
    Course course(SetupOf(1), {{"monsterSpawn", rooms}});
    Room& first = *course.battle.map->GetRoom(1);
    ASSERT_TRUE(course.GoThrough(first, *first.GetOutCrossInfo("OR")));
    ASSERT_TRUE(course.StepUntil([&] {
      course.KillAll();
      return course.battle.IsOver();
    }));
    EXPECT_EQ(course.battle.counters.battleWaveCount, waves);
  }
}

// A room that is lost ends the battle, unless its row opens doors all the same.
TEST(RoomFlow, ALostRoomCanLetPass) {
  for (const bool letsPass : {false, true}) {
    const std::string rooms = Format(
        R"({"dataList":[{"id":1,"waveNum":1,"monsterSpawnType":"1","victoryRoomEvent":"1","failRoomEvent":"{0}"}]})",
        letsPass ? "3" : "");
    Course course(SetupOf(1), {{"monsterSpawn", rooms}});
    Map& map = *course.battle.map;
    Room& first = *map.GetRoom(1);
    ASSERT_TRUE(course.GoThrough(first, *first.GetOutCrossInfo("OR")));
    ASSERT_TRUE(course.StepUntil([&] { return !course.Monsters().empty(); }));
    course.battle.bus.Send(RoomFlowMsg{.id = MessageId::kRoomWaveFailEndSend});
    bool isLeft = false;
    course.StepUntil(
        [&] {
          for (const BattleEvent& event : course.battle.Events()) {
            const auto* message = std::get_if<MessageSent>(&event);
            const auto end = message ? message->As<BattleViewMsg::RoomEnd>() : std::nullopt;
            if (end) isLeft = !end->isPassed;
          }
          return false;
        },
        30);
    EXPECT_EQ(isLeft, letsPass);
    EXPECT_EQ(course.battle.IsOver(), !letsPass);
    EXPECT_TRUE(!letsPass || course.Monsters().empty());
  }
}
}  // namespace

#include "battle/map/map_creator.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "battle/battle.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/map/path/a_star_path.h"
#include "config/cells.h"
#include "config/tables/map.h"
#include "config/tables/monsterspawn.h"
#include "config/tables/monsterspawnwave.h"
#include "config/tables/room.h"
#include "game_assets.h"

namespace {
BattleSetup SeededBy(int seed) {
  BattleSetup setup;
  setup.data.randFactor = seed;
  return setup;
}

// Kinds and places of the rooms.
std::string Plan(const Map& map) {
  std::string plan;
  for (const auto& room : map.roomList()) {
    const Vec2 place = room->position();
    plan += std::to_string(room->roomId) + ":" + std::to_string(room->roomTplId) + "@" +
            std::to_string(place.x.ToFloat()) + "," + std::to_string(place.y.ToFloat()) + " ";
  }
  return plan;
}

std::string BuildMap(int mapId, int seed) {
  const BattleSetup setup = SeededBy(seed);
  Battle battle(setup, GameAssets());
  MapCreator(battle).SetupMap(mapId);
  return Plan(*battle.map);
}

BattleRogueRoomData RunRoom(int id) {
  BattleRogueRoomData room;
  room.roomId = id;
  room.mapId = 7;
  return room;
}

// Rooms that can be reached from this one.
void Visit(const Map& map, const Room& room, std::set<int>& visited) {
  if (!visited.insert(room.roomId).second) return;
  for (const RoomCross& exit : room.allOutCrossDic()) {
    const Room* next = exit.enable ? map.GetRoom(exit.otherRoomId) : nullptr;
    if (next) Visit(map, *next, visited);
  }
}
}  // namespace

// Whatever is drawn, every map of the game can be played: one start room, one boss room, all joined.
TEST(MapCreator, MakesWholeMapsOfEverySeed) {
  GameAssets();
  for (const MapData& row : GetConfigDic<MapData>()) {
    if (!LeadsToBoss(row)) continue;
    for (int seed = 0; seed < 40; ++seed) {
      SCOPED_TRACE("map " + std::to_string(row.id) + ", seed " + std::to_string(seed));
      const BattleSetup setup = SeededBy(seed);
      Battle battle(setup, GameAssets());
      MapCreator(battle).SetupMap(row.id);
      const auto& rooms = battle.map->roomList();
      EXPECT_EQ(std::ranges::count_if(rooms, [](const auto& room) { return room->bornRoom; }), 1);
      EXPECT_EQ(std::ranges::count_if(rooms, [](const auto& room) { return room->bossRoom; }), 1);
      EXPECT_GT(rooms.size(), 1u);
      EXPECT_TRUE(row.mapType != 0 || int(rooms.size()) == row.roomNum) << "side rooms are missing";
      std::set<int> visited;
      Visit(*battle.map, *battle.map->GetBornRoom(), visited);
      EXPECT_EQ(visited.size(), rooms.size());
      for (const auto& room : rooms) {
        EXPECT_TRUE(room->bornRoom || room->FindSpawnPoint("1"));
        for (const RoomCross& exit : room->allOutCrossDic()) {
          EXPECT_FALSE(exit.enable && &battle.map->GetRoom(exit.otherRoomId)->asset == &room->asset) << "comes twice";
        }
      }
    }
  }
}

// A panel has room for a few: of more kinds it shows some, but none that never comes.
TEST(MapCreator, PanelsShowTheMonstersThatCome) {
  constexpr int kShown = 5;
  GameAssets();
  for (const MapData& row : GetConfigDic<MapData>()) {
    if (!LeadsToBoss(row) || row.monsterShow.empty()) continue;
    std::set<int> coming;
    for (int seed = 0; seed < 20; ++seed) {
      const BattleSetup setup = SeededBy(seed);
      Battle battle(setup, GameAssets());
      MapCreator(battle).SetupMap(row.id);
      for (const auto& room : battle.map->roomList()) {
        const auto spawn = GetConfigDic<MonsterspawnData>().Find(room->roomTplData()->monsterSpawn);
        if (!spawn) continue;
        for (const IntList& waves : CellList<IntList>(spawn->monsterSpawnType)) {
          for (const int wave : waves) {
            const std::string_view info = GetConfigDic<MonsterspawnwaveData>().Find(wave)->waveInfo;
            for (const int monster : IntList(CellFields<std::string_view, 4, '|'>(info)[3])) coming.insert(monster);
          }
        }
      }
    }
    const auto list = IntList(row.monsterShow);
    const std::set<int> shown(list.begin(), list.end());
    EXPECT_TRUE(std::ranges::includes(coming, shown)) << "map " << row.id << " shows " << row.monsterShow;
    EXPECT_TRUE(int(coming.size()) > kShown || shown == coming) << "map " << row.id << " shows " << row.monsterShow;
  }
}

// Monsters come where a way leads to the players, whichever door these took.
TEST(MapCreator, WaysLeadFromAllDoorsToAllSpawnPoints) {
  GameAssets();
  for (const RoomData& row : GetConfigDic<RoomData>()) {
    if (row.perfabSpawnPoints.empty()) continue;
    SCOPED_TRACE("room " + std::to_string(row.id));
    const BattleSetup setup = SeededBy(1);
    Battle battle(setup, GameAssets());
    MapCreator(battle).SetupSingleRoom(row.id);
    Room& room = *battle.map->GetBornRoom();
    if (const auto& road = room.asset.road) room.brokens[std::size_t(road->wall)]->Broken();  // as its game begins
    for (const RoomCross& door : room.allInCrossDic()) {
      room.SetupBornSpawnPoints(door.crossId());
      ASSERT_TRUE(room.SpawnPointAt(0));
      for (int i = 0; const Vec2* point = room.SpawnPointAt(i); ++i) {
        List<Vec2> way;
        battle.aStarPath->FindPath(room.Placed(door.asset->inside), *point, way);
        EXPECT_TRUE(battle.aStarPath->IsNodeWalkable(*point) && !way.empty()) << door.crossId() << ", point " << i;
      }
    }
  }
}

// Steps of a walk, a dodge and a hard blow, from all over each room to all sides.
constexpr int kShares = 8;
class WallsTest : public testing::TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(ShareOfRooms, WallsTest, testing::Range(0, kShares));

TEST_P(WallsTest, NobodyLeavesARoomThroughThem) {
  GameAssets();
  for (const RoomData& row : GetConfigDic<RoomData>()) {
    if (row.id % kShares != GetParam()) continue;
    SCOPED_TRACE("room " + std::to_string(row.id));
    const BattleSetup setup = SeededBy(1);
    Battle battle(setup, GameAssets());
    MapCreator(battle).SetupSingleRoom(row.id);
    const Room& room = *battle.map->GetBornRoom();
    battle.collisions->UpdateRoomWallBounds(room.roomId);
    const Box bounds = room.RenderBounds();
    int outside = 0;
    for (Fixed x = bounds.min.x; x < bounds.max.x; x += Fixed(5) / 4) {
      for (Fixed y = bounds.min.y; y < bounds.max.y; y += Fixed(5) / 4) {
        if (!battle.aStarPath->IsNodeWalkable({x, y}) || !battle.collisions->IsWayFree({x, y}, {x, y})) continue;
        for (int angle = 0; angle < 360; angle += 15) {
          for (const Fixed speed : {Fixed(1) / 3, Fixed(1), Fixed(4)}) {
            Vec2 place{x, y};
            for (int frame = 0; frame < 15; ++frame) {
              place = place + battle.collisions->AdjustTargetVelocityExt(place, kRight2.Turned(angle) * speed, kHalf);
            }
            outside += !bounds.Contains(place);
          }
        }
      }
    }
    EXPECT_EQ(outside, 0);
  }
}

TEST(MapCreator, SpawnPointsStandInTheOrderOfTheirNumbers) {
  BattleAssets assets = GameAssets();
  assets.spawnSets["Common/Rooms/Spawn/Yard1"].points = {{"1", {1, 0}}, {"2", {2, 0}}, {"10", {10, 0}}};
  const BattleSetup setup = SeededBy(1);
  Battle battle(setup, assets);
  MapCreator(battle).SetupSingleRoom(3);
  Room& room = *battle.map->GetBornRoom();
  room.SetupBornSpawnPoints("IL");
  EXPECT_EQ(*room.SpawnPointAt(1), (Vec2{2, 0}));
  EXPECT_EQ(*room.SpawnPointAt(2), (Vec2{10, 0}));
}

TEST(MapCreator, RoomsOfAFixedMapMayCloseARing) {
  const BattleAssets& assets = GameAssets({{"map", R"({"dataList":[{"id":7,"mapType":1,"roomNum":4,
      "exitInInfo":"1,3,OR&2,3,IL|2,3,OU&3,3,ID|3,3,OL&4,3,IR|4,3,OD&1,3,IU"}]})"}});
  const BattleSetup setup = SeededBy(1);
  Battle battle(setup, assets);
  MapCreator(battle).SetupMap(7);
  EXPECT_EQ(battle.map->GetBornRoom(), battle.map->GetRoom(1));
  EXPECT_EQ(battle.map->GetRoom(1)->GetInCrossInfo("IU")->otherRoomId, 4);
}

TEST(MapCreator, GivesOneMapToASeedAndOthersToOthers) {
  constexpr int kRandomMap = 1003;
  std::set<std::string> plans;
  for (int seed = 0; seed < 10; ++seed) {
    const std::string plan = BuildMap(kRandomMap, seed);
    EXPECT_EQ(plan, BuildMap(kRandomMap, seed));
    plans.insert(plan);
  }
  EXPECT_GT(plans.size(), 5u);
}

// Stage after stage of a run: each room apart from the last, with a way on to all rooms of the next stage.
TEST(MapCreator, AddsTheRoomsOfARunOneByOne) {
  const BattleAssets& assets = GameAssets({{"map", R"({"dataList":[{"id":7,"exitInInfo":"1,3,IL"}]})"}});
  const BattleSetup setup = SeededBy(1);
  Battle battle(setup, assets);
  MapCreator creator(battle);
  BattleRogueLayerData next;
  next.roomDatas = {RunRoom(2), RunRoom(3), RunRoom(4)};
  next.roomDatas[1].isTwiceEvent = true;

  const Room& start = creator.LoadSingleRogueMap(RunRoom(1), &next, {}, true);
  EXPECT_TRUE(start.bornRoom);
  EXPECT_FALSE(start.bossRoom);
  EXPECT_EQ(battle.map->curRoomId, 1);
  EXPECT_EQ(start.RenderBounds().min, Vec3());
  std::vector<int> ways;
  for (const RoomCross& exit : start.allOutCrossDic()) {
    if (exit.enable) ways.push_back(exit.otherRoomId);
  }
  EXPECT_EQ(ways, (std::vector{2, 4}));
  EXPECT_FALSE(std::ranges::any_of(start.allOutCrossDic(), [](const RoomCross& exit) {
    return exit.enable && exit.dir() == RoomDir::Left;  // where the players come in
  }));

  const Room& last = creator.LoadSingleRogueMap(RunRoom(2), nullptr, {48, 36}, false);
  EXPECT_FALSE(last.bornRoom);
  EXPECT_TRUE(last.bossRoom);
  EXPECT_EQ(last.RenderBounds().min, (Vec3{48, 36, 0}));
  EXPECT_TRUE(last.FindSpawnPoint("1"));
  EXPECT_EQ(battle.map->curRoomId, 1);
}

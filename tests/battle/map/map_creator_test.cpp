#include "battle/map/map_creator.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "battle/battle.h"
#include "battle/map/path/a_star_path.h"
#include "config/tables/map.h"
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
    for (int seed = 0; seed < 40; ++seed) {
      SCOPED_TRACE("map " + std::to_string(row.id) + ", seed " + std::to_string(seed));
      const BattleSetup setup = SeededBy(seed);
      Battle battle(setup, GameAssets());
      MapCreator(battle).SetupMap(row.id);
      const auto& rooms = battle.map->roomList();
      EXPECT_EQ(std::ranges::count_if(rooms, [](const auto& room) { return room->bornRoom; }), 1);
      EXPECT_EQ(std::ranges::count_if(rooms, [](const auto& room) { return room->bossRoom; }), 1);
      EXPECT_GT(rooms.size(), 1u);
      std::set<int> visited;
      Visit(*battle.map, *battle.map->GetBornRoom(), visited);
      EXPECT_EQ(visited.size(), rooms.size());
      for (const auto& room : rooms) {
        EXPECT_TRUE(room->bornRoom || room->FindSpawnPoint("1"));
      }
    }
  }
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

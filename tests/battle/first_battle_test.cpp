#include <gtest/gtest.h>

#include "battle/battle.h"
#include "battle/battle_record.h"
#include "battle/entity/components/focus_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/map/map.h"
#include "game_assets.h"

// Whole battles with the sample data, fought by a simple player: through the door, then shoot at whoever is near, and
// step back when it comes too close.
namespace {
constexpr int kMostFrames = 15 * 180;

BattleSetup SetupOf(int mapId) {
  EquipInfoData rifle;
  rifle.equipServerId = rifle.curPos = 1;
  rifle.equipId = 101010000;
  BattlePlayerData player;
  player.avatarData.tplId = 1;
  player.avatarData.level = player.avatarData.quality = 1;
  player.avatarData.equipDatas = {rifle};
  BattleSetup setup;
  setup.data.battleType = BattleType::BT_WARRIOR_PVE;
  setup.data.battleId = mapId;
  setup.data.specifyMonsterData = "1,1";
  setup.data.randFactor = 102020;
  setup.data.curPlayers = {player};
  return setup;
}

class Player {
 public:
  explicit Player(Battle& battle) : battle_(battle) {}

  std::vector<BattleInput> Play() {
    std::vector<BattleInput> inputs;
    if (battle_.frameCount() == 0) return {{.kind = InputKind::kStart}};
    if (battle_.frameCount() == 2) return {{.kind = InputKind::kStickEnter}, {.kind = InputKind::kFireDown}};
    const auto* hero = static_cast<const Hero*>(battle_.entities->GetEntityByID(battle_.entities->HeroEntityIds()[0]));
    if (!hero) return inputs;
    inputs.push_back({.kind = InputKind::kStickMove, .direction = Way(*hero)});
    return inputs;
  }

 private:
  Vec2 Way(const Hero& hero) const {
    const Vec2 place = hero.GetPosition();
    List<IEntity*> foes;
    battle_.entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, foes);
    if (!foes.empty()) {
      const Vec2 away = place - foes[0]->GetPosition();
      const Vec2 centre = battle_.map->GetCurRoom()->RenderBounds().Center().Flat();
      return Distance(place, centre) > 4 ? centre - place : away.Turned(70);
    }
    const Room* room = battle_.map->GetCurRoom();
    for (const RoomCross& door : room->allOutCrossDic()) {
      if (door.enable) return room->Placed(door.asset->point) - place + kRight2;
    }
    return kRight2;
  }

  Battle& battle_;
};

struct Course {
  BattleRecord record;
  std::vector<std::uint64_t> hashes;
  bool isOver, isWin;
};

Course Fight(int mapId) {
  Course course;
  course.record.setup = SetupOf(mapId);
  Battle battle(course.record.setup, GameAssets());
  Player player(battle);
  while (!battle.IsOver() && battle.frameCount() < kMostFrames) {
    const auto inputs = player.Play();
    course.record.Add(inputs);
    battle.Step(inputs);
    course.hashes.push_back(battle.StateHash());
  }
  course.isOver = battle.IsOver();
  course.isWin = battle.result.hasWin;
  return course;
}

std::vector<std::uint64_t> FightAgain(const BattleRecord& record) {
  Battle battle(record.setup, GameAssets());
  std::vector<std::uint64_t> hashes;
  for (int step = 0; step < record.steps; ++step) {
    battle.Step(record.Inputs(step));
    hashes.push_back(battle.StateHash());
  }
  return hashes;
}
}  // namespace

TEST(FirstBattle, IsWonAndComesOutTheSameAgain) {
  GameAssets();
  const Course course = Fight(1);
  EXPECT_TRUE(course.isOver);
  EXPECT_TRUE(course.isWin);
  EXPECT_EQ(course.hashes, FightAgain(ReadBattleRecord(WriteBattleRecord(course.record))));
}

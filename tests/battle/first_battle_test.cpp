#include <gtest/gtest.h>

#include "battle/battle.h"
#include "battle/careful_player.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/bullet_bank_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/weapon/weapon.h"
#include "recorded_battle.h"

// Whole battles with the sample data, fought by a simple player.
namespace {
constexpr int kMostFrames = 15 * 180;
constexpr int kBossMap = 1004;  // may be too much for a beginner

BattleSetup SetupOf(int mapId, int seed = 102020) {
  BattleSetup setup;
  setup.data.battleType = BattleType::BT_WARRIOR_PVE;
  setup.data.battleId = mapId;
  setup.data.specifyMonsterData = "1,1";
  setup.data.randFactor = seed;
  setup.data.curPlayers = {Beginner()};
  return setup;
}

struct Course {
  BattleRecord record;
  std::vector<std::uint64_t> hashes;
  bool isOver, isWin;
};

Course Fight(int mapId, int seed = 102020) {
  Course course;
  course.record.setup = SetupOf(mapId, seed);
  Battle battle(course.record.setup, GameAssets());
  CarefulPlayer player(battle);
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

TEST(FirstBattle, BeginsWithTheHealthThatTheGearGives) {
  const BattleAssets& assets = GameAssets({{"equipQuality", R"({"dataList":[
      {"id":1,"attributeQuality":1,"qualityLevel":1,"hpBase":500}]})"}});
  Battle battle(SetupOf(1), assets);
  const auto* hero = battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0])->AsAvatar();
  const auto maximum = hero->attrMgr->GetAttrValue(AttrType::AT_HP);
  EXPECT_GT(maximum, 500);
  EXPECT_EQ(hero->healthMgr->curMaxHp(), maximum);
  EXPECT_EQ(hero->healthMgr->curAvatarHp(), hero->healthMgr->curMaxHp());
}

TEST(FirstBattle, IsWonAndComesOutTheSameAgain) {
  GameAssets();
  for (const int mapId : {1, 1002, kBossMap}) {
    SCOPED_TRACE("map " + std::to_string(mapId));
    const Course course = Fight(mapId);
    EXPECT_TRUE(course.isOver);
    EXPECT_TRUE(course.isWin || mapId == kBossMap);
    EXPECT_EQ(course.hashes, FightAgain(ReadBattleRecord(WriteBattleRecord(course.record))));
  }
}

// The first goes to the boss at once, the others lose their way in a side room.
TEST(FirstBattle, IsWonOnMapsThatAreDrawn) {
  for (const int seed : {102020, 105905, 106682}) EXPECT_TRUE(Fight(1003, seed).isWin) << seed;
}

// He lets such a weapon go to fire it, and has to press the trigger of the one that follows.
TEST(FirstBattle, GoesOnBehindTheLastShotOfAWeaponThatCharges) {
  constexpr int kEyeOfNight = 101036001;
  BattlePlayerData player = Beginner();
  player.avatarData.equipDatas[0].equipId = kEyeOfNight;
  Battle battle(TrainingOf(player), GameAssets());
  CarefulPlayer careful(battle);
  const auto run = [&](int seconds) {
    for (int i = 0; i < seconds * 15; ++i) battle.Step(careful.Play());
  };
  run(1);
  Avatar& hero = *battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0])->AsAvatar();
  const Weapon* charging = hero.weaponMgr->GetActiveWeapon();
  const auto color = BulletColorType::weaponBulletColor_Purple;
  hero.bulletBankMgr->UpdateBulletsByType(color, -hero.bulletBankMgr->GetBulletNumByType(color));
  run(60);
  const Weapon* last = hero.weaponMgr->GetActiveWeapon();
  EXPECT_NE(last, charging);
  EXPECT_NE(last->phase(), Phase::kNone) << "he stands there with the trigger up";
}

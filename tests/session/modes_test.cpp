#include <gtest/gtest.h>

#include "battle/battle.h"
#include "battle/careful_player.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/entity/monster.h"
#include "battle/flow/battle_logic.h"
#include "battle/mode/run/theme_race_battle_logic.h"
#include "battle/mode/stage_strength.h"
#include "battle/skill/base_skill.h"
#include "recorded_battle.h"
#include "session/test_stage.h"

// Each type of battle, fought with the sample data from the row that names its stage.
namespace {
BattleSetup SetupOf(std::string_view stage) {
  BattleSetup setup;
  setup.data = TestStage(stage);
  setup.data.randFactor = 102020;
  setup.data.curPlayers = {Beginner()};
  return setup;
}

void Step(Battle& battle, int frames) {
  for (; frames > 0; --frames) battle.Step();
}

// A battle that has begun, and what ends it.
class Modes : public testing::Test {
 protected:
  Modes() { GameAssets(); }
  void Begin(BattleSetup setup) {
    battle.emplace(setup, GameAssets(tables));
    const BattleInput start{.kind = InputKind::kStart};
    battle->Step({&start, 1});
    Step(*battle, 3);
  }
  void End(bool isWin) {
    battle->bus.Send(RoomFlowMsg{.id = isWin ? MessageId::kGameOver : MessageId::kGameFailedOver});
    Step(*battle, 2);
    ASSERT_TRUE(battle->IsOver());
  }
  Monster& AddMonster(int tplId) {
    AvatarData data;
    data.tplId = tplId;
    data.level = data.quality = 1;
    auto& monster = static_cast<Monster&>(*battle->entities->CreateMonster(data, {}));
    battle->battleLogic->SetupMonsterMapBuffs(monster);
    return monster;
  }

  std::map<std::string, std::string, std::less<>> tables;
  std::optional<Battle> battle;
};
}  // namespace

TEST_F(Modes, AreFoughtToTheirEndAndComeOutTheSameAgain) {
  struct Case {
    std::string_view stage;
    std::uint64_t hash;  // that every build must reproduce
  };
  constexpr Case kCases[] = {
      {"2:1001", 17577436111489506696u},      {"3:1002", 2750966507568379506u}, {"5:1", 4506037304698634650u},
      {"7:1", 1696807511417892452u},          {"9:1", 1280755427809941018u},    {"10:1", 2737031831365643287u},
      {"11:308010001", 5628479381935113871u}, {"13:1", 8166235758748012856u},   {"14:1", 14244321585363666884u},
      {"15:1", 8499919048937675055u},         {"16:2", 2446144764301804874u}};
  for (const Case& c : kCases) {
    SCOPED_TRACE(c.stage);
    RecordedBattle fought(SetupOf(c.stage));
    CarefulPlayer player(fought.battle);
    fought.Fight([&] { return player.Play(); }, 300);
    EXPECT_TRUE(fought.battle.IsOver());
    EXPECT_EQ(fought.battle.StateHash(), c.hash);
    EXPECT_EQ(fought.HashOfReplay(), c.hash);
  }
}

TEST_F(Modes, ATeamMeetsStrongerMonstersByItsSize) {
  tables["randomBeaconMain"] = R"({"dataList":[{"id":1,"mapId":1001,"monsterAbility":"1,2,3","monsterFix":"1,1,0",
      "coopSwitch":1,"coopFix":"&2,2,0&3,3,0"}]})";
  tables["keyTrial"] = R"({"dataList":[{"id":1,"groupId":1,"sort":1,"mapId":1001,"coopSwitch":1,"coopFix":"&4,4,0"},
      {"id":2,"groupId":1,"sort":2,"mapId":1001,"coopFix":"&4,4,0"}]})";
  GameAssets(tables);
  struct Case {
    std::string_view stage;
    int players;
    std::string_view fix;
  };
  for (const Case& c : {Case{"11:1", 1, "1,1,0"},
                        {"11:1", 2, "1,1,0&2,2,0"},
                        {"11:1", 3, "1,1,0&3,3,0"},
                        {"7:1", 1, ""},
                        {"7:1", 2, "4,4,0"},
                        {"7:2", 2, ""}}) {
    BattleSetup setup = SetupOf(c.stage);
    setup.isTeam = c.players > 1;
    setup.data.curPlayers.resize(c.players, setup.data.curPlayers[0]);
    Begin(setup);
    EXPECT_EQ(battle->battleLogic->GetMonsterAbility().second, c.fix) << c.stage << " with " << c.players;
  }
}

TEST_F(Modes, TheBossKeepsTheWoundsOfEarlierFights) {
  BattleSetup setup = SetupOf("14:1");
  setup.data.worldBoss.hpPercent = 400;
  Begin(setup);
  End(false);
  EXPECT_EQ(battle->result.bossHp, 400) << "nobody met it";

  Begin(setup);
  Monster& boss = AddMonster(1011);
  battle->bus.Send(RoomFlowMsg{.id = MessageId::kBossShow});
  EXPECT_TRUE(battle->counters.inShowBossTime);
  EXPECT_EQ(boss.healthMgr->GetHpRate(), 1000);
  battle->bus.Send(RoomFlowMsg{.id = MessageId::kBossShowEnd});
  EXPECT_NEAR(boss.healthMgr->GetHpRate(), 400, 1);
  boss.healthMgr->SetupHpByRate(150);
  End(false);
  EXPECT_NEAR(battle->result.bossHp, 150, 1);
}

TEST_F(Modes, TheArenaCountsWhatIsLeftOfItsTime) {
  tables["battleArenaStage"] = R"({"dataList":[{"id":1,"mapId":1001,"battleTime":10,"basicScore":100,
      "timeArg":"3,1|8,2|10,-1|20,4"}]})";
  tables["battleArenaMapFix"] = R"({"dataList":[{"id":1,"scoreRate":0.1},{"id":2,"scoreRate":0.4}]})";
  GameAssets(tables);
  BattleSetup setup = SetupOf("13:1");
  setup.data.arena.mapFixTplIds = {1, 2};
  Begin(setup);
  EXPECT_EQ(battle->battleLogic->GetBattleLiveTime(), 600) << "a rate below 0 is that of the last entry";
  const RoomFlowMsg start{.id = MessageId::kRoomStartSpawnLogic};
  battle->bus.Send(start);
  Step(*battle, 15 * 4);
  EXPECT_EQ(battle->battleLogic->GetBattleLiveTime(), 180) << "1.5 * 2 * 60";
  End(true);
  EXPECT_GT(battle->result.arenaScore, 0);
  EXPECT_EQ(battle->battleLogic->GetBattleLiveTime(), battle->result.arenaScore);

  Begin(setup);
  battle->bus.Send(start);
  Step(*battle, 15 * 8);
  battle->bus.Send(start);  // each room has the whole time
  Step(*battle, 15 * 10);
  EXPECT_FALSE(battle->IsOver());
  Step(*battle, 3);
  EXPECT_TRUE(battle->IsOver() && !battle->result.hasWin);
  EXPECT_EQ(battle->result.arenaScore, 0);
}

TEST_F(Modes, ARaceGoesThroughItsLayersAndOnlyItsFightsTakeTime) {
  BattleSetup setup = SetupOf("1001");
  setup.data.battleType = BattleType::BT_THEME_RACE;
  setup.data.race.secondsLeft = 60;
  setup.data.race.layerIndex = 1;
  setup.data.race.layers = {{.layerSort = 1, .tplId = 1, .mapId = 2001, .roomId = 1, .eventSupIds = {1}},
                            {.layerSort = 2, .tplId = 2, .mapId = 2021, .roomId = 2, .eventSupIds = {}}};
  Begin(setup);
  const auto& race = dynamic_cast<const ThemeRaceBattleLogic&>(*battle->battleLogic);
  const auto answer = [this](const RaceAnswer& said) {
    const BattleInput input{.kind = InputKind::kChoice, .text = WriteJson(said)};
    battle->Step({&input, 1});
  };
  const auto pointOf = [&](RogueActionType type) {
    const auto& points = race.actionPoints().All();
    const auto point = std::ranges::find(points, type, &ActionPoint::type);
    return point == points.end() ? nullptr : &*point;
  };
  Hero& hero = static_cast<Hero&>(*battle->entities->GetEntityByID(battle->entities->HeroEntityIds().front()));
  Step(*battle, 20);
  battle->bus.Send(RoomFlowMsg{.id = MessageId::kRoomStartSpawnLogic});
  Step(*battle, 15 * 10);
  hero.healthMgr->SetupHpByRate(500);
  battle->bus.Send(RoomFlowMsg{.id = MessageId::kRoomEnd, .text = "1"});
  Step(*battle, 15 * 10);
  EXPECT_EQ(race.GetBattleLiveTime(), 50);
  ASSERT_TRUE(pointOf(RogueActionType::RAT_THEME_RACE));
  EXPECT_FALSE(pointOf(RogueActionType::RAT_ENTERROOM_ACTION)) << "first the box";

  const ThemeRaceBagItem weapon{ThemeRaceSupplyType::TRST_WEAPON, {1}, {3}};
  constexpr int kWildfire = 3371;
  const ThemeRaceBagItem skill{ThemeRaceSupplyType::TRST_OTHER_SPELL, {}, {kWildfire}};
  answer({.step = RaceAnswer::Step::kSupplies, .items = {weapon, skill}, .supplies = {}});
  EXPECT_TRUE(hero.weaponMgr->GetWeaponByItemId(101036001));
  EXPECT_EQ(hero.weaponMgr->GetWeaponDatas().size(), 1u) << "the old one is gone";
  EXPECT_NEAR(hero.healthMgr->GetHpRate(), 500, 2);
  EXPECT_TRUE(std::ranges::count(hero.spellMgr->GetSkills(), kWildfire,
                                 [](const auto& known) { return known->GetBaseLogicId(); }));

  const ActionPoint* portal = pointOf(RogueActionType::RAT_ENTERROOM_ACTION);
  ASSERT_TRUE(portal);
  hero.SetupPosition(portal->position, true);
  const BattleInput enter{.kind = InputKind::kAction, .id = portal->id};
  battle->Step({&enter, 1});
  Step(*battle, 40);
  ASSERT_TRUE(race.passage() && race.passage()->isBuilt);
  answer({.step = RaceAnswer::Step::kNextLayer, .items = {}, .supplies = {}});
  EXPECT_EQ(CurLayer(battle->data.race)->mapId, 2021);
  End(true);
  EXPECT_TRUE(battle->result.hasWin);
  EXPECT_NEAR(battle->result.leftSeconds, 50, 1);
  BattleRemainHpAvatarData left;
  ASSERT_TRUE(ReadJson(battle->result.heroRemains, left));
  EXPECT_NEAR(left.hpRate, 500, 2);

  Begin(setup);
  battle->bus.Send(RoomFlowMsg{.id = MessageId::kRoomStartSpawnLogic});
  Step(*battle, 15 * 62);
  ASSERT_TRUE(battle->IsOver());
  EXPECT_EQ(battle->battleLogic->GetBattleLiveTime(), 0);
  EXPECT_EQ(battle->result.leftSeconds, 60) << "a fight that ran out of time doesn't count";
}

TEST_F(Modes, AGuildsFightBringsTheNumberDownByItsKind) {
  tables["guildStageGroup"] =
      R"({"dataList":[{"id":2,"mapId":1001,"type":2},{"id":3,"mapId":1001,"type":3,"typeParam":"5"},
      {"id":4,"mapId":1001,"type":4},{"id":5,"mapId":1001,"type":5,"typeParam":"100|3,50|10"}]})";
  GameAssets(tables);
  struct Case {
    std::string_view stage;
    bool isWin;
    int hits, points, left;
  };
  for (const Case& c : {Case{"16:2", false, 0, 0, 990},
                        {"16:3", true, 0, 0, 1000},
                        {"16:4", false, 0, 300, 700},
                        {"16:4", true, 0, 5000, 0},
                        {"16:5", true, 2, 0, 900},
                        {"16:5", true, 7, 0, 950},
                        {"16:5", true, 12, 0, 950},
                        {"16:5", false, 2, 0, 1000}}) {
    Begin(SetupOf(c.stage));
    Monster& monster = AddMonster(1001);
    monster.killerId = 0;
    battle->bus.Send(AvatarDeadMsg{&monster});
    battle->counters.curHitCount = c.hits;
    battle->counters.specialScore = c.points;
    End(c.isWin);
    EXPECT_EQ(battle->result.guildProgress, c.left) << c.stage << ", " << c.hits << " hits, " << c.points << " points";
  }
}

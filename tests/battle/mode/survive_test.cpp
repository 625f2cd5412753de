#include <gtest/gtest.h>

#include <optional>

#include "battle/battle.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/map/map.h"
#include "battle/mode/survive/survive_rogue_battle_logic.h"
#include "battle/weapon/weapon.h"
#include "config/enums/trialtype.h"
#include "recorded_battle.h"

namespace {
constexpr std::uint64_t kRecordedHash = 3265415888246477528u;

BattleSetup SetupOf(int seed) {
  BattlePlayerData player = Beginner();
  player.userId = 1;
  BattleSetup setup;
  setup.data.battleType = BattleType::BT_SURVIVE_ROGUE;
  setup.data.battleId = 1;
  setup.data.trialType = int(TrialType::Survive_Rogue);
  setup.data.trialTplId = setup.data.trialGradeId = 1;
  setup.data.randFactor = seed;
  setup.data.curPlayers = {player};
  return setup;
}

class SurviveRun : public testing::Test {
 protected:
  using Tables = std::map<std::string, std::string, std::less<>>;
  // Of the sample data, with a stage and a time line of its own.
  void Begin(std::string_view timeLine, std::string_view stage = "", Tables more = {}) {
    more["timeLineGroup"] = Format(R"({"dataList":[{"id":1,"groupId":1,{0}}]})", timeLine);
    more["surviveRogueSub"] = Format(
        R"({"dataList":[{"id":1,"groupId":1,"grade":1,"timeLineGroup":1,"winTime":60,"failMonster":30,
            "lvUpEvent":"1,1","commonBuffGroup":1,"weaponBuffGroup":1{0}}]})",
        stage);
    battle.emplace(SetupOf(7), GameAssets(more));
    Input({.kind = InputKind::kStart});
    Step(2);
  }
  void Input(const BattleInput& input) { battle->Step({&input, 1}); }
  void Step(int frames) {
    for (; frames > 0; --frames) battle->Step();
  }
  const SurviveRogueBattleLogic& Run() const {
    return static_cast<const SurviveRogueBattleLogic&>(*battle->battleLogic);
  }
  Hero& Player() { return static_cast<Hero&>(*battle->entities->GetEntityByID(battle->entities->HeroEntityIds()[0])); }
  List<IEntity*> Monsters() {
    List<IEntity*> monsters;
    battle->entities->GetLiveEntitiesOfCamp(EntityType::ET_MONSTER, monsters);
    return monsters;
  }
  void DropExp(int amount) { battle->map->drops.Add(kGem, Player().GetPosition(), amount); }
  void DropEvent(int row) { battle->map->drops.Add(kBox, Player().GetPosition(), row); }

  static constexpr std::string_view kGem = "Common/Effect/RougeMapEffect/ExpEffect01",
                                    kBox = "Common/Effect/RougeMapEffect/Drop_Box01";
  std::optional<Battle> battle;
};

TEST_F(SurviveRun, MonstersComeByTheTimeLineAndHuntTheHero) {
  Begin(R"("frequencyMonster":"30,1001,2,8","timeMonster":"3,1010,1,9","marginalMonster":"3,1003,1,7")");
  EXPECT_EQ(Run().spawns().MonsterCount(), 3);  // two at once, and one for there are less than three
  Step(30);
  EXPECT_EQ(Run().spawns().MonsterCount(), 5);
  Step(16);
  EXPECT_EQ(Monsters().size(), 6u);  // the strong one minds its own business
  for (const IEntity* monster : Monsters()) EXPECT_LT(Distance(monster->GetPosition(), Player().GetPosition()), 10);

  // Whoever stays behind is put near the hero again.
  Player().SetupPosition({100, 100}, true);
  Step(1);
  for (const IEntity* monster : Monsters()) {
    const bool hunts = monster->AsAvatar()->avatarData.tplId != 1010;
    EXPECT_EQ(Distance(monster->GetPosition(), {100, 100}) < 16, hunts);
  }
}

TEST_F(SurviveRun, IsWonInTimeAndLostToTooMany) {
  Begin(R"("frequencyMonster":"0,1001,1,20")", R"(,"winTime":2)");
  Player().healthMgr->lockHpState = true;
  Step(28);
  EXPECT_FALSE(battle->IsOver());
  Step(2);
  EXPECT_TRUE(battle->IsOver() && battle->result.hasWin);
  EXPECT_EQ(Run().GetBattleLiveTime(), 2);
  EXPECT_EQ(Run().overrunBy(), 0);

  Begin(R"("frequencyMonster":"0,1001,5,20")", R"(,"failMonster":5)");
  Step(1);
  EXPECT_TRUE(battle->IsOver() && !battle->result.hasWin);
  EXPECT_EQ(Run().overrunBy(), 5);
}

TEST_F(SurviveRun, ExperienceRaisesTheLevelAndBringsAChoice) {
  Begin(R"("timeLine":0)", "",
        {{"surviveRogueLv", R"({"dataList":[{"id":1,"exp":10},{"id":2,"exp":20},{"id":3,"exp":30}]})"}});
  DropExp(35);
  Step(3);
  EXPECT_EQ(Run().levels().level(), 3);
  EXPECT_EQ(Run().levels().exp(), 5);
  EXPECT_EQ(Run().levels().needExp(), 30);
  EXPECT_FALSE(Run().events().choice());
  Step(10);
  const SurviveChoice* choice = Run().events().choice();
  ASSERT_TRUE(choice);
  EXPECT_EQ(choice->buffIds.size(), 3u);

  // The battle stands until the answer, whatever the pause menu says.
  const int frame = battle->frameCount(), buff = choice->buffIds[1];
  Input({.kind = InputKind::kPause, .flag = true});
  Input({.kind = InputKind::kPause, .flag = false});
  Step(5);
  EXPECT_EQ(battle->frameCount(), frame);
  Input({.kind = InputKind::kChoice, .id = buff});
  Step(1);
  EXPECT_GT(battle->frameCount(), frame);
  EXPECT_EQ(Run().events().GetModeBuffIds(), List<int>{buff});
}

TEST_F(SurviveRun, ALevelUpDrawsAmongTheChoicesThatAreLeft) {
  Begin(R"("timeLine":0)", R"(,"lvUpEvent":"1,0")",
        {{"surviveRogueLv", R"({"dataList":[{"id":1,"exp":10},{"id":2,"exp":10},{"id":3,"exp":10}]})"},
         {"surviveRogueEvent", R"({"dataList":[{"id":1,"groupId":1,"sort":1,"eventType":1,"param":"1","ratio":1000},
                                               {"id":2,"groupId":1,"sort":2,"eventType":2,"ratio":1}]})"},
         {"surviveRandomBuff", R"({"dataList":[{"id":1,"groupId":1,"buffType":1,"buffId":8801,"ratio":1}]})"}});
  for (const BuffSelectType kind : {BuffSelectType::BST_SRogueBuff, BuffSelectType::BST_SRogueWeaponHammer}) {
    DropExp(10);
    Step(15);
    const SurviveChoice* choice = Run().events().choice();
    ASSERT_TRUE(choice);
    EXPECT_EQ(choice->kind, kind);
    Input({.kind = InputKind::kChoice, .id = choice->buffIds[0]});
    Step(1);
  }
}

TEST_F(SurviveRun, ChosenBuffsStayWithARevivedHero) {
  Begin(R"("timeLine":0)", "",
        {{"surviveRandomBuff", R"({"dataList":[{"id":1,"groupId":1,"buffType":1,"buffId":8801,"ratio":1}]})"}});
  const auto attack = [this] { return Player().attrMgr->GetAttrValue(AttrType::AT_ATK_MAX); };
  const auto before = attack();
  DropEvent(1);
  Step(20);
  Input({.kind = InputKind::kChoice, .id = 8801});
  Step(8);
  const auto raised = attack();
  EXPECT_GT(raised, before);
  Player().healthMgr->ClearHp();
  Player().RunDeadLogic();
  Step(2);
  Input({.kind = InputKind::kRevive, .id = 1, .flag = true});
  Step(8);
  EXPECT_EQ(attack(), raised);
}

TEST_F(SurviveRun, BoxesFreezeBombAndCollect) {
  Begin(R"("frequencyMonster":"0,1001,4,5")", "",
        {{"surviveRogueEvent", R"({"dataList":[{"id":1,"groupId":1,"sort":1,"eventType":4,"param":"9,4"},
            {"id":2,"groupId":1,"sort":2,"eventType":5,"param":"9|1"},{"id":3,"groupId":1,"sort":3,"eventType":3}]})"},
         {"surviveRogueLv", R"({"dataList":[{"id":1,"exp":100}]})"}});
  Player().healthMgr->lockHpState = true;
  DropEvent(1);
  Step(20);
  const Counted<IEntity> monster = Monsters()[0];
  const Vec2 place = monster->GetPosition();
  Step(20);
  EXPECT_EQ(monster->GetPosition(), place);
  DropEvent(2);  // waits until the freeze is over
  Step(25);
  EXPECT_EQ(Monsters().size(), 4u);
  Step(20);
  EXPECT_TRUE(Monsters().empty());

  battle->map->drops.Add(kGem, {12, 0}, 1);
  Step(20);
  EXPECT_EQ(battle->map->drops.items().size(), 1u);
  DropEvent(3);
  Step(50);
  EXPECT_TRUE(battle->map->drops.items().empty());
  EXPECT_EQ(Run().levels().exp(), 5);
}

TEST_F(SurviveRun, AWallClosesInAndHurtsWhoIsOutside) {
  Begin(R"("timeBlock":"3,20,10,20,4")");
  Step(3);
  ASSERT_TRUE(Run().spawns().blockArea());
  Step(20);
  EXPECT_EQ(Run().spawns().blockArea()->Size().x, 10);
  const auto health = Player().healthMgr->curAvatarHp();
  Player().SetupPosition({8, 0}, true);
  Step(30);
  EXPECT_EQ(Player().healthMgr->curAvatarHp(), health - health * 50 / 1000);
  Step(30);
  EXPECT_FALSE(Run().spawns().blockArea());
}

// Runs after what lies about, or else in circles, keeps the finger on the trigger, takes the first of what is offered,
// and comes back if he falls.
std::vector<BattleInput> Play(const Battle& battle) {
  const auto& run = static_cast<const SurviveRogueBattleLogic&>(*battle.battleLogic);
  if (const SurviveChoice* choice = run.events().choice()) {
    return {{.kind = InputKind::kChoice, .id = choice->buffIds.front()}};
  }
  if (battle.frameCount() == 0) return {{.kind = InputKind::kStart}};
  if (battle.frameCount() == 2) return {{.kind = InputKind::kStickEnter}, {.kind = InputKind::kFireDown}};
  const IEntity* hero = battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0]);
  const auto& items = battle.map->drops.items();
  if (!hero) return {{.kind = InputKind::kRevive, .id = 1, .flag = true}};
  Vec2 way = kRight2.Turned(battle.frameCount() * 2);
  if (battle.frameCount() / 60 % 2 == 0 && !items.empty()) way = items.front().position - hero->GetPosition();
  return {{.kind = InputKind::kStickMove, .direction = way}};
}

// The sample run, fought once, comes out the same in every build; the hash changes only with the rules of the game.
TEST(SurviveRecord, ComesOutTheSameInEveryBuild) {
  RecordedBattle fought(SetupOf(7));
  fought.Fight([&] { return Play(fought.battle); }, 600);
  EXPECT_TRUE(fought.battle.IsOver());
  EXPECT_EQ(fought.battle.StateHash(), kRecordedHash);
  EXPECT_EQ(fought.HashOfReplay(), kRecordedHash);
}
}  // namespace

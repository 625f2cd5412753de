#include "base/graph_actions.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/monster.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/graph/actions.h"
#include "battle/graph/battle_graph.h"
#include "battle/map/map.h"
#include "battle/map/path/a_star_path.h"
#include "battle/skill/base_skill.h"
#include "battle_world.h"
#include "config/tables/games.h"
#include "config/tables/monster.h"
#include "config/tables/trainingmonster.h"
#include "game_assets.h"

namespace {
using Ints = std::vector<int>;
using Texts = std::vector<std::string>;

// A monster of 2 units a second at the origin, and what graphs make it do. It has the skills 12, which takes 10 frames
// and then cools down, and 13, which is passive. In the JSON of these tests ' stands for ".
class AiTest : public BattleWorld {
 protected:
  AiTest()
      : BattleWorld({}, {{"spell", R"({"dataList":[{"id":12,"json":"Bite","attackRate":700},
            {"id":13,"json":"Skin"},{"id":14,"json":"Howl"}]})"}}) {
    assets.documents["Bite"] = R"({"spellCd":60,"spellCastRange":3,"spellAnimator":{"spellAnimator_TotalFrame":20}})";
    assets.documents["Skin"] = R"({"spllIsPassive":"spllIsPassive_True","spellCd":60})";
    assets.documents["Howl"] = R"({"spellAnimator":{}})";
    battle.aStarPath->ScanAStarMap(1, Box::Around({}, {40, 40, 0}), {});
    battle.aStarPath->InitWithSaveDatas(1);
    Step(20);  // no path before
  }

  // Enters a state with these actions; the graph's variables are named in `vars`.
  void Enter(std::string_view vars, std::string_view actions) {
    std::string text = Format(
        "{'vars':{{0}},'start':'Do','states':{'Do':{'do':[{1}],'on':{'FINISHED':'Done',"
        "'near':'Near','far':'Far','equal':'Equal'}},'Done':{},'Near':{},'Far':{},'Equal':{}}}",
        vars, actions);
    std::replace(text.begin(), text.end(), '\'', '"');
    const std::array tables{CommonGraphActions(), MovementActions(), SpellActions()};
    machine = nullptr;
    graph = std::make_unique<StateGraph>(text, tables);
    machine = std::make_unique<StateMachine>(*graph, host, ObjectOf(&monster));
    machine->Start();
    machine->Step();
  }
  template <class T>
  T Get(std::string_view variable) const {
    return std::get<T>(*machine->Variable(variable));
  }
  // Steps the graph until it leads on; answers the frames that took.
  int FramesToEnd(int most = 300) {
    int frames = 0;
    for (; frames < most && machine->State() == "Do"; ++frames) {
      Step();
      machine->Step();
    }
    return frames;
  }

  Monster& monster = AddMonster({}, 5);
  BattleGraphHost host{battle};
  std::unique_ptr<StateGraph> graph;
  std::unique_ptr<StateMachine> machine;
};
}  // namespace

TEST_F(AiTest, MovesToAPlaceAndStandsThere) {
  Enter("'there':false", "['AIMoveState',{'trackPosition':true,'targetPos':[3,0],'isMoveEndResult':'$there'}]");
  Step(5);
  EXPECT_FALSE(Get<bool>("there"));
  EXPECT_LT(FramesToEnd(), 30);
  EXPECT_TRUE(Get<bool>("there"));
  EXPECT_LE(Distance(monster.GetPosition(), {3, 0}), kHalf);
}

TEST_F(AiTest, FollowsItsTargetUntilItIsNearEnough) {
  AddHero({6, 0});
  Step();  // it looks around
  Enter("'seen':false,'foe':{'object':null}",
        "['CheckWarnRangeAction',{'storeValue':'$seen'}],['GetMoveTargetAction',{'storeResult':'$foe'}],"
        "['AIMoveState',{'targetTrans':'$foe','endDistance':2}]");
  EXPECT_TRUE(Get<bool>("seen"));
  EXPECT_LT(FramesToEnd(), 100);
  const Fixed distance = Distance(monster.GetPosition(), {6, 0});
  EXPECT_LE(distance, 2);
  EXPECT_GT(distance, 1);
}

TEST_F(AiTest, GoesOnBehindAWallUntilItCanHitItsTarget) {
  RoomAsset asset;
  asset.render = Box::Around({}, {20, 20, 0});
  asset.walls = {Box::Around({2, 0, 0}, {1, 4, 0})};
  Room room(battle, 1, 1, asset, true);
  battle.collisions->AddRoomWallBounds(room);
  battle.collisions->UpdateRoomWallBounds(1);
  battle.aStarPath->ScanAStarMap(1, asset.render, asset.walls);
  battle.aStarPath->InitWithSaveDatas(1);
  AddHero({4, 0});
  Step();
  Enter("'foe':{'object':null}",
        "['GetMoveTargetAction',{'storeResult':'$foe'}],"
        "['AIMoveToAimState',{'targetTrans':'$foe','aimDistance':6,'aimEvent':'near'}]");
  EXPECT_GT(FramesToEnd(), 10);
  EXPECT_EQ(machine->State(), "Near");
  EXPECT_TRUE(battle.collisions->IsWayFree(monster.GetPosition(), {4, 0}));
  battle.collisions->CleanRoomBounds();
}

TEST_F(AiTest, AMoveWithoutAnywhereToGoEndsAtOnce) {
  const std::string_view nobody = "['AIMoveState',{'isMoveEndResult':'$there'}]";
  Enter("'there':false", nobody);
  EXPECT_TRUE(Get<bool>("there"));
  monster.inControl.Set(true);
  Enter("'there':false", "['AIMoveState',{'trackPosition':true,'targetPos':[3,0],'isMoveEndResult':'$there'}]");
  EXPECT_LE(FramesToEnd(), 2);
  EXPECT_EQ(monster.GetPosition(), Vec2());
}

TEST_F(AiTest, AMoveWithWatchfulEyesEndsNearSomebody) {
  AddHero({6, 0});
  Step();
  Enter("'there':false", "['AIMoveTargetState',{'trackPosition':true,'targetPos':[6,0],'checkDistance':4}]");
  FramesToEnd();
  EXPECT_LT(monster.GetPosition().x, 3);
  EXPECT_GT(monster.GetPosition().x, 1);
}

TEST_F(AiTest, ComparesDistances) {
  struct Case {
    std::string_view fields, state;
  };
  const Case cases[] = {
      {"'targetPos':[3,4],'checkDis':6", "Near"},
      {"'targetPos':[3,4],'checkDis':4", "Far"},
      {"'targetPos':[3,4],'checkDis':5", "Equal"},
      {"'targetPos':[0,0],'checkDis':5", "Equal"},  // nobody there
      {"'targetPos':[3,4],'compareArray':true,'arrCompareDis':[6.0,8.0,9.0]", "Near"},
      {"'targetPos':[3,4],'compareArray':true,'arrCompareDis':[4.0,8.0,9.0]", "Equal"},
      {"'targetPos':[3,4],'compareArray':true,'arrCompareDis':[2.0,4.0,9.0]", "Far"},
  };
  for (const auto& [fields, state] : cases) {
    Enter("", Format("['CompareDistanceAction',{{0},'sendEventNear':'near','sendEventFar':'far',"
                     "'sendEventEqual':'equal'}]",
                     fields));
    machine->Step();
    EXPECT_EQ(machine->State(), state) << fields;
  }
}

TEST_F(AiTest, RunsAwayFromItsTarget) {
  Hero& hero = AddHero({2, 0});
  Step();
  for (int i = 0; i < 20; ++i) {
    Enter("'foe':{'object':null},'place':{'vector':[0,0]}",
          "['GetMoveTargetAction',{'storeResult':'$foe'}],"
          "['GetRunawayPosAction',{'targetTrans':'$foe','storageResult':'$place'}]");
    const Vec2 place = Get<Vec2>("place");
    EXPECT_LT(Abs(Distance(place, monster.GetPosition()) - 3), Fixed(0.001));
    EXPECT_LE(Angle(place, -hero.GetPosition()), 76);
  }
}

TEST_F(AiTest, KnowsItsSkills) {
  Enter("'spells':{'ints':[]},'stages':{'texts':[]},'shielded':[5,6,7],'bare':[5,6,7]",
        "['FetchSpellAction',{'storeArray':'$spells'}],['GetShieldSpellDataAction',{'stageShieldArray':'$stages'}],"
        "['SetupShieldSpellAction',{'curShieldType':2,'stageShieldArray':'$stages','castSpellIds':'$shielded'}],"
        "['SetupShieldSpellAction',{'curShieldType':0,'stageShieldArray':'$stages','castSpellIds':'$bare'}]");
  EXPECT_EQ(Get<Ints>("spells"), Ints({12, 13}));
  EXPECT_EQ(Get<Texts>("stages"), Texts({"2|5", "9|6"}));
  EXPECT_EQ(Get<Ints>("shielded"), Ints({7, 5, 6}));
  EXPECT_EQ(Get<Ints>("bare"), Ints({7}));
}

TEST_F(AiTest, PrefersWhatItCastLeast) {
  Enter("'spells':[12,14,13],'order':[1],'none':{'ints':[]},'kept':[1]",
        "['SaveCastTimesAction',{'castSpellId':12}],['SaveCastTimesAction',{'castSpellId':12}],"
        "['SortSpellAction',{'srcArray':'$spells','storeArray':'$order','accordingTimes':true}],"
        "['SortSpellAction',{'srcArray':'$none','storeArray':'$kept'}]");
  EXPECT_EQ(Get<Ints>("order"), Ints({13, 14, 12}));
  EXPECT_EQ(Get<Ints>("kept"), Ints({1}));
}

TEST_F(AiTest, ReadsItselfAndItsWeapon) {
  monster.healthMgr->UpdateHp(-50, false);
  Enter("'health':1.5,'pause':'','speed':''",
        "['GetActorStateAction',{'actorAtrType':1,'storeResult':'$health'}],"
        "['GetSpellDataAction',{'spellId':0,'atrName':'spellPublicCd','storeResult':'$pause'}],"
        "['GetMonsterDataAction',{'attrName':'speed','storeResult':'$speed'}]");
  EXPECT_EQ(Get<float>("health"), 0.5f);
  EXPECT_EQ(Get<std::string>("pause"), "30");
  EXPECT_EQ(Get<std::string>("speed"), "2000");
}

TEST_F(AiTest, CastsAndWaitsForTheEnd) {
  monster.spellMgr->AddSpellToList(12, false);
  Enter("'ready':false,'done':false",
        "['SpellReadyAction',{'spellId':12,'storeResult':'$ready'}],"
        "['CastSpellAction',{'spellId':12,'needCheckEnd':true,'storeResult':'$done'}]");
  EXPECT_TRUE(Get<bool>("ready"));
  EXPECT_FALSE(monster.spellMgr->IsCurSpellEnd(12));
  const int frames = FramesToEnd();
  EXPECT_GT(frames, 8);
  EXPECT_LT(frames, 14);
  EXPECT_TRUE(Get<bool>("done"));
  Enter("'ready':true", "['SpellReadyAction',{'spellId':12,'storeResult':'$ready'}]");
  EXPECT_FALSE(Get<bool>("ready"));
}

TEST_F(AiTest, PartsItsSkillsByCoolDown) {
  Enter("'all':[12,13,14,0,99],'slow':[1],'fast':[1],'range':'','rate':''",
        "['SplitSpellAction',{'srcArray':'$all','storeHasCdArray':'$slow','storeNoCdArray':'$fast'}],"
        "['GetSpellDataAction',{'spellId':12,'atrName':'spellCastRange','storeResult':'$range'}],"
        "['GetSpellDataAction',{'spellId':12,'atrName':'attackRate','storeResult':'$rate'}]");
  EXPECT_EQ(Get<Ints>("slow"), Ints({12}));  // it has no weapon, and nobody knows 99
  EXPECT_EQ(Get<Ints>("fast"), Ints({14}));
  EXPECT_EQ(Get<std::string>("range"), "3");
  EXPECT_EQ(Get<std::string>("rate"), "700");
}

// The sample's monsters, one by one against a hero who only stands there.
class SampleMonsters : public testing::Test {
 protected:
  SampleMonsters() {
    setup_.data.battleType = BattleType::BT_WARRIOR_PVE;
    setup_.data.battleId = 1;
    setup_.data.specifyMonsterData = "1,1";
    setup_.data.curPlayers.resize(1);
    AvatarData& build = setup_.data.curPlayers[0].avatarData;
    build.tplId = build.level = build.quality = 1;
    GameAssets();
  }
  void Meet(int monsterId) {
    battle = std::make_unique<Battle>(setup_, GameAssets());
    battle->Step(std::array{BattleInput{.kind = InputKind::kStart}});
    hero = static_cast<Hero*>(battle->entities->GetEntityByID(battle->entities->HeroEntityIds()[0]));
    AvatarData data;
    data.tplId = monsterId;
    data.level = data.quality = 1;
    monster = battle->entities->CreateMonster(data, hero->GetPosition() + Vec2{3, 0});
    ASSERT_TRUE(monster) << monsterId;
    monster->spellMgr->Init();
    monster->spellMgr->PlayPassiveSkills();
    monster->StartMonsterAction();
    monster->canAction = true;
  }

  std::unique_ptr<Battle> battle;
  Hero* hero = nullptr;
  Avatar* monster = nullptr;

 private:
  BattleSetup setup_;
};

TEST_F(SampleMonsters, AllOfThemFight) {
  for (const MonsterData& row : GetConfigDic<MonsterData>()) {
    const auto isDummy = [&](const TrainingmonsterData& training) { return training.monsterID == row.id; };
    const auto isFriend = [&](const GamesData& game) { return IntList(game.friendlyId).Contains(row.id); };
    if (std::ranges::any_of(GetConfigDic<TrainingmonsterData>(), isDummy)) continue;
    if (std::ranges::any_of(GetConfigDic<GamesData>(), isFriend)) continue;
    if (row.type != int(MonsterKind::kMonster)) continue;
    Meet(row.id);
    const auto health = hero->healthMgr->curAvatarHp();
    for (int frame = 0; frame < 300; ++frame) battle->Step();
    EXPECT_LT(hero->healthMgr->curAvatarHp(), health) << row.id;
  }
}

// At half of its health a boss takes up what it hasn't done before, and when its time is over it goes wild.
TEST_F(SampleMonsters, BossesHaveStages) {
  for (const MonsterData& row : GetConfigDic<MonsterData>()) {
    if (row.stageSkillJsonGroup.empty()) continue;
    Meet(row.id);
    const auto [calm, angry] = CellFields<std::string_view, 2, '|'>(row.stageSkillJsonGroup);
    std::set<int> casts;
    const auto fight = [&](int frames) {
      casts.clear();
      for (int frame = 0; frame < frames; ++frame) {
        hero->healthMgr->SetupHpByRate(1000);
        battle->Step();
        if (!monster->spellMgr->IsCurSpellEnd(0)) casts.insert(monster->spellMgr->curSpell()->GetBaseLogicId());
      }
    };
    const auto setOf = [](std::string_view ids) {
      const IntList list(ids);
      return std::set<int>(list.begin(), list.end());
    };
    fight(300);
    EXPECT_EQ(casts, setOf(calm)) << row.id;
    monster->healthMgr->SetupHpByRate(450);
    fight(60);  // what it had chosen before comes first
    fight(840);
    EXPECT_EQ(casts, setOf(angry)) << row.id;
    const int speed = monster->GetSpeed();
    fight(row.crazyTime * kFramesPerSecond - 600);
    EXPECT_GT(monster->GetSpeed(), speed) << row.id;
  }
}

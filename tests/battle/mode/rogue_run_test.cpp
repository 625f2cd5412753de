#include <gtest/gtest.h>

#include <algorithm>
#include <optional>

#include "base/messages/battlemsg.h"
#include "battle/battle.h"
#include "battle/data/build/run_buffs.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/entity/components/weapon_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/map/map.h"
#include "battle/mode/run/rogue_pve_battle_logic.h"
#include "battle/weapon/weapon.h"
#include "config/enums/trialtype.h"
#include "config/tables/roguemapgroup.h"
#include "recorded_battle.h"
#include "run_player.h"

namespace {
constexpr std::uint64_t kRecordedHash = 8147442407739508183u;
constexpr int kYard = 2001, kQuiet = 2011, kArena = 2021;

using Step = RunAnswer::Step;

BattleRogueRoomData RoomOf(int id, RogueEventType type, std::string params, int map) {
  return {.roomId = id,
          .serverRoomId = id,
          .rogueEventId = int(type),
          .rogueEventType = type,
          .mapId = map,
          .eventParams = std::move(params)};
}

// Three stages, of which the middle one has two rooms and a third behind a sign.
BattleSetup SetupOf(BattleRogueRoomData first) {
  BattlePlayerData player = Beginner();
  player.userId = 1;
  player.hasServantSeries = true;
  BattleSetup setup;
  BattleData& data = setup.data;
  data.battleType = BattleType::BT_ROGUE_PVE;
  data.trialType = int(TrialType::Rogue);
  data.trialGradeId = data.run.stageIndex = 1;
  data.randFactor = 7;
  data.curPlayers = {player};
  data.run.info.emplace();
  BattleRogueRoomData second = RoomOf(4, RogueEventType::RET_RewardBox, "", kQuiet);
  second.isTwiceEvent = true;
  data.run.stages = {{.stageIndex = 1, .roomDatas = {std::move(first)}},
                     {.stageIndex = 2,
                      .roomDatas = {RoomOf(2, RogueEventType::RET_RestRoom, R"({"add":500})", kQuiet),
                                    RoomOf(3, RogueEventType::RET_Coupon, R"({"add":50})", kYard), second},
                      .hasTwiceEvent = true},
                     {.stageIndex = 3, .roomDatas = {RoomOf(5, RogueEventType::RET_Turntable, "", kArena)}}};
  return setup;
}

class RogueRunTest : public testing::Test {
 protected:
  void Begin(RogueEventType type, std::string params, std::vector<BattleRogueInfoData::RogueBuffData> buffs = {},
             int map = kQuiet) {
    BattleSetup setup = SetupOf(RoomOf(1, type, std::move(params), map));
    setup.data.run.info->battleBuffDatas = std::move(buffs);
    battle.emplace(setup, GameAssets());
    Input({.kind = InputKind::kStart});
    Run(2);
  }
  void Input(const BattleInput& input) { battle->Step({&input, 1}); }
  void Run(int frames) {
    for (; frames > 0; --frames) battle->Step();
  }
  void Answer(RunAnswer answer, bool isNextStage = false) {
    const BattleData& data = battle->data;
    answer.run = RunState{data.run.stageIndex + isNextStage, 0, info ? info : data.run.info, data.run.stages};
    Input({.kind = InputKind::kChoice, .text = WriteJson(answer)});
  }
  Hero& Player() { return static_cast<Hero&>(*battle->entities->GetEntityByID(battle->entities->HeroEntityIds()[0])); }
  int Count(RogueActionType type, ActionPoint::State state = ActionPoint::State::kOpen) const {
    return int(std::ranges::count_if(battle->battleLogic->actionPoints().All(), [&](const ActionPoint& point) {
      return point.type == type && point.state == state;
    }));
  }
  void Act(RogueActionType type, int roomId = 0) {
    for (const ActionPoint& point : List<ActionPoint>(battle->battleLogic->actionPoints().All())) {
      if (point.type != type || (roomId && point.roomId != roomId)) continue;
      Player().SetupPosition(point.position, true);
      return Input({.kind = InputKind::kAction, .id = point.id});
    }
    FAIL() << "there is no such place";
  }
  // Whether the session was asked to act on the event in these frames.
  bool IsAsked(int frames) {
    for (; frames > 0; --frames) {
      battle->Step();
      if (IsAskedNow()) return true;
    }
    return false;
  }
  bool IsAskedNow() const {
    return std::ranges::any_of(battle->Events(), [](const BattleEvent& event) {
      const auto* message = std::get_if<MessageSent>(&event);
      return message && message->id == BattleMsg::ActionRogueEvent::kId;
    });
  }

  std::optional<Battle> battle;
  std::optional<BattleRogueInfoData> info;  // as the server leaves it
};

TEST_F(RogueRunTest, AnEventActsByItselfAndPortalsOpenBehindIt) {
  Begin(RogueEventType::RET_Coupon, R"({"add":50})");
  EXPECT_TRUE(Player().lockRevDmg);
  EXPECT_FALSE(IsAsked(25));
  EXPECT_TRUE(IsAsked(10));
  EXPECT_EQ(Count(RogueActionType::RAT_ENTERROOM_ACTION), 0);
  Answer({.step = Step::kEvent});
  EXPECT_EQ(Count(RogueActionType::RAT_ENTERROOM_ACTION), 2);
}

TEST_F(RogueRunTest, WhoIsLedThroughTheFirstRoomIsAFriend) {
  constexpr int kMuleTrack = 2016, kMule = 1014;
  battle.emplace(SetupOf(RoomOf(1, RogueEventType::RET_Coupon, R"({"add":50})", kMuleTrack)), GameAssets());
  Input({.kind = InputKind::kStart});
  Run(60);
  const Avatar* mule = battle->entities->GetAvatarByMonsterId(kMule);
  ASSERT_TRUE(mule);
  EXPECT_EQ(mule->logicEntityType(), EntityType::ET_PLAYER);
  EXPECT_NE(mule->pathEndVec, Vec2());
}

TEST_F(RogueRunTest, WhoFellWithTheLastMonsterIsAskedAfterHisRevival) {
  Begin(RogueEventType::RET_Coupon, R"({"add":50})");
  Player().RunDeadLogic();
  EXPECT_FALSE(IsAsked(60));
  Input({.kind = InputKind::kRevive, .id = 1, .flag = true});
  EXPECT_TRUE(IsAskedNow());
}

TEST_F(RogueRunTest, EachRoomButTheLastHasAWayOn) {
  GameAssets();
  for (const RoguemapgroupData& row : GetConfigDic<RoguemapgroupData>()) {
    constexpr int kBosses = 3, kGroupsOfWorld = 10;
    if (row.groupId % kGroupsOfWorld == kBosses) continue;
    Begin(RogueEventType::RET_Coupon, R"({"add":50})", {}, row.mapId);
    battle->bus.Send(RoomFlowMsg{.id = MessageId::kRoomEnd, .text = "1"});
    Run(45);
    Answer({.step = Step::kEvent});
    Run(2);
    EXPECT_GT(Count(RogueActionType::RAT_ENTERROOM_ACTION), 0) << "map " << row.mapId;
  }
}

TEST_F(RogueRunTest, APortalLeadsToItsRoomWhenTheServerAgrees) {
  Begin(RogueEventType::RET_RestRoom, R"({"add":500})");
  Player().healthMgr->SetupHpByRate(400);
  Act(RogueActionType::RAT_ENTERROOM_ACTION, 3);
  const auto& run = static_cast<const RunBattleLogic&>(*battle->battleLogic);
  ASSERT_TRUE(run.passage());
  EXPECT_TRUE(Player().lockState);
  Answer({.step = Step::kNextRoom});  // too early: there is no room yet
  EXPECT_EQ(battle->map->curRoomId, 1);
  Run(22);
  EXPECT_TRUE(run.passage()->isBuilt);

  Answer({.step = Step::kStay});
  EXPECT_FALSE(run.passage() || Player().lockState);
  Act(RogueActionType::RAT_ENTERROOM_ACTION, 3);
  Run(22);
  Answer({.step = Step::kNextRoom}, true);
  EXPECT_EQ(battle->map->curRoomId, 3);
  EXPECT_EQ(battle->map->roomList().size(), 1u);
  EXPECT_FALSE(Player().lockState || Player().lockRevDmg);
  EXPECT_EQ(Player().healthMgr->GetHpRate(), 400);
  EXPECT_EQ(Count(RogueActionType::RAT_ENTER_SUBROOM_ACTION, ActionPoint::State::kClosed), 1);
}

TEST_F(RogueRunTest, APauseOnTheWayBeginsInTheNextRoom) {
  Begin(RogueEventType::RET_RestRoom, R"({"add":500})");
  Act(RogueActionType::RAT_ENTERROOM_ACTION, 3);
  Input({.kind = InputKind::kPause, .flag = true});
  Run(22);
  Answer({.step = Step::kNextRoom}, true);
  EXPECT_EQ(battle->map->curRoomId, 3);
  const int frame = battle->frameCount();
  Run(5);
  EXPECT_EQ(battle->frameCount(), frame);
  Input({.kind = InputKind::kPause});
  EXPECT_GT(battle->frameCount(), frame);
}

TEST_F(RogueRunTest, WhoWasNearlyDeadGoesOnAlive) {
  BattleSetup setup = SetupOf(RoomOf(1, RogueEventType::RET_Coupon, "", kQuiet));
  setup.data.run.info->hp = 1;  // per mille
  battle.emplace(setup, GameAssets());
  ASSERT_LT(Player().healthMgr->curMaxHp(), 1000);
  EXPECT_EQ(Player().healthMgr->curAvatarHp(), 1);
  EXPECT_FALSE(Player().IsDead());
}

TEST_F(RogueRunTest, WhoHoldsTheTriggerFiresOnBehindThePortal) {
  Begin(RogueEventType::RET_Coupon, R"({"add":50})");
  Answer({.step = Step::kEvent});
  Act(RogueActionType::RAT_ENTERROOM_ACTION, 3);
  Input({.kind = InputKind::kFireDown, .userId = 1});
  Run(22);
  const int loaded = Player().weaponMgr->GetActiveWeapon()->magazine().bullets();
  Answer({.step = Step::kNextRoom}, true);
  Run(30);
  EXPECT_LT(Player().weaponMgr->GetActiveWeapon()->magazine().bullets(), loaded);
}

TEST_F(RogueRunTest, WhoHoldsTheTriggerFiresOnAfterARoll) {
  Begin(RogueEventType::RET_Coupon, R"({"add":50})");
  Run(16);
  Input({.kind = InputKind::kFireDown, .userId = 1});
  Input({.kind = InputKind::kDodge, .userId = 1, .direction = kRight2});
  ASSERT_TRUE(Player().enterDodge);
  Run(5);
  ASSERT_TRUE(Player().enterDodge);
  const int loaded = Player().weaponMgr->GetActiveWeapon()->magazine().bullets();  // in the roll
  Run(30);
  EXPECT_LT(Player().weaponMgr->GetActiveWeapon()->magazine().bullets(), loaded);
}

TEST_F(RogueRunTest, ANewOfferIsShownAgainButANewPrizeStandsOnTheOpenWheel) {
  Begin(RogueEventType::RET_SingleBuff, R"({"buff_choose":[{"buff_id":1,"level":1,"quality":1}]})");
  EXPECT_TRUE(IsAsked(35));
  Answer({.step = Step::kNewPrize});
  EXPECT_FALSE(IsAskedNow());
  Answer({.step = Step::kNewOffer});
  EXPECT_TRUE(IsAskedNow());
}

TEST_F(RogueRunTest, ARestHealsOnceBeforeTheServerAnswers) {
  Begin(RogueEventType::RET_RestRoom, R"({"add":300})");
  Player().healthMgr->SetupHpByRate(100);
  Act(RogueActionType::RAT_SHOP_EVENT);
  EXPECT_EQ(Player().healthMgr->GetHpRate(), 400);
  Act(RogueActionType::RAT_SHOP_EVENT);
  EXPECT_EQ(Player().healthMgr->GetHpRate(), 400);
}

TEST_F(RogueRunTest, AChosenBlessingWorksAndALevelTakesItsPlace) {
  Begin(RogueEventType::RET_SingleBuff, R"({"buff_choose":[{"buff_id":1,"level":1,"quality":1}]})");
  const auto attack = [this] {
    Run(3);
    return Player().attrMgr->GetAttrRate(AttrType::AT_ATK_MAX);
  };
  const auto before = attack();
  info.emplace().battleBuffDatas = {{1, 1, 1}};
  Answer({.step = Step::kEvent, .id = 1});
  EXPECT_EQ(attack() - before, 100);

  Begin(RogueEventType::RET_BuffUp, R"({"add":1,"buff":[1]})", {{1, 1, 1}});
  EXPECT_EQ(attack() - before, 100);
  info->battleBuffDatas = {{1, 2, 1}};
  Answer({.step = Step::kEvent, .id = 1});
  EXPECT_EQ(attack() - before, 150);
  info->battleBuffDatas = {};
  Answer({.step = Step::kSale, .id = 1});
  EXPECT_EQ(attack(), before);
}

TEST_F(RogueRunTest, FourTagsOfASeriesBringAnother) {
  Begin(RogueEventType::RET_Coupon, "", {{21, 1, 1}, {22, 1, 1}, {23, 1, 1}});
  EXPECT_FALSE(battle->data.run.hasExtraTypeBuff);
  Begin(RogueEventType::RET_Coupon, "", {{1, 1, 1}, {21, 1, 1}, {22, 1, 1}, {23, 1, 1}});
  EXPECT_TRUE(battle->data.run.hasExtraTypeBuff);
  EXPECT_TRUE(Player().spellMgr->GetSkillById(BuildRules::SpellOfOther(1)));
}

TEST_F(RogueRunTest, BuffsLastAsManyStagesAsTheServerSays) {
  Begin(RogueEventType::RET_RestRoom, "");
  const int spell = BuildRules::SpellOfOther(21);
  info = battle->data.run.info;
  info->battleTimeBuffDatas = {{.startStage = 2, .keepStage = 0, .buffId = 21}};
  for (const auto& [room, isThere] : {std::pair{2, true}, {5, false}}) {
    EXPECT_EQ(Player().spellMgr->GetSkillById(spell) != nullptr, room == 5);
    Act(RogueActionType::RAT_ENTERROOM_ACTION, room);
    Run(22);
    Answer({.step = Step::kNextRoom}, true);
    EXPECT_EQ(Player().spellMgr->GetSkillById(spell) != nullptr, isThere);
  }
}

// The hash changes only with the rules of the game.
TEST(RogueRunRecord, ComesOutTheSameInEveryBuild) {
  BattleSetup setup = SetupOf(RoomOf(1, RogueEventType::RET_LifeBall, R"({"add":5000})", kYard));
  setup.data.curPlayers[0].avatarData.level = 40;
  setup.data.run.stages[2].roomDatas[0].mapId = kYard;
  RecordedBattle fought(setup);
  RunPlayer player(fought.battle);
  const auto play = [&] {
    for (const RoomCross& door : fought.battle.map->GetCurRoom()->allOutCrossDic()) {
      EXPECT_FALSE(door.enable && door.isGateOpen) << "only portals lead on";
    }
    return player.Play();
  };
  fought.Fight(play, 300);
  EXPECT_TRUE(fought.battle.IsOver());
  EXPECT_EQ(fought.battle.data.run.stageIndex, 3);
  EXPECT_EQ(fought.battle.StateHash(), kRecordedHash);
  EXPECT_EQ(fought.HashOfReplay(), kRecordedHash);
}
}  // namespace

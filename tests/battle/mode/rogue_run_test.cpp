#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <regex>
#include <string>
#include <tuple>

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
#include "config/rules/buildings.h"
#include "config/tables/npcreward.h"
#include "config/tables/npcwheel.h"
#include "config/tables/ordealbuff.h"
#include "config/tables/roguemapgroup.h"
#include "config/tables/smallshop.h"
#include "config/text_reference.h"
#include "recorded_battle.h"
#include "run_player.h"

namespace {
constexpr std::uint64_t kRecordedHash = 11100220617551474510u;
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
    setup.data.run.commandHalls = orders;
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

  void Grow() {  // whole numbers hide nothing then
    for (const AttrType attribute : {AttrType::AT_HP, AttrType::AT_ATK_MAX}) {
      Player().attrMgr->AddBaseAttrs(attribute, 100'000, 0);
    }
    Player().healthMgr->Reset();
    Player().healthMgr->SetupHpByRate(200);
  }

  std::optional<Battle> battle;
  std::optional<BattleRogueInfoData> info;   // as the server leaves it
  std::vector<BattleSoulHostelData> orders;  // of the command hall
};

// What can be measured of a hero.
using Measure = double (*)(const Hero&);
double Attack(const Hero& hero) { return double(hero.attrMgr->GetAttrValue(AttrType::AT_ATK_MAX)); }
double Speed(const Hero& hero) { return double(hero.attrMgr->GetAttrValue(AttrType::AT_SPEED)); }
double Most(const Hero& hero) { return double(hero.healthMgr->curMaxHp()); }
double Health(const Hero& hero) { return double(hero.healthMgr->curAvatarHp()) / Most(hero); }

double NumberIn(std::string_view text) {
  return std::atof(text.substr(std::min(text.find_first_of("0123456789"), text.size())).data());
}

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

// His shots still fly, and poison works on.
TEST_F(RogueRunTest, WhoFallsJustBeforeTheLastBossWinsWithHim) {
  BattleSetup setup = SetupOf(RoomOf(1, RogueEventType::RET_Coupon, R"({"add":50})", kArena));
  setup.data.run.stages.resize(1);
  battle.emplace(setup, GameAssets());
  Input({.kind = InputKind::kStart});
  Run(2);
  Player().RunDeadLogic();
  Run(2);
  battle->bus.Send(RoomFlowMsg{.id = MessageId::kRoomEnd, .text = "1"});
  EXPECT_TRUE(IsAsked(60)) << "the room's coupons are his";
  EXPECT_TRUE(battle->IsOver() && battle->result.hasWin);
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

// The server knows that the last room is done, but the client was killed before it told of the victory.
TEST_F(RogueRunTest, ARunThatGoesOnInItsWonLastRoomIsWon) {
  BattleSetup setup = SetupOf(RoomOf(1, RogueEventType::RET_Coupon, "", kQuiet));
  setup.data.run.isResumed = true;
  setup.data.run.stageIndex = 3;
  setup.data.run.roomIndex = 5;
  setup.data.run.stages[2].roomDatas[0].isComplete = true;
  setup.data.run.stages[2].smallShopData = {{.shopItemId = 1}};
  battle.emplace(setup, GameAssets());
  Input({.kind = InputKind::kStart});
  Run(3);
  EXPECT_TRUE(battle->IsOver() && battle->result.hasWin);
  EXPECT_EQ(Count(RogueActionType::RAT_SMALL_SHOP), 1) << "the trader is still there";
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

TEST_F(RogueRunTest, WhatOutlastsAWeaponEndsWithItsSeries) {
  BattleAssets assets = GameAssets();
  constexpr std::string_view kBuff = "\"behaviourName\":\"FinalBulwark\",";
  std::string& series = assets.documents.find("Common/UnitData/Skill/Run/Bulwark")->second;
  series.insert(series.find(kBuff), "\"behaviourSwitchWeaponClear\":0,");
  BattleSetup setup = SetupOf(RoomOf(1, RogueEventType::RET_Coupon, "", kQuiet));
  setup.data.run.info->battleBuffDatas = {{5, 1, 1}, {6, 1, 1}, {33, 1, 1}, {34, 1, 1}};
  battle.emplace(setup, assets);
  Input({.kind = InputKind::kStart});
  Run(5);
  const double before = Most(Player());
  info.emplace().battleBuffDatas = {{5, 1, 1}, {6, 1, 1}, {33, 1, 1}};
  Answer({.step = Step::kSale, .id = 34});
  Run(3);
  EXPECT_LT(Most(Player()), before);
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

// Wheels, supplies and shops, by what their texts say.
TEST_F(RogueRunTest, GiftsBringWhatTheyPromise) {
  GameAssets();
  ConfigManager::Instance().SetLanguage(LanguageTypeEnum::EN);
  const struct {
    std::regex wording;
    Measure measure;
    int times = 1;  // in which it comes: one every three seconds
  } promises[] = {{std::regex("^Restores [0-9]+% of your health"), Health},
                  {std::regex("^[0-9]+% of your health comes back every 3 seconds"), Health, 5},
                  {std::regex("^[0-9]+% more attack"), Attack},
                  {std::regex("^[0-9]+% more speed"), Speed},
                  {std::regex("^[0-9]+% more health"), Most}};
  int judged = 0;
  const auto judge = [&](std::string_view info, RogueEventType type, const std::string& params, RunAnswer take) {
    const std::string text(Utility::GetLangValueByLine(info));
    for (const auto& [wording, measure, times] : promises) {
      if (!std::regex_search(text, wording)) continue;
      Begin(type, params);
      Grow();
      const bool isHealing = measure == Health;
      const double before = measure(Player());
      Answer(std::move(take));
      Run(times * 45 + 3);
      const double after = measure(Player());
      EXPECT_NEAR(100 * (isHealing ? after - before : after / before - 1), times * NumberIn(text), 0.7) << text;
      ++judged;
      return;
    }
  };
  for (const NpcwheelData& row : GetConfigDic<NpcwheelData>()) {
    judge(row.info, RogueEventType::RET_EffectChange, Format(R"({"choose":{0}})", row.id), {.step = Step::kEvent});
  }
  for (const NpcrewardData& row : GetConfigDic<NpcrewardData>()) {
    judge(row.info, RogueEventType::RET_ResNpc, "", {.step = Step::kEvent, .id = row.id});
  }
  for (const SmallshopData& row : GetConfigDic<SmallshopData>()) {
    judge(row.info, RogueEventType::RET_Coupon, "", {.step = Step::kSmallShop, .id = row.id});
  }
  judge("Mainroguebufflang|goodsLifeInfo", RogueEventType::RET_LifeBall, R"({"add":100})", {.step = Step::kEvent});
  EXPECT_GE(judged, 12);
}

// Also for whoever falls meanwhile, or goes on another day.
TEST_F(RogueRunTest, AnOrdealIsABurdenForTwoRoomsAndThenAGift) {
  const std::tuple<int, Measure, Measure> ordeals[] = {{1, Attack, Attack}, {2, Speed, Most}};
  for (const auto& [id, burdened, gifted] : ordeals) {
    BattleSetup setup = SetupOf(RoomOf(1, RogueEventType::RET_RestRoom, "", kQuiet));
    setup.data.curPlayers[0].avatarData.level = 40;
    setup.data.run.stages.clear();
    for (int stage = 1; stage <= 6; ++stage) {
      setup.data.run.stages.push_back(
          {.stageIndex = stage, .roomDatas = {RoomOf(stage, RogueEventType::RET_RestRoom, "", kQuiet)}});
    }
    battle.emplace(setup, GameAssets());
    Input({.kind = InputKind::kStart});
    Run(2);
    const double before = burdened(Player()), beforeGift = gifted(Player());
    const auto row = GetConfigDic<OrdealbuffData>().Find(id);
    info = battle->data.run.info;
    info->battleTimeBuffDatas = {{.startStage = 1, .keepStage = row->roomNum, .buffId = row->badBuffId},
                                 {.startStage = 2 + row->roomNum, .keepStage = 99, .buffId = row->goodBuffId}};
    Answer({.step = Step::kOrdeal, .id = id});
    for (int stage = 2; stage <= 5; ++stage) {
      Act(RogueActionType::RAT_ENTERROOM_ACTION, stage);
      Run(22);
      Answer({.step = Step::kNextRoom}, true);
      for (const bool isRevived : {false, true}) {
        if (isRevived) {
          Player().RunDeadLogic();
          Run(30);
          Input({.kind = InputKind::kRevive, .id = 1, .flag = true});
        }
        Run(3);
        const bool isBurden = stage < 4;
        const double change = isBurden ? burdened(Player()) / before : gifted(Player()) / beforeGift;
        EXPECT_NEAR(change, isBurden ? 0.8 : 1.4, 0.01) << "ordeal " << id << ", stage " << stage << isRevived;
      }
    }
  }
}

TEST_F(RogueRunTest, OrdersOfTheCommandHallDoWhatTheySay) {
  GameAssets();
  ConfigManager::Instance().SetLanguage(LanguageTypeEnum::EN);
  const auto gain = [this](RogueEventType type, int map, Measure measure) {
    Begin(type, R"({"add":100})", {}, map);
    Grow();
    Player().lockRevDmg = true;
    const double before = measure(Player());
    Run(30);
    if (type == RogueEventType::RET_Coupon) {  // the fight is won, and something lies there
      battle->bus.Send(RoomFlowMsg{.id = MessageId::kRoomWaveEndSend});
      Run(2);
      if (const Vec2* heart = battle->map->GetCurRoom()->SpawnPointAt(0)) Player().SetupPosition(*heart, true);
    }
    if (type == RogueEventType::RET_RestRoom) Act(RogueActionType::RAT_SHOP_EVENT);
    if (type == RogueEventType::RET_LifeBall) Answer({.step = Step::kEvent});
    Run(10);
    return (measure(Player()) - before) / before;
  };
  const struct {
    RogueCtrlType order;
    RogueEventType type;
    int map;
    Measure measure;
    bool isShare;  // of what comes anyway
  } orderKinds[] = {{RogueCtrlType::RCT_RES_HP, RogueEventType::RET_Coupon, kYard, Health, false},
                    {RogueCtrlType::RCT_LIFE_BALL, RogueEventType::RET_LifeBall, kQuiet, Most, true},
                    {RogueCtrlType::RCT_REST_HP, RogueEventType::RET_RestRoom, kQuiet, Health, true}};
  for (const auto& [order, type, map, measure, isShare] : orderKinds) {
    orders = {};
    const double plain = gain(type, map, measure);
    for (const int level : {1, 2, 3}) {
      orders = {{.tplId = int(order), .level = level}};
      const double with = gain(type, map, measure);
      const auto* row = LevelOf(*GetConfigDic<RoguecontrolData>().Find(int(order)), level);
      const std::string text(Utility::GetLangValueByLine(row->info));
      EXPECT_NEAR(100 * (isShare ? with / plain - 1 : (with - plain) * 0.2), NumberIn(text), 0.5) << text;
    }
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

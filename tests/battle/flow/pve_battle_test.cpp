#include "battle/flow/pve_battle_logic.h"

#include <optional>

#include "base/messages/battleviewmsg.h"
#include "battle/arg_helper.h"
#include "battle/entity/components/attr_mgr.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/components/spell_mgr.h"
#include "battle/flow/collision/collision_manager.h"
#include "battle/flow/score.h"
#include "battle/map/map.h"
#include "battle_world.h"
#include "config/enums/battleendscoretype.h"
#include "config/tables/trialmapscoregroup.h"
#include "game_assets.h"

// ----- Deaths and ends, in the start room of a sample map -----

namespace {
class PveBattle : public testing::Test {
 protected:
  void Begin(BattleType type, int players, int seed = 0) {
    const std::string hostels =
        Format(R"({"dataList":[{"id":1,"groupId":1,"level":1,"atkRate":"{0},100,0"}]})", int(AttrType::AT_HP));
    const BattleAssets& assets = GameAssets({{"soulHostelsLevel", hostels}});
    BattleSetup setup;
    setup.data.battleType = type;
    setup.data.battleId = 1001;
    setup.data.randFactor = seed;
    setup.isTeam = players > 1;
    for (int i = 0; i < players; ++i) {
      BattlePlayerData player;
      player.userId = std::uint64_t(i + 1);
      player.avatarData.tplId = player.avatarData.level = player.avatarData.quality = 1;
      player.battleSoulHostelDatas = {{1, 1}};
      setup.data.curPlayers.push_back(player);
    }
    battle.emplace(setup, assets);
    Input({.kind = InputKind::kStart});
    Step(3);
  }
  void Input(const BattleInput& input) { battle->Step({&input, 1}); }
  void Step(int frames) {
    for (; frames > 0; --frames) battle->Step();
  }
  Hero& HeroAt(int index) {
    return static_cast<Hero&>(*battle->entities->GetEntityByID(battle->entities->HeroEntityIds()[index]));
  }
  void End(MessageId how) { battle->bus.Send(RoomFlowMsg{.id = how}); }
  // How many revivals the player is offered in this step; 0 for no offer.
  int Offered() const {
    for (const BattleEvent& event : battle->Events()) {
      const auto* message = std::get_if<MessageSent>(&event);
      const auto offer = message ? message->As<BattleViewMsg::RogueRebirth>() : std::nullopt;
      if (offer) return offer->byItem;
    }
    return 0;
  }

  std::optional<Battle> battle;
};

TEST_F(PveBattle, HeroesComeBackWhileOthersFightEachTimeLater) {
  Begin(BattleType::BT_WARRIOR_PVE, 3);
  const Counted<Hero> first = &HeroAt(0), second = &HeroAt(1);
  const auto health = first->attrMgr->GetAttrValue(AttrType::AT_HP);
  second->SetupPosition(second->GetPosition() + kRight2);
  for (const int seconds : {5, 10}) {
    first->RunDeadLogic();
    Step(seconds * kFramesPerSecond - 1);
    EXPECT_TRUE(first->IsDead());
    Step(1);
    EXPECT_FALSE(first->IsDead());
  }
  EXPECT_EQ(first->GetPosition(), second->GetPosition());
  EXPECT_EQ(first->attrMgr->GetAttrValue(AttrType::AT_HP), health);
  EXPECT_EQ(first->healthMgr->GetHpRate(), 500);

  // Each has a time of his own.
  first->RunDeadLogic();
  Step(10);
  second->RunDeadLogic();
  Step(5 * kFramesPerSecond);
  EXPECT_TRUE(first->IsDead());
  EXPECT_FALSE(second->IsDead());
  Step(10 * kFramesPerSecond);
  EXPECT_FALSE(first->IsDead());

  // Whoever waits when the last one falls doesn't come back.
  first->RunDeadLogic();
  second->RunDeadLogic();
  HeroAt(2).RunDeadLogic();
  Step(400);
  EXPECT_TRUE(first->IsDead());
  EXPECT_TRUE(battle->IsOver());
}

TEST_F(PveBattle, ALonelyHeroComesBackAsOftenAsThePlayerPays) {
  Begin(BattleType::BT_PVE, 1);
  const Counted<Hero> hero = &HeroAt(0);
  Input({.kind = InputKind::kRevive, .flag = true});  // to no offer
  for (int left = battle->argHelper->maxPveRebirthTimes; left > 0; --left) {
    hero->RunDeadLogic();
    Input({.kind = InputKind::kRevive, .id = 2, .flag = false});  // the advert wasn't watched
    EXPECT_EQ(Offered(), left);
    Step(400);  // the player thinks longer than a body lies around
    EXPECT_TRUE(hero->IsDead());
    EXPECT_FALSE(battle->IsOver());
    Input({.kind = InputKind::kRevive, .id = 1, .flag = true});
    EXPECT_FALSE(hero->IsDead());
    EXPECT_EQ(hero->healthMgr->curAvatarHp(), hero->healthMgr->curMaxHp());
    Step(1);
  }
  hero->RunDeadLogic();
  Step(2);
  EXPECT_TRUE(battle->IsOver());
  EXPECT_FALSE(battle->result.hasWin);
  Input({.kind = InputKind::kRevive, .id = 1, .flag = true});
  EXPECT_TRUE(hero->IsDead());
}

TEST_F(PveBattle, ARefusedOfferLosesTheBattle) {
  Begin(BattleType::BT_PVE, 1);
  HeroAt(0).RunDeadLogic();
  Input({.kind = InputKind::kRevive, .id = 1, .flag = false});
  Step(1);
  EXPECT_TRUE(battle->IsOver());
}

// Whatever their players' own data says.
TEST_F(PveBattle, PeersOfATeamDrawTheSameNumbers) {
  const auto hashOf = [this](int players, int seed) {
    Begin(BattleType::BT_WARRIOR_PVE, players, seed);
    return battle->StateHash();
  };
  EXPECT_EQ(hashOf(2, 1), hashOf(2, 2));
  EXPECT_NE(hashOf(1, 1), hashOf(1, 2));
}

TEST_F(PveBattle, ATeamWaitsForNobodyAsLongAsThereAreTwo) {
  const auto framesInPause = [this] {
    Input({.kind = InputKind::kPause, .flag = true});
    const int frame = battle->frameCount();
    Step(5);
    return battle->frameCount() - frame;
  };
  Begin(BattleType::BT_WARRIOR_PVE, 1);
  EXPECT_EQ(framesInPause(), 0);
  Begin(BattleType::BT_WARRIOR_PVE, 2);
  EXPECT_EQ(framesInPause(), 5);
  Input({.kind = InputKind::kLeave, .userId = 2});
  EXPECT_EQ(framesInPause(), 0);
}

// Neither the way on nor what is done aside costs score.
TEST_F(PveBattle, TimeCountsInNewRoomsOfTheMainRoadUntilTheyAreCleared) {
  Begin(BattleType::BT_WARRIOR_PVE, 1);
  const int start = battle->RoomFrames();
  Step(10);
  EXPECT_EQ(battle->RoomFrames(), start + 10);
  battle->bus.Send(RoomFlowMsg{.id = MessageId::kRoomEnd});
  Step(10);
  EXPECT_EQ(battle->RoomFrames(), 0);
  EXPECT_EQ(battle->counters.battleTotalFrames, start + 10);

  Room& next = *battle->map->GetRoom(2);
  for (const bool isMaster : {false, true}) {
    next.isMasterLine = isMaster;
    next.hasEnter = false;
    battle->bus.Send(RoomFlowMsg{.id = MessageId::kEnterRoom, .roomId = 2});
    Step(5);
    EXPECT_EQ(battle->RoomFrames(), isMaster ? 5 : 0);
  }
}

TEST_F(PveBattle, ItsFirstOutcomeDecides) {
  for (const bool isWin : {true, false}) {
    Begin(BattleType::BT_PVE, 1);
    battle->counters.curHitCount = 2;
    battle->counters.battleHitCount = 2;
    End(isWin ? MessageId::kGameOver : MessageId::kGameFailedOver);
    End(isWin ? MessageId::kGameFailedOver : MessageId::kGameOver);
    EXPECT_FALSE(HeroAt(0).canBeAtk());
    Step(1);
    EXPECT_TRUE(battle->IsOver());
    EXPECT_EQ(battle->result.hasWin, isWin);
    EXPECT_EQ(battle->result.hitScore, 1);  // "0,3|3,2|10,1"
  }
}

// ----- What it is worth -----

using Score = BattleWorld;

TEST_F(Score, ConditionsHoldByWhatWasCounted) {
  Step(45);
  Monster& monster = AddMonster({5, 0});
  monster.healthMgr->SetupHpByRate(600);
  monster.beHitCount = 3;
  monster.startPosVec = {};
  monster.pathEndVec = {10, 0};
  Battle::Counters& counters = battle.counters;
  counters.battleTotalFrames = 30;  // 5 s with those above
  counters.battleWaveCount = counters.battleHitCount = 2;
  counters.curHitCount = 1;
  counters.killCount = 4;
  counters.killCountMonsterIds = {7, 8, 7};
  counters.specialScore = 20;
  struct Case {
    BattleEndScoreType type;
    std::string_view holds, fails;
  };
  using enum BattleEndScoreType;
  const Case cases[] = {
      {BEST_BATTLE_TIME, "5", "4"},
      {BEST_BATTLE_LIVE, "5", "6"},
      {BEST_WAVE_COUNT, "2", "3"},
      {BEST_KILL_COUNT, "4", "5"},
      {BEST_KILL_SP_COUNT, "7,2", "8,2"},
      {BEST_BE_HIT_COUNT, "3", "2"},
      {BEST_SP_NPC_HP, "1,600", "1,601"},
      {BEST_SP_NPC_HP, "1,600", "2,0"},
      {BEST_SP_HIT_COUNT, "1,3", "1,2"},
      {BEST_SP_NPC_PATH, "1,500", "1,501"},
      {BEST_SP_MONSTER_PATH, "1,500", "1,499"},
      {BEST_LESS_KILL_COUNT, "5", "4"},
      {BEST_MORE_KILL_SCORE, "20", "21"},
      {BattleEndScoreType(99), "", ""},
  };
  for (const Case& c : cases) {
    TrialmapscoregroupData row;
    row.scoreType = int(c.type);
    row.scoreArg = c.holds;
    EXPECT_EQ(IsConditionCompleted(battle, row), !c.holds.empty()) << row.scoreType;
    row.scoreArg = c.fails;
    EXPECT_FALSE(IsConditionCompleted(battle, row)) << row.scoreType;
  }
}

// ----- How strong it is -----

struct OpenLogic final : PveBattleLogic {
  using PveBattleLogic::PveBattleLogic;
  using PveBattleLogic::SetupMapBuffs;
};

class Strength : public BattleWorld {
 protected:
  Strength()
      : BattleWorld(
            {}, {{"basicTrial", R"({"dataList":[{"id":1,"monsterArg":4,"abilityMonsterParam":"2,50|3,60"}]})"},
                 {"trialMonsterAbility", R"({"dataList":[
                {"id":1,"groupId":3,"mapNum":1,"type":1,"monsterAbility":"another"},
                {"id":2,"groupId":4,"mapNum":1,"type":1,"monsterAbility":"own","stageMonsterFix":"fix"},
                {"id":3,"groupId":4,"mapNum":2,"monsterAbility":"own","stageMonsterFix":"fix"}]})"},
                 {"basicTrialMonsterLv", R"({"dataList":[{"id":1,"mainRogue":"1,1","monsterAbility":"weak"},
                {"id":2,"mainRogue":"1,5","monsterAbility":"middling"},
                {"id":3,"mainRogue":"2,1","monsterAbility":"strong"}]})"},
                 {"mapBuff", R"({"dataList":[{"id":1,"type":0,"spellId":31},{"id":2,"type":1,"spellId":32},
                {"id":3,"type":2,"spellId":33}]})"},
                 {"spell",
                  R"({"dataList":[{"id":31,"json":"Spell"},{"id":32,"json":"Spell"},{"id":33,"json":"Spell"}]})"}}) {
    assets.documents["Spell"] = "{}";
    setup.basicTrial = 1;
    setup.mapBuffIds = {1, 2, 3};
  }
  BattleSetup setup;
};

TEST_F(Strength, OfMonstersFollowsTheStageOrThePlayer) {
  struct Case {
    int mapNumber;
    MainLine bestRun;
    std::string_view ability, extra;
  };
  const Case cases[] = {{1, {9, 9}, "own", "fix"},      {2, {}, "weak", "fix"},       {2, {1, 5}, "middling", "fix"},
                        {2, {1, 9}, "middling", "fix"}, {2, {3, 1}, "strong", "fix"}, {3, {9, 9}, "", ""}};
  for (const Case& c : cases) {
    setup.data.battleMapId = c.mapNumber;
    setup.bestRun = c.bestRun;
    Battle trial(setup, assets);
    OpenLogic logic(trial);
    EXPECT_EQ(logic.GetMonsterAbility(), std::pair(std::string(c.ability), std::string(c.extra)));
    EXPECT_EQ(logic.GetGrowthAbilityDatas(true), std::pair(2, 50));
    EXPECT_EQ(logic.GetGrowthAbilityDatas(false), std::pair(3, 60));
  }
}

TEST_F(Strength, MapBuffsKnowTheirSide) {
  Battle trial(setup, assets);
  OpenLogic logic(trial);
  AvatarData data;
  data.tplId = data.level = data.quality = 1;
  Hero& hero = *trial.entities->CreateHero(data, {});
  Avatar& monster = *trial.entities->CreateMonster(data, {});
  logic.SetupMapBuffs(hero);
  logic.SetupMonsterMapBuffs(monster);
  const auto has = [](const Avatar& avatar, int spell) { return avatar.spellMgr->GetSkillById(spell) != nullptr; };
  EXPECT_TRUE(has(hero, 31) && !has(hero, 32) && has(hero, 33));
  EXPECT_TRUE(has(monster, 31) && has(monster, 32) && !has(monster, 33));
}

// ----- Into the next room -----

using NextRoom = BattleWorld;

TEST_F(NextRoom, SummonsFollowTheirOwners) {
  PveBattleLogic logic(battle);
  logic.Start();
  RoomAsset asset, unfinished;
  asset.points["born"] = {1, 2};
  asset.render = Box::Around({}, {16, 12, 0});
  Room& next = battle.map->AppendRoom(std::make_unique<Room>(battle, 7, 1, asset, true));
  next.SetPosition({20, 0});
  battle.collisions->AddRoomWallBounds(next);
  battle.map->AppendRoom(std::make_unique<Room>(battle, 8, 1, unfinished, true));
  Hero& hero = AddHero({3, 0});
  const auto summon = [&](int ownerId, bool isTransferred, bool isDestroyed) {
    const Counted<Monster> summoned = &AddMonster({0, 9});
    summoned->SetLogicEntityType(EntityType::ET_PLAYER);
    summoned->ownerId = ownerId;
    summoned->SetupAutoTransferTag(isTransferred, isDestroyed);
    return summoned;
  };
  const auto follower = summon(hero.entityId, true, false), orphan = summon(999, true, false),
             idler = summon(hero.entityId, false, false), brief = summon(hero.entityId, true, true);

  battle.bus.Send(RoomFlowMsg{.id = MessageId::kEnterRoom, .roomId = 8});
  EXPECT_EQ(follower->GetPosition(), (Vec2{0, 9}));
  EXPECT_FALSE(brief->IsDead());

  battle.counters.specialScore = 5;
  battle.bus.Send(RoomFlowMsg{.id = MessageId::kEnterRoom, .roomId = 7});
  EXPECT_EQ(follower->GetPosition(), hero.GetPosition() + hero.GetForward() * kHalf);
  EXPECT_TRUE(std::ranges::any_of(battle.Events(), [&](const BattleEvent& event) {
    const auto* placed = std::get_if<EntityPlaced>(&event);
    return placed && placed->entityId == follower->entityId;
  })) << "it is seen to fly there";
  EXPECT_EQ(orphan->GetPosition(), (Vec2{21, 2}));
  EXPECT_EQ(idler->GetPosition(), (Vec2{0, 9}));
  EXPECT_TRUE(brief->IsDead());
  EXPECT_EQ(battle.counters.specialScore, 0);
  // There it can be hit, even if it never moves.
  const auto isThere = [&](const RoomCheckSplitData& section) {
    return std::ranges::any_of(section.avatarBounds, [&](const auto& filed) { return filed.entity == orphan; });
  };
  EXPECT_TRUE(std::ranges::any_of(battle.collisions->CurrentRoom()->roomCheckSplitDatas, isThere));

  battle.bus.Send(RoomFlowMsg{.id = MessageId::kEnterRoom, .roomId = 7, .position = {22, 0}, .flag = true});
  EXPECT_EQ(follower->GetPosition(), (Vec2{22, 0}));
}
}  // namespace

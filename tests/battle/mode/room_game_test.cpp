#include <gtest/gtest.h>

#include <optional>
#include <set>

#include "battle/battle.h"
#include "battle/careful_player.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/entity_manager.h"
#include "battle/entity/hero.h"
#include "battle/flow/pve_battle_logic.h"
#include "battle/map/map.h"
#include "battle/mode/games/room_game.h"
#include "recorded_battle.h"

namespace {
constexpr int kStones = 1006, kRoad = 1007, kIdols = 1008, kGuard = 1009;  // maps whose second room has a game

BattleSetup SetupOf(int mapId) {
  BattleSetup setup;
  setup.data.battleType = BattleType::BT_PVE;
  setup.data.battleId = mapId;
  setup.data.randFactor = 102020;
  setup.data.curPlayers = {Beginner()};
  return setup;
}

// A game in the room of a battle, without the way there.
class RoomGames : public testing::Test {
 protected:
  void Begin(std::string_view row, int mapId = kStones) {
    const BattleAssets& assets =
        GameAssets({{"games", Format(R"({"dataList":[{"id":1,{0}},{"id":2,{0}},{"id":4,{0}}]})", row)}});
    battle.emplace(SetupOf(mapId), assets);
    Input({.kind = InputKind::kStart});
    battle->Step();
    room = battle->map->roomList()[1].get();
    Enter();
  }
  void Enter() {
    battle->bus.Send(RoomFlowMsg{.id = MessageId::kEnterRoom, .roomId = room->roomId});
    hero().SetupPosition(room->GetBornPoint(), true);
  }
  void Input(const BattleInput& input) { battle->Step({&input, 1}); }
  Hero& hero() { return static_cast<Hero&>(*battle->entities->GetEntityByID(battle->entities->HeroEntityIds()[0])); }
  const RoomGame* game() { return static_cast<const PveBattleLogic&>(*battle->battleLogic).game(); }
  std::vector<Vec2> Step(int frames, std::string_view effect) {  // answers where it was shown
    std::vector<Vec2> places;
    for (; frames > 0; --frames) {
      battle->Step();
      for (const BattleEvent& event : battle->Events()) {
        const auto* shown = std::get_if<EffectShown>(&event);
        if (shown && shown->path == effect) places.push_back(shown->position);
      }
    }
    return places;
  }

  std::optional<Battle> battle;
  Room* room = nullptr;
};

TEST_F(RoomGames, AreWonByPlayingAndComeOutTheSameAgain) {
  struct Case {
    int mapId;
    std::uint64_t hash;  // that every build must reproduce
  };
  for (const Case& c : {Case{kStones, 2951350306604701779u},
                        {kRoad, 7927399337884870740u},
                        {kIdols, 2426880868469120603u},
                        {kGuard, 10523912038503514253u}}) {
    SCOPED_TRACE(c.mapId);
    RecordedBattle fought(SetupOf(c.mapId));
    CarefulPlayer player(fought.battle);
    fought.Fight([&] { return player.Play(); }, 180);
    EXPECT_TRUE(fought.battle.IsOver() && fought.battle.result.hasWin);
    EXPECT_EQ(fought.battle.StateHash(), c.hash);
    EXPECT_EQ(fought.HashOfReplay(), c.hash);
  }
}

TEST_F(RoomGames, StonesGivePointsAndSomeComeBackAtOnce) {
  Begin(R"("type":1,"parameter":"2,30,1,2,0,10|1,30,1,3,0,5","path":"A|B","disable":"1,4")");
  EXPECT_TRUE(battle->IsLimited(BattleActionLimitType::LIMIT_DODGE));
  EXPECT_TRUE(battle->IsLimited(BattleActionLimitType::LIMIT_MOVE));
  const std::vector<Vec2> first = Step(3, "A");
  ASSERT_EQ(first.size(), 1u);
  hero().SetupPosition(first[0] + Vec2{1, 0}, true);  // just near enough
  EXPECT_EQ(Step(1, "A").size(), 1u);
  EXPECT_EQ(battle->counters.specialScore, 10);
  hero().SetupPosition(*room->FindSpawnPoint("3"), true);
  EXPECT_EQ(Step(10, "B").size(), 0u);
  EXPECT_EQ(battle->counters.specialScore, 15);
  EXPECT_EQ(Step(20, "B").size(), 1u) << "all lie anew";
  battle->bus.Send(RoomFlowMsg{.id = MessageId::kRoomEnd});
  EXPECT_FALSE(battle->IsLimited(BattleActionLimitType::LIMIT_DODGE));
}

TEST_F(RoomGames, LeaveNothingBehindOnceTheBattleIsOver) {
  for (const MessageId end : {MessageId::kGameOver, MessageId::kGameFailedOver}) {
    Begin(R"("type":1,"parameter":"2,30,4,2,0,10","path":"A")");
    std::set<int> lying;
    const auto watch = [&](int frames) {
      for (; frames > 0; --frames) {
        battle->Step();
        for (const BattleEvent& event : battle->Events()) {
          const auto* shown = std::get_if<EffectShown>(&event);
          if (shown && shown->path == "A") lying.insert(shown->uid);
          if (const auto* hidden = std::get_if<EffectHidden>(&event)) lying.erase(hidden->uid);
        }
      }
    };
    watch(3);
    EXPECT_EQ(lying.size(), 4u);
    battle->bus.Send(RoomFlowMsg{.id = end});
    watch(3);
    EXPECT_TRUE(lying.empty());
  }
}

TEST_F(RoomGames, AWallHoldsTheHeroUntilHeHasSeenTheWay) {
  Begin(R"("type":2,"parameter":"0|6,5|0|10|1","path":"Way|Right|Wrong")", kRoad);
  const Box cells = room->Placed(room->asset.road->cells);
  hero().SetupPosition(room->Placed(room->asset.road->start).Center().Flat(), true);
  Input({.kind = InputKind::kStickEnter});
  Input({.kind = InputKind::kStickMove, .direction = kRight2});
  Step(60, "Way");
  EXPECT_LT(hero().GetPosition().x, cells.min.x);
  Step(60, "Way");
  EXPECT_GT(hero().GetPosition().x, cells.min.x);
}

TEST_F(RoomGames, AWrongStepIsCountedAndLeadsBack) {
  Begin(R"("type":2,"parameter":"0|6,5|0|1|1","path":"Way|Right|Wrong")", kRoad);
  const auto& road = *game()->As<SingleLineGame>();
  EXPECT_EQ(road.line(), (List<int>{2, 7, 12, 17, 22, 27})) << "without turns it is straight";
  const Vec2 start = room->Placed(room->asset.road->start).Center().Flat();
  hero().SetupPosition(start, true);
  EXPECT_EQ(Step(12, "Way").size(), 6u);
  EXPECT_TRUE(room->brokens[0]->IsBroken());
  const auto stepOn = [&](int cell, std::string_view mark) {
    hero().SetupPosition(road.CenterOf(cell), true);
    return Step(1, mark).size();
  };
  EXPECT_EQ(stepOn(2, "Right"), 1u);
  EXPECT_EQ(stepOn(7, "Right"), 1u);
  EXPECT_EQ(stepOn(2, "Right"), 0u) << "each counts once";
  EXPECT_EQ(stepOn(3, "Wrong"), 1u);
  EXPECT_EQ(battle->counters.singleLineErrorCount, 1);
  EXPECT_EQ(hero().GetPosition(), start);
  EXPECT_EQ(stepOn(2, "Right"), 1u) << "the whole way is to be walked again";
}

TEST_F(RoomGames, ABadRowIsNoGame) {
  for (const std::string_view row : {R"("type":9)", R"("type":1,"parameter":"2,30,1,nowhere,0,10","path":"A")",
                                     R"("type":2,"parameter":"0|6,5|2|8|1","path":"A|B|C")",
                                     R"("type":3,"parameter":"3|1,2|0|0","friendlyId":"1013")"}) {
    Begin(row);
    EXPECT_FALSE(game()) << row;
  }
}

TEST_F(RoomGames, TheNextWaveComesAfterItsPauseOrWhenItIsCalled) {
  Begin(R"("type":4,"parameter":"1013|3|2,100","parameter2":"20|20|20","friendlyId":"1013")", kGuard);
  const auto& guard = *game()->As<NpcProtectGame>();
  Step(40, "");
  EXPECT_FALSE(guard.guardian()) << "the player begins";
  Input({.kind = InputKind::kMiniGame, .id = int(GameMove::kStart)});
  Step(20, "");
  ASSERT_TRUE(guard.guardian());
  EXPECT_EQ(guard.guardian()->logicEntityType(), EntityType::ET_PLAYER);
  const int left = guard.FramesToNextWave(*battle);
  EXPECT_GT(left, 15);
  Step(left + 20, "");
  EXPECT_EQ(battle->counters.battleWaveCount, 2);
  EXPECT_GT(guard.FramesToNextWave(*battle), 15 * 90);
  Input({.kind = InputKind::kMiniGame, .id = int(GameMove::kNextWave)});
  Step(2, "");
  EXPECT_EQ(battle->counters.battleWaveCount, 3);
}
}  // namespace

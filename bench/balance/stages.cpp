/*
 * Turns rows of the config tables into one list of stages, each with a battle setup that still
 * lacks its hero and, where the tables have them, the power and ability asked for and the rows
 * that say so. AllStages appends them in turn: expeditions, plain stages, trials, stages whose
 * monsters grow with the best run, and races. The ways through expeditions are made in advance, by
 * sending start requests to the server's own behaviours. The tables must be loaded first, and
 * main.cpp keeps pointers into the list, so it must not change while they are used.
 */
#include "stages.h"

#include <climits>

#include "base/text.h"
#include "config/enums/trialtype.h"
#include "config/rules/progress.h"
#include "config/tables/basictrial.h"
#include "config/tables/battlearenamonster.h"
#include "config/tables/battlearenastage.h"
#include "config/tables/dailytrialgroup.h"
#include "config/tables/guildstagegroup.h"
#include "config/tables/guildstagemonster.h"
#include "config/tables/keytrial.h"
#include "config/tables/mainrogue.h"
#include "config/tables/mainwildboss.h"
#include "config/tables/randombeaconmain.h"
#include "config/tables/spacetowerstage.h"
#include "config/tables/surviveroguesub.h"
#include "config/tables/themeracestage.h"
#include "config/tables/themeracetimeline.h"
#include "config/tables/trialmonsterability.h"
#include "config/tables/worldhuntboss.h"
#include "config/tables/worldhuntmonster.h"
#include "config/tables/worldhuntstage.h"
#include "net/commands/rogue.h"
#include "net/messages/rogue.pb.h"
#include "player/rules/abilities.h"
#include "servers/game/behaviours.h"
#include "session/test_stage.h"

namespace {
// What the server offers a player who goes out again and again.
std::vector<std::vector<BattleRogueLayerData>> RunsOf(int grade) {
  constexpr std::uint64_t kNow = 1798434000;
  constexpr const char* kBlessings = R"({"buff_choose":[{"buff_id":1,"level":1,"quality":1},
      {"buff_id":6,"level":1,"quality":1},{"buff_id":5,"level":1,"quality":1},{"buff_id":21,"level":1,"quality":1}]})";
  Player player = NewPlayer(kNow);
  GameRecords own, world;
  const Players players{"nowhere"};
  const Behaviours behaviours;
  Caller caller{.id = 1, .now = kNow, .player = player, .own = own, .world = world, .players = players};
  player.set_guardianlevel(30);
  player.mutable_roguerecord()->set_grade(99);
  std::vector<std::vector<BattleRogueLayerData>> runs;
  // One player starts all the runs, so what a start changes in him carries over to the next.
  // Energy is added before each, lest earlier starts use it up.
  for (int i = 0; i < kMostFights; ++i) {
    Give(player, kEnergy, 1000);
    Messages::RogueStartRequest request;
    Messages::RogueStartResponse reply;
    request.set_grade(std::uint32_t(grade));
    behaviours.Run("RogueStart", caller, request, reply);
    auto& stages = runs.emplace_back();
    for (const Messages::RogueStageInfo& stage : reply.stageinfolist()) {
      // Run i takes room i, counted round: of three rooms, runs 0 to 3 take 0, 1, 2 and 0. This
      // needs at least one room in each stage.
      const Messages::RogueRoomInfo& room = stage.roomlist(i % stage.roomlist_size());
      // Rooms are reduced to two kinds: a single buff offers the four fixed choices above, and
      // anything else becomes a coupon room that adds 50, though rogueEventId keeps what the
      // server chose.
      const bool isBlessing = room.eventid() == std::uint32_t(RogueEventType::RET_SingleBuff);
      const int id = int(stage.index());
      stages.push_back(
          {.stageIndex = id,
           .roomDatas = {{.roomId = id,
                          .serverRoomId = id,
                          .rogueEventId = int(room.eventid()),
                          .rogueEventType = isBlessing ? RogueEventType::RET_SingleBuff : RogueEventType::RET_Coupon,
                          .mapId = int(room.mapid()),
                          .eventParams = isBlessing ? kBlessings : R"({"add":50})"}}});
    }
  }
  return runs;
}

// The name, such as 8:1 for row 1 of battle type 8, is also what TestStage makes the setup from.
template <class Row>
void AddAll(std::vector<Stage>& stages, BattleType type, std::string table) {
  for (const Row& row : GetConfigDic<Row>()) {
    const std::string name = Format("{0}:{1}", int(type), row.id);
    stages.push_back({.name = name,
                      .setup = {.data = TestStage(name)},
                      .power = row.rolePowerShow,
                      .ability = int(NeededAbility(row.abilityParam)),
                      .rows = {{table, row.id}}});
  }
}

// Each with the monsters of every step of the best run. Their table also tells the power, but for that of the arena.
template <class Row, class Monsters>
void AddByProgress(std::vector<Stage>& stages, BattleType type, const std::string& table) {
  const auto& steps = GetConfigDic<Monsters>();
  for (int i = 0; i < steps.size(); ++i) {
    const MainLine best = MainLinePosition(steps[i].mainRogue);
    // Steps must stand in order of progress, for each holds until the expedition of the next,
    // whose guardianLevel bounds the rows: if it is 20, a row with needLv 20 stays and one with 21
    // is left out. The last step has no bound.
    const int next = i + 1 < steps.size() ? MainLinePosition(steps[i + 1].mainRogue).grade : 0;
    const int guardian = next ? GetConfigDic<MainrogueData>().Find(next)->guardianLevel : INT_MAX;
    for (const Row& row : GetConfigDic<Row>()) {
      if constexpr (requires { row.needLv; }) {
        if (row.needLv > guardian) continue;  // nobody meets these monsters there
      }
      const std::string name = Format("{0}:{1}", int(type), row.id);
      Stage& stage =
          stages.emplace_back(Stage{.name = Format("{0}@{1}", name, best.grade), .setup = {.data = TestStage(name)}});
      stage.setup.bestRun = best;
      if (type == BattleType::BT_ARENA) stage.setup.data.trialTplId = best.Value();
      // Decided at compile time by the columns of Monsters. Without a power of its own, the stage
      // borrows that of the world hunt row for the same progress, and its rows stay empty, so Set
      // in main.cpp writes nothing for it.
      if constexpr (requires { steps[i].rolePowerShow; }) {
        stage.power = steps[i].rolePowerShow;
        stage.rows = {{table, steps[i].id}};
      } else {
        stage.power = RowOfProgress<WorldhuntmonsterData>(best)->rolePowerShow;
      }
    }
  }
}

void AddRaces(std::vector<Stage>& stages) {
  constexpr int kGunner = 2;
  const auto week = GetConfigDic<ThemeracetimelineData>().Find(1);
  // Both lists are nested alike, first by grade and then by group: the third group in groups[1]
  // has the third number in times[1] as its seconds.
  const auto groups = CellList<std::string_view>(week->stageGroup),
             times = CellList<std::string_view>(week->stageBattleTime);
  for (int grade = 0; grade < groups.size(); ++grade) {
    for (int i = 0; i < IntList(groups[grade]).size(); ++i) {
      const int group = IntList(groups[grade])[i];
      Stage& stage = stages.emplace_back(Stage{.name = Format("{0}:{1}", int(BattleType::BT_THEME_RACE), group)});
      stage.role = kGunner;
      BattleData& data = stage.setup.data;
      data.battleType = BattleType::BT_THEME_RACE;
      data.race.layerIndex = 1;
      data.race.secondsLeft = IntList(times[grade])[i];
      for (const ThemeracestageData& row : GetConfigDic<ThemeracestageData>()) {
        if (row.groupId != group) continue;
        data.race.layers.push_back(
            {.type = row.type, .layerSort = row.sort, .tplId = row.id, .mapId = row.mapId, .roomId = row.sort});
      }
      // The battle opens on the map of the first layer in table order, so a group needs at least
      // one row.
      data.battleId = data.race.layers.front().mapId;
    }
  }
}

}  // namespace

std::vector<Stage> AllStages() {
  std::vector<Stage> stages;
  // Table order matters here: TellWorth takes the last expeditions within a hero's power as those
  // at his limit.
  for (const MainrogueData& row : GetConfigDic<MainrogueData>()) {
    Stage& run = stages.emplace_back(Stage{.name = Format("run:{0}", row.id)});
    run.power = row.rolePowerShow;
    run.ability = int(NeededAbility(row.abilityParam));
    run.runs = RunsOf(row.id);
    run.rows = {{"mainRogue", row.id}};
    run.setup.data.battleType = BattleType::BT_ROGUE_PVE;
    run.setup.data.trialType = int(TrialType::Rogue);
    run.setup.data.trialGradeId = row.id;
    run.setup.data.run.stageIndex = 1;
    run.setup.data.run.info.emplace();
  }
  AddAll<DailytrialgroupData>(stages, BattleType::BT_DAILY_PVE, "dailyTrialGroup");
  AddAll<KeytrialData>(stages, BattleType::BT_PROP_PVE, "keyTrial");
  AddAll<SpacetowerstageData>(stages, BattleType::BT_SPACE_TOWER, "spaceTowerStage");
  AddAll<SurviveroguesubData>(stages, BattleType::BT_SURVIVE_ROGUE, "surviveRogueSub");
  AddAll<MainwildbossData>(stages, BattleType::BT_WILD_BOSS, "mainWildBoss");
  AddAll<RandombeaconmainData>(stages, BattleType::BT_RAND_BEACON, "randomBeaconMain");
  for (const BasictrialData& trial : GetConfigDic<BasictrialData>()) {
    const IntList maps(trial.setMap);
    for (const TrialmonsterabilityData& row : GetConfigDic<TrialmonsterabilityData>()) {
      // mapNum counts from 1: with three maps, 3 picks maps[2] and 4 is skipped.
      if (row.groupId != trial.monsterArg || row.mapNum > maps.size()) continue;
      Stage& stage = stages.emplace_back(Stage{.name = Format("trial:{0}:{1}", trial.id, row.mapNum)});
      stage.power = row.rolePowerShow;
      stage.ability = int(NeededAbility(trial.abilityParam));
      // Power differs by map, but the ability is the trial's, in a row that its maps share. With
      // both rows named, Set can give them all the power of the hardest map.
      stage.rows = {{"trialMonsterAbility", row.id}, {"basicTrial", trial.id}};
      stage.setup.data.battleType = BattleType::BT_PVE;
      stage.setup.data.battleId = maps[row.mapNum - 1];
      stage.setup.data.battleMapId = row.mapNum;
      stage.setup.basicTrial = trial.id;
    }
  }
  // Both kinds of world boss name the same rows, so Set writes one power for the two, that of the
  // harder.
  AddByProgress<WorldhuntstageData, WorldhuntmonsterData>(stages, BattleType::BT_WORLD_BOSS_NORMAL, "worldHuntMonster");
  AddByProgress<WorldhuntbossData, WorldhuntmonsterData>(stages, BattleType::BT_WORLD_BOSS, "worldHuntMonster");
  AddByProgress<BattlearenastageData, BattlearenamonsterData>(stages, BattleType::BT_ARENA, "battleArenaMonster");
  AddByProgress<GuildstagegroupData, GuildstagemonsterData>(stages, BattleType::BT_GUILD_PVE, "guildStageMonster");
  AddRaces(stages);
  return stages;
}

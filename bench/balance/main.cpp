#include <algorithm>
#include <atomic>
#include <climits>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <string>
#include <thread>
#include <vector>

#include "base/preferences.h"
#include "base/text.h"
#include "battle/careful_player.h"
#include "battle/data/build/theme_race_build.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/mode/survive/survive_rogue_battle_logic.h"
#include "config/enums/trialtype.h"
#include "config/rules/progress.h"
#include "config/tables/basictrial.h"
#include "config/tables/battlearenastage.h"
#include "config/tables/dailytrialgroup.h"
#include "config/tables/guildstagegroup.h"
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
#include "game_assets.h"
#include "grown_hero.h"
#include "net/commands/rogue.h"
#include "net/messages/rogue.pb.h"
#include "player/rules/abilities.h"
#include "run_player.h"
#include "servers/game/behaviours.h"
#include "session/test_stage.h"
#include "temporary_folder.h"

// Whether stages are as hard as they say: a careful player fights each of them ten times, with the gear of somebody who
// has the power that it asks for, and again with that of somebody who is warned. Tables are read from data/ itself, so
// a number can be changed and tried at once.
//
//   balance                     the table of all stages
//   balance run:2 5: 7:1        some of them: runs, and others as `--battle` names them
//   balance --level 12 run:2    with the gear of that level in place of the power's
//   balance --fights 3 5:       fewer fights of each
//
// Where monsters grow with the player's best run, its number follows: 15:1@7.

namespace {
constexpr int kMostFights = 10, kMostSeconds = 400;
constexpr double kWarned = 0.8;  // the share of the needed power below which the panel turns red

struct Stage {
  std::string name;
  BattleSetup setup;
  int power = 0, ability = 0;
  std::vector<std::vector<BattleRogueLayerData>> runs = {};  // another one for each fight
  int role = 0;                                              // of a race, which brings a hero of its own
};

struct Outcome {
  bool isWon = false;
  int seconds = 0, health = 0;  // per cent
};

// ----- The stages -----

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
  for (int i = 0; i < kMostFights; ++i) {
    Give(player, kEnergy, 1000);
    Messages::RogueStartRequest request;
    Messages::RogueStartResponse reply;
    request.set_grade(std::uint32_t(grade));
    behaviours.Run("RogueStart", caller, request, reply);
    auto& stages = runs.emplace_back();
    for (const Messages::RogueStageInfo& stage : reply.stageinfolist()) {
      const Messages::RogueRoomInfo& room = stage.roomlist(i % stage.roomlist_size());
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

template <class Row>
void AddAll(std::vector<Stage>& stages, BattleType type) {
  for (const Row& row : GetConfigDic<Row>()) {
    const std::string name = Format("{0}:{1}", int(type), row.id);
    stages.push_back({name, {.data = TestStage(name)}, row.rolePowerShow, int(NeededAbility(row.abilityParam))});
  }
}

// The highest guardian level of those who meet these monsters.
int GuardianAt(const WorldhuntmonsterData& monsters) {
  const auto next = GetConfigDic<WorldhuntmonsterData>().Find(monsters.id + 1);
  return next ? GetConfigDic<MainrogueData>().Find(MainLinePosition(next->mainRogue).grade)->guardianLevel : INT_MAX;
}

// Each with the monsters of every other step of the best run, whose table also tells the power.
template <class Row>
void AddByProgress(std::vector<Stage>& stages, BattleType type) {
  for (const WorldhuntmonsterData& monsters : GetConfigDic<WorldhuntmonsterData>()) {
    const MainLine best = MainLinePosition(monsters.mainRogue);
    for (const Row& row : GetConfigDic<Row>()) {
      if constexpr (requires { row.needLv; }) {
        if (row.needLv > GuardianAt(monsters)) continue;
      }
      const std::string name = Format("{0}:{1}", int(type), row.id);
      stages.push_back({Format("{0}@{1}", name, best.grade), {.data = TestStage(name)}});
      Stage& stage = stages.back();
      stage.power = monsters.rolePowerShow;
      stage.setup.bestRun = best;
      if (type == BattleType::BT_ARENA) stage.setup.data.trialTplId = best.Value();
    }
  }
}

void AddRaces(std::vector<Stage>& stages) {
  constexpr int kGunner = 2;
  const auto week = GetConfigDic<ThemeracetimelineData>().Find(1);
  const auto groups = CellList<std::string_view>(week->stageGroup),
             times = CellList<std::string_view>(week->stageBattleTime);
  for (int grade = 0; grade < groups.size(); ++grade) {
    for (int i = 0; i < IntList(groups[grade]).size(); ++i) {
      const int group = IntList(groups[grade])[i];
      stages.push_back({Format("{0}:{1}", int(BattleType::BT_THEME_RACE), group), {}});
      Stage& stage = stages.back();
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
      data.battleId = data.race.layers.front().mapId;
    }
  }
}

std::vector<Stage> AllStages() {
  std::vector<Stage> stages;
  for (const MainrogueData& row : GetConfigDic<MainrogueData>()) {
    stages.push_back(
        {Format("run:{0}", row.id), {}, row.rolePowerShow, int(NeededAbility(row.abilityParam)), RunsOf(row.id)});
    Stage& run = stages.back();
    run.setup.data.battleType = BattleType::BT_ROGUE_PVE;
    run.setup.data.trialType = int(TrialType::Rogue);
    run.setup.data.trialGradeId = row.id;
    run.setup.data.run.stageIndex = 1;
    run.setup.data.run.info.emplace();
  }
  AddAll<DailytrialgroupData>(stages, BattleType::BT_DAILY_PVE);
  AddAll<KeytrialData>(stages, BattleType::BT_PROP_PVE);
  AddAll<SpacetowerstageData>(stages, BattleType::BT_SPACE_TOWER);
  AddAll<SurviveroguesubData>(stages, BattleType::BT_SURVIVE_ROGUE);
  AddAll<MainwildbossData>(stages, BattleType::BT_WILD_BOSS);
  AddAll<RandombeaconmainData>(stages, BattleType::BT_RAND_BEACON);
  for (const BasictrialData& trial : GetConfigDic<BasictrialData>()) {
    const IntList maps(trial.setMap);
    for (const TrialmonsterabilityData& row : GetConfigDic<TrialmonsterabilityData>()) {
      if (row.groupId != trial.monsterArg || row.mapNum > maps.size()) continue;
      stages.push_back({Format("trial:{0}:{1}", trial.id, row.mapNum),
                        {},
                        row.rolePowerShow,
                        int(NeededAbility(trial.abilityParam))});
      Stage& stage = stages.back();
      stage.setup.data.battleType = BattleType::BT_PVE;
      stage.setup.data.battleId = maps[row.mapNum - 1];
      stage.setup.data.battleMapId = row.mapNum;
      stage.setup.basicTrial = trial.id;
    }
  }
  AddByProgress<WorldhuntstageData>(stages, BattleType::BT_WORLD_BOSS_NORMAL);
  AddByProgress<WorldhuntbossData>(stages, BattleType::BT_WORLD_BOSS);
  AddByProgress<BattlearenastageData>(stages, BattleType::BT_ARENA);
  AddByProgress<GuildstagegroupData>(stages, BattleType::BT_GUILD_PVE);
  AddRaces(stages);
  return stages;
}

// ----- The fights -----

// To ask for the game's assets again would also bring its packed tables back.
const BattleAssets& Assets() {
  static const BattleAssets& assets = GameAssets();
  return assets;
}

int LevelOf(double power) {
  int level = 1;
  while (level < kHighestLevel && double(FightValueOf(GrownHero(level)).Total()) < power) ++level;
  return level;
}

// Takes the first of what a new level offers.
class SurvivePlayer : public CarefulPlayer {
 public:
  explicit SurvivePlayer(Battle& battle) : CarefulPlayer(battle), battle_(battle) {}
  std::vector<BattleInput> Play() {
    const SurviveChoice* choice = static_cast<const SurviveRogueBattleLogic&>(*battle_.battleLogic).events().choice();
    if (choice) return {{.kind = InputKind::kChoice, .id = choice->buffIds.front()}};
    return CarefulPlayer::Play();
  }

 private:
  Battle& battle_;
};

template <class Bot>
Outcome Fight(const BattleSetup& setup) {
  Battle battle(setup, Assets());
  Bot bot(battle);
  int health = 1000;
  while (!battle.IsOver() && health > 0 && battle.frameCount() < kMostSeconds * 15) {
    std::vector<BattleInput> inputs = bot.Play();
    for (BattleInput& input : inputs) input.userId = setup.data.curPlayers[0].userId;
    battle.Step(inputs);
    IEntity* hero = battle.entities->GetEntityByID(battle.entities->HeroEntityIds()[0]);
    health = hero ? hero->AsAvatar()->healthMgr->GetHpRate() : 0;
  }
  return {battle.IsOver() && battle.result.hasWin && health > 0, battle.frameCount() / 15, health / 10};
}

Outcome Fight(const Stage& stage, int level, int number) {
  BattleSetup setup = stage.setup;
  setup.data.curPlayers = {stage.role ? ThemeRaceBuild::Make(stage.role, GrownHero(level).avatarData)
                                      : GrownHero(level)};
  setup.data.randFactor = 1000 + 77 * number;
  setup.data.growthAbility = stage.ability - AbilityOf(level);
  if (setup.data.battleType == BattleType::BT_SURVIVE_ROGUE) return Fight<SurvivePlayer>(setup);
  if (stage.runs.empty() && !stage.role) return Fight<CarefulPlayer>(setup);
  if (!stage.role) setup.data.run.stages = stage.runs[std::size_t(number)];
  return Fight<RunPlayer>(setup);
}

struct Row {
  const Stage* stage = nullptr;
  int level = 0;
  std::vector<Outcome> outcomes;

  int Wins() const { return int(std::ranges::count(outcomes, true, &Outcome::isWon)); }
  int Mean(int Outcome::*value) const {  // of those that were won, if there are any
    int sum = 0, count = 0;
    for (const Outcome& one : outcomes) {
      if (Wins() == 0 || one.isWon) sum += one.*value, ++count;
    }
    return sum / count;
  }
};

void FightAll(std::vector<Row>& rows, std::size_t fights) {
  std::atomic<std::size_t> next = 0;
  std::vector<std::jthread> threads;
  for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency() / 2); ++i) {
    threads.emplace_back([&] {
      for (std::size_t one = next++; one < rows.size() * fights; one = next++) {
        Row& row = rows[one / fights];
        row.outcomes[one % fights] = Fight(*row.stage, row.level, int(one % fights));
      }
    });
  }
}

ConfigManager::Source TablesOf(std::string folder) {
  return [folder = std::move(folder)](std::string_view path) -> std::optional<std::string> {
    std::ifstream file(folder + std::string(path.substr(path.rfind('/') + 1)) + ".json", std::ios::binary);
    if (!file) return {};
    return BlackTortoise::StrEncryptToBytes({std::istreambuf_iterator<char>(file), {}});
  };
}
}  // namespace

int main(int count, char** arguments) {
  int fixedLevel = 0;
  std::size_t fights = kMostFights;
  std::vector<std::string_view> wanted(arguments + 1, arguments + count);
  while (wanted.size() > 1 && wanted[0].starts_with("--")) {
    if (wanted[0] == "--level") fixedLevel = std::clamp(Int(wanted[1]), 1, kHighestLevel);
    if (wanted[0] == "--fights") fights = std::size_t(std::clamp(Int(wanted[1]), 1, kMostFights));
    wanted.erase(wanted.begin(), wanted.begin() + 2);
  }
  Assets();
  ConfigManager::Instance().SetSource(TablesOf(GAME_TABLES "/"));
  const TemporaryFolder folder;
  Preferences preferences;
  UserInfoManager nobody(folder.path, preferences);  // without books: the weapons have skills of their own

  const std::vector<Stage> stages = AllStages();
  std::vector<Row> rows;
  for (const Stage& stage : stages) {
    const auto isMeant = [&](std::string_view name) {
      return name == stage.name || (name.ends_with(':') && stage.name.starts_with(name));
    };
    if (!wanted.empty() && std::ranges::none_of(wanted, isMeant)) continue;
    const std::vector<Outcome> none(fights);
    rows.push_back({&stage, fixedLevel ? fixedLevel : LevelOf(stage.power), none});
    const int warned = LevelOf(stage.power * kWarned) - 1;  // the highest that is told so
    if (!fixedLevel && warned > 0) rows.push_back({&stage, warned, none});
  }
  FightAll(rows, fights);
  std::printf("%-12s%8s%8s%8s%6s%9s%9s\n", "stage", "asks", "power", "level", "wins", "seconds", "health %");
  for (const Row& row : rows) {
    std::printf("%-12s%8d%8d%8d%6d%9d%9d\n", row.stage->name.c_str(), row.stage->power,
                int(FightValueOf(GrownHero(row.level)).Total()), row.level, row.Wins(), row.Mean(&Outcome::seconds),
                row.Mean(&Outcome::health));
  }
}

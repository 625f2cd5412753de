#include "battle/mode/stage_strength.h"

#include <optional>

#include "base/log.h"
#include "battle/battle.h"
#include "config/cells.h"
#include "config/rules/progress.h"
#include "config/tables/basictrial.h"
#include "config/tables/basictrialmonsterlv.h"
#include "config/tables/battlearenamonster.h"
#include "config/tables/dailytrialgroup.h"
#include "config/tables/guildstagegroup.h"
#include "config/tables/guildstagemonster.h"
#include "config/tables/keytrial.h"
#include "config/tables/mainrogue.h"
#include "config/tables/mainwildboss.h"
#include "config/tables/randombeaconfix.h"
#include "config/tables/randombeaconmain.h"
#include "config/tables/roguestage.h"
#include "config/tables/spacetowerstage.h"
#include "config/tables/spacetowertestgroup.h"
#include "config/tables/surviveroguesub.h"
#include "config/tables/themeracestage.h"
#include "config/tables/trialmonsterability.h"
#include "config/tables/worldhuntboss.h"
#include "config/tables/worldhuntmonster.h"
#include "config/tables/worldhuntstage.h"

namespace {
constexpr int kOwnAbility = 1;  // a stage with strengths of its own; others follow the player's progress
constexpr int kGivesBuffs = 1;  // type of a beacon's feature
constexpr int kIsOn = 1;

template <class Row, class Test>
const Row* FirstOf(Test test) {
  for (const Row& row : GetConfigDic<Row>()) {
    if (test(row)) return &row;
  }
  return nullptr;
}

List<int> Buffs(std::string_view cell) {
  const IntList buffs(cell);
  return {buffs.begin(), buffs.end()};
}

template <class Row>
std::string_view CoopFix(const Row& row) {
  return row.coopSwitch == kIsOn ? row.coopFix : std::string_view();
}

StageStrength OfTrial(const Battle& battle) {
  const auto trial = GetConfigDic<BasictrialData>().Find(battle.setup.basicTrial);
  const auto& buffs = battle.setup.mapBuffIds;
  StageStrength strength{.mapBuffs = {buffs.begin(), buffs.end()}};
  if (!trial) return strength;
  strength.growth = trial->abilityMonsterParam;
  const auto* stage = FirstOf<TrialmonsterabilityData>([&](const TrialmonsterabilityData& row) {
    return row.groupId == trial->monsterArg && row.mapNum == battle.data.battleMapId;
  });
  if (!stage) return strength;
  strength.monsterFix = stage->stageMonsterFix;
  if (stage->type == kOwnAbility) {
    strength.monsterAbility = stage->monsterAbility;
  } else if (const auto* reached = RowOfProgress<BasictrialmonsterlvData>(battle.setup.bestRun)) {
    strength.monsterAbility = reached->monsterAbility;
  }
  return strength;
}

List<int> BuffsOfTests(const BattleData& data) {
  List<int> buffs;
  for (const int id : data.spaceTowerTestData) {
    const auto test = GetConfigDic<SpacetowertestgroupData>().Find(id);
    if (test && test->mapBuffId > 0) buffs.push_back(test->mapBuffId);
  }
  return buffs;
}

List<int> BuffsOfBeacon(const BattleData& data) {
  List<int> buffs;
  for (const int id : data.spaceTowerTestData) {
    const auto feature = GetConfigDic<RandombeaconfixData>().Find(id);
    if (!feature || feature->type != kGivesBuffs) continue;
    for (const int buff : IntList(feature->mapBuff)) buffs.push_back(buff);
  }
  return buffs;
}

List<int> BuffsOfGuild(const BattleData& data, std::string_view ofStage) {
  List<int> buffs = Buffs(ofStage);
  buffs.insert(buffs.end(), data.spaceTowerTestData.begin(), data.spaceTowerTestData.end());
  return buffs;
}

using Found = std::optional<StageStrength>;  // nothing where the stage has no row

Found OfDailyTrial(const BattleData& data) {
  const auto* row = FirstOf<DailytrialgroupData>(
      [&](const auto& stage) { return stage.groupId == data.trialTplId && stage.grade == data.trialGradeId; });
  if (!row) return {};
  return {{row->monsterAbility, {}, CoopFix(*row), row->abilityMonsterParam, Buffs(row->mapBuff)}};
}

template <class Row>
const Row* StageOfGroup(const BattleData& data) {
  return FirstOf<Row>(
      [&](const Row& stage) { return stage.groupId == data.trialTplId && stage.sort == data.trialGradeId; });
}

Found OfKeyTrial(const BattleData& data) {
  const auto* row = StageOfGroup<KeytrialData>(data);
  if (!row) return {};
  return {{row->monsterAbility, {}, CoopFix(*row), row->abilityMonsterParam, Buffs(row->mapBuff)}};
}

Found OfTower(const BattleData& data) {
  const auto* row = StageOfGroup<SpacetowerstageData>(data);
  if (!row) return {};
  return {{row->monsterAbility, {}, {}, row->abilityMonsterParam, BuffsOfTests(data)}};
}

Found OfRun(const BattleData& data) {
  const auto run = GetConfigDic<MainrogueData>().Find(data.trialGradeId);
  const auto* row = FirstOf<RoguestageData>(
      [&](const auto& stage) { return stage.grade == data.trialGradeId && stage.sort == data.run.stageIndex; });
  if (!run || !row) return {};
  return {{row->monsterAbility, row->stageMonsterFix, {}, run->abilityMonsterParam, Buffs(run->mapBuff)}};
}

// How strong its monsters are, its time line says.
Found OfSurviveRun(const BattleData& data) {
  const auto* row = FirstOf<SurviveroguesubData>(
      [&](const auto& stage) { return stage.groupId == data.trialTplId && stage.grade == data.trialGradeId; });
  if (!row) return {};
  return {{.growth = row->abilityMonsterParam, .mapBuffs = Buffs(row->mapBuff)}};
}

Found OfWildBoss(const BattleData& data) {
  const auto row = GetConfigDic<MainwildbossData>().Find(data.trialTplId);
  if (!row) return {};
  return {{row->monsterAbility, row->monsterFix, {}, row->abilityMonsterParam, Buffs(row->mapBuff)}};
}

Found OfBeacon(const BattleData& data) {
  const auto row = GetConfigDic<RandombeaconmainData>().Find(data.trialTplId);
  if (!row) return {};
  return {{row->monsterAbility, row->monsterFix, CoopFix(*row), row->abilityMonsterParam, BuffsOfBeacon(data)}};
}

Found OfRace(const BattleData& data) {
  for (const ThemeRaceLayerData& layer : data.race.layers) {
    if (layer.layerSort != data.race.layerIndex) continue;
    const auto row = GetConfigDic<ThemeracestageData>().Find(layer.tplId);
    return row ? Found({row->monsterAbility, row->stageMonsterFix}) : std::nullopt;
  }
  return {};
}

Found OfArena(const Battle& battle) {
  const int progress = battle.data.trialTplId;
  const auto* row = RowOfProgress<BattlearenamonsterData>({progress / 1000, progress % 1000});
  if (!row) return {};
  const auto& buffs = battle.setup.mapBuffIds;
  return {{.monsterAbility = row->monsterAbility, .mapBuffs = {buffs.begin(), buffs.end()}}};
}

Found OfHunt(const Battle& battle, std::string_view monsterFix, std::string_view mapBuffs) {
  const auto* row = RowOfProgress<WorldhuntmonsterData>(battle.setup.bestRun);
  if (!row) return {};
  return {{row->monsterAbility, monsterFix, {}, row->abilityMonsterParam, Buffs(mapBuffs)}};
}

Found OfHuntedBoss(const Battle& battle) {
  const auto boss = GetConfigDic<WorldhuntbossData>().Find(battle.data.trialTplId);
  return boss ? OfHunt(battle, boss->bossFix, boss->mapBuff) : std::nullopt;
}

Found OfHuntStage(const Battle& battle) {
  const auto stage = GetConfigDic<WorldhuntstageData>().Find(battle.data.trialTplId);
  return stage ? OfHunt(battle, stage->stageFix, stage->mapBuff) : std::nullopt;
}

Found OfGuild(const Battle& battle) {
  const auto* row = RowOfProgress<GuildstagemonsterData>(battle.setup.bestRun);
  const auto stage = GetConfigDic<GuildstagegroupData>().Find(battle.data.trialTplId);
  if (!row || !stage) return {};
  const List<int> buffs = BuffsOfGuild(battle.data, stage->mapBuff);
  return {{row->monsterAbility, stage->monsterFix, {}, row->abilityMonsterParam, buffs}};
}

Found OfStage(const Battle& battle) {
  switch (battle.data.battleType) {
    case BattleType::BT_DAILY_PVE:
      return OfDailyTrial(battle.data);
    case BattleType::BT_PROP_PVE:
      return OfKeyTrial(battle.data);
    case BattleType::BT_ROGUE_PVE:
      return OfRun(battle.data);
    case BattleType::BT_SURVIVE_ROGUE:
      return OfSurviveRun(battle.data);
    case BattleType::BT_SPACE_TOWER:
      return OfTower(battle.data);
    case BattleType::BT_WILD_BOSS:
      return OfWildBoss(battle.data);
    case BattleType::BT_RAND_BEACON:
      return OfBeacon(battle.data);
    case BattleType::BT_THEME_RACE:
      return OfRace(battle.data);
    case BattleType::BT_ARENA:
      return OfArena(battle);
    case BattleType::BT_WORLD_BOSS:
      return OfHuntedBoss(battle);
    case BattleType::BT_WORLD_BOSS_NORMAL:
      return OfHuntStage(battle);
    case BattleType::BT_GUILD_PVE:
      return OfGuild(battle);
    default:
      return OfTrial(battle);
  }
}
}  // namespace

StageStrength StrengthOf(const Battle& battle) {
  const Found strength = OfStage(battle);
  if (!strength) Log::Error("Not found groupData");
  return strength.value_or(StageStrength());
}

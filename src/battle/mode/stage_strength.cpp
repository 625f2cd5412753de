#include "battle/mode/stage_strength.h"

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

const ThemeracestageData* StageOfRace(const BattleData& data) {
  for (const ThemeRaceLayerData& layer : data.race.layers) {
    if (layer.layerSort == data.race.layerIndex) return GetConfigDic<ThemeracestageData>().Find(layer.tplId).get();
  }
  return nullptr;
}
}  // namespace

StageStrength StrengthOf(const Battle& battle) {
  const BattleData& data = battle.data;
  const int group = data.trialTplId, grade = data.trialGradeId;
  const auto isChosen = [&](const auto& row) { return row.groupId == group && row.sort == grade; };
  switch (data.battleType) {
    case BattleType::BT_DAILY_PVE:
      if (const auto* row = FirstOf<DailytrialgroupData>(
              [&](const auto& stage) { return stage.groupId == group && stage.grade == grade; })) {
        return {row->monsterAbility, {}, CoopFix(*row), row->abilityMonsterParam, Buffs(row->mapBuff)};
      }
      break;
    case BattleType::BT_PROP_PVE:
      if (const auto* row = FirstOf<KeytrialData>(isChosen)) {
        return {row->monsterAbility, {}, CoopFix(*row), row->abilityMonsterParam, Buffs(row->mapBuff)};
      }
      break;
    case BattleType::BT_ROGUE_PVE: {
      const auto run = GetConfigDic<MainrogueData>().Find(grade);
      const auto* row = FirstOf<RoguestageData>(
          [&](const auto& stage) { return stage.grade == grade && stage.sort == data.run.stageIndex; });
      if (!run || !row) break;
      return {row->monsterAbility, row->stageMonsterFix, {}, run->abilityMonsterParam, Buffs(run->mapBuff)};
    }
    case BattleType::BT_SURVIVE_ROGUE:  // its time line says how strong they are
      if (const auto* row = FirstOf<SurviveroguesubData>(
              [&](const auto& stage) { return stage.groupId == group && stage.grade == grade; })) {
        return {.growth = row->abilityMonsterParam, .mapBuffs = Buffs(row->mapBuff)};
      }
      break;
    case BattleType::BT_SPACE_TOWER:
      if (const auto* row = FirstOf<SpacetowerstageData>(isChosen)) {
        return {row->monsterAbility, {}, {}, row->abilityMonsterParam, BuffsOfTests(data)};
      }
      break;
    case BattleType::BT_WILD_BOSS:
      if (const auto row = GetConfigDic<MainwildbossData>().Find(group)) {
        return {row->monsterAbility, row->monsterFix, {}, row->abilityMonsterParam, Buffs(row->mapBuff)};
      }
      break;
    case BattleType::BT_RAND_BEACON:
      if (const auto row = GetConfigDic<RandombeaconmainData>().Find(group)) {
        return {row->monsterAbility, row->monsterFix, CoopFix(*row), row->abilityMonsterParam, BuffsOfBeacon(data)};
      }
      break;
    case BattleType::BT_THEME_RACE:
      if (const auto* row = StageOfRace(data)) return {row->monsterAbility, row->stageMonsterFix};
      break;
    case BattleType::BT_ARENA: {
      const auto* row = RowOfProgress<BattlearenamonsterData>({group / 1000, group % 1000});
      if (!row) break;
      const auto& buffs = battle.setup.mapBuffIds;
      return {.monsterAbility = row->monsterAbility, .mapBuffs = {buffs.begin(), buffs.end()}};
    }
    case BattleType::BT_WORLD_BOSS:
    case BattleType::BT_WORLD_BOSS_NORMAL: {
      const auto* row = RowOfProgress<WorldhuntmonsterData>(battle.setup.bestRun);
      const auto boss = GetConfigDic<WorldhuntbossData>().Find(group);
      const auto stage = GetConfigDic<WorldhuntstageData>().Find(group);
      const bool isBoss = data.battleType == BattleType::BT_WORLD_BOSS;
      if (!row || (isBoss ? !boss : !stage)) break;
      return {row->monsterAbility,
              isBoss ? boss->bossFix : stage->stageFix,
              {},
              row->abilityMonsterParam,
              Buffs(isBoss ? boss->mapBuff : stage->mapBuff)};
    }
    case BattleType::BT_GUILD_PVE: {
      const auto* row = RowOfProgress<GuildstagemonsterData>(battle.setup.bestRun);
      const auto stage = GetConfigDic<GuildstagegroupData>().Find(group);
      if (!row || !stage) break;
      return {row->monsterAbility, stage->monsterFix, {}, row->abilityMonsterParam, BuffsOfGuild(data, stage->mapBuff)};
    }
    default:
      return OfTrial(battle);
  }
  Log::Error("Not found groupData");
  return {};
}

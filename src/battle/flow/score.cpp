#include "battle/flow/score.h"

#include <algorithm>

#include "battle/battle.h"
#include "battle/entity/avatar.h"
#include "battle/entity/components/health_mgr.h"
#include "battle/entity/entity_manager.h"
#include "config/cells.h"
#include "config/enums/battleendscoretype.h"
#include "config/tables/trialmapscoregroup.h"

int HitsTaken(const Battle& battle) { return battle.counters.curHitCount + battle.counters.battleHitCount; }

namespace {
// A team's clock begins with its fight, for which all have to come in.
int FramesInRoom(const Battle& battle) { return battle.setup.isTeam && !IsFought(battle) ? 0 : battle.RoomFrames(); }
}  // namespace

int SecondsFought(const Battle& battle) {
  return (battle.counters.battleTotalFrames + FramesInRoom(battle)) / kFramesPerSecond;
}
int SecondsInRoom(const Battle& battle) { return FramesInRoom(battle) / kFramesPerSecond; }

bool IsFought(const Battle& battle) {
  const auto& entered = battle.counters.roomStartFrame;
  return entered && battle.counters.spawnStartFrame > *entered;
}

Fixed PathProgress(const Avatar& monster) {
  const Fixed left = Distance(monster.GetPosition(), monster.pathEndVec) * 1000;
  return Max(1000 - left / Distance(monster.startPosVec, monster.pathEndVec), 0);
}

// "0,30|5,20|10,10": the first limit that isn't exceeded gives its energy.
int GetHitEnergy(const Battle& battle, std::string_view hitMapScore) {
  for (const auto& [limit, energy] : PairList(hitMapScore)) {
    if (HitsTaken(battle) <= limit) return energy;
  }
  return 0;
}

bool IsConditionCompleted(const Battle& battle, const TrialmapscoregroupData& condition) {
  const auto [first, second] = CellFields<int, 2>(condition.scoreArg);
  const Battle::Counters& counters = battle.counters;
  const auto type = BattleEndScoreType(condition.scoreType);
  switch (type) {
    case BattleEndScoreType::BEST_BATTLE_TIME:
      return SecondsFought(battle) <= first;
    case BattleEndScoreType::BEST_BATTLE_LIVE:
      return SecondsFought(battle) >= first;
    case BattleEndScoreType::BEST_WAVE_COUNT:
      return counters.battleWaveCount >= first;
    case BattleEndScoreType::BEST_KILL_COUNT:
      return counters.killCount >= first;
    case BattleEndScoreType::BEST_KILL_SP_COUNT: {
      const auto& killed = counters.killCountMonsterIds;
      return std::count(killed.begin(), killed.end(), first) >= second;
    }
    case BattleEndScoreType::BEST_BE_HIT_COUNT:
      return HitsTaken(battle) <= first;
    case BattleEndScoreType::BEST_LESS_KILL_COUNT:
      return counters.killCount < first;
    case BattleEndScoreType::BEST_MORE_KILL_SCORE:
      return counters.specialScore >= first;
    default:
      break;
  }
  const Avatar* monster = battle.entities->GetAvatarByMonsterId(first);
  if (!monster) return false;
  switch (type) {
    case BattleEndScoreType::BEST_SP_NPC_HP:
      return monster->healthMgr->GetHpRate() >= second;
    case BattleEndScoreType::BEST_SP_HIT_COUNT:
      return monster->beHitCount <= second;
    case BattleEndScoreType::BEST_SP_NPC_PATH:
      return PathProgress(*monster) >= second;
    case BattleEndScoreType::BEST_SP_MONSTER_PATH:
      return PathProgress(*monster) <= second;
    default:
      return false;
  }
}

void SetupScoreData(Battle& battle, int groupId) {
  std::vector<const TrialmapscoregroupData*> conditions;
  for (const TrialmapscoregroupData& row : GetConfigDic<TrialmapscoregroupData>()) {
    if (row.groupId == groupId) conditions.push_back(&row);
  }
  std::stable_sort(conditions.begin(), conditions.end(),
                   [](const auto* a, const auto* b) { return a->sort < b->sort; });

  BattleWinResultData& result = battle.result;
  result.maxScoreCount = int(conditions.size());
  result.curScore = 0;
  result.completeSortValues.clear();
  for (const TrialmapscoregroupData* condition : conditions) {
    if (!IsConditionCompleted(battle, *condition)) continue;
    result.curScore += condition->score;
    result.completeSortValues.push_back(condition->sort);
  }
  result.completeCount = int(result.completeSortValues.size());
}

#include <algorithm>
#include <array>
#include <utility>

#include "base/json.h"
#include "base/random.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/marks/fightracetask.h"
#include "config/tables/battlearenamapfix.h"
#include "config/tables/battlearenarank.h"
#include "config/tables/battlearenaranktop.h"
#include "config/tables/battlearenaseason.h"
#include "config/tables/battlearenastage.h"
#include "config/tables/battlearenatask.h"
#include "config/tables/battlearenatimeline.h"
#include "net/commands/race.h"
#include "net/messages/race.pb.h"
#include "servers/game/counters.h"
#include "servers/game/races.h"

// The arena: everybody defends a stage with the score that they reached there, and climbs by beating the scores of
// others. The residents hold the first ranks until somebody takes them, and two more fight there for money. They train:
// the best of them begins a week a little above the player's own best score. Each week pays those who fought for the
// ranks that it ends with, and the next begins for everybody at the last.

namespace {
using ArenaInfo = Messages::BattleArenaGetInfoResponse;
using ArenaTasks = RaceTasks<BattlearenataskData, Messages::BattleArenaGetTaskInfoResponse>;

constexpr int kWeek = 1;
constexpr int kFightOpen = 3;                       // RaceSeasonState
constexpr std::uint32_t kAttack = 0, kDefence = 1;  // types of a record
constexpr std::uint32_t kFirstWeek = 900;           // score of the best of the others
constexpr std::uint32_t kTrained = 110;             // per cent of the player's own best, from then on

ArenaTasks TasksOfWeek(Caller& caller) {
  return {caller, Marks::FightRaceTask, ConfigUtility::GetBattlearenatimelineData(kWeek)->taskGroup};
}

struct Hired {
  std::uint64_t id;
  const char* name;
  int picture;
  std::uint32_t level;
};
constexpr Hired kHired[] = {{700001, "Rowan the Quick", 3, 14}, {700002, "Iris", 2, 9}};

// Whom the player attacks, and the stage that he tries to defend with.
struct ArenaFight {
  std::uint64_t enemy = 0;
  int defence = 0;
  std::vector<int> defenceBuffs;
  std::uint32_t bestRank = 0;             // of all weeks
  bool isFighter = false;                 // fought this week: others only looked
  std::uint32_t ownBest = 0;              // score of all weeks
  std::uint32_t othersBest = kFirstWeek;  // of this week
};
JSON_FIELDS(ArenaFight, enemy, defence, defenceBuffs, bestRank, isFighter, ownBest, othersBest)

struct Enemy {
  Messages::Rank entry;
  Messages::BattleArenaStageInfo stage;

  std::uint64_t id() const { return entry.role().id(); }
};

ArenaInfo& InfoOf(Caller& caller) {
  ArenaInfo& info = caller.own.Of<ArenaInfo>();
  if (info.raceid() == 0) {
    info.set_raceid(kWeek);
    info.set_timestate(kFightOpen);
    info.set_fightcount(std::uint32_t(Int(Arg(ThemeRaceArg::kStartTimesMax))));
    const auto week = GetConfigDic<BattlearenatimelineData>().Find(kWeek);
    info.mutable_mystageinfo()->set_tplid(week ? std::uint32_t(Int(week->defaultMap)) : 0);
  }
  if (!info.has_myrank()) {  // his first visit of the week
    info.mutable_myrank()->set_rank(std::uint32_t(caller.players.Residents().size() + std::size(kHired)) + 1);
  }
  const StoredFights fights = Recovered({info.fightcount(), info.nextrecounttime()}, caller.now);
  info.set_fightcount(fights.count);
  info.set_nextrecounttime(std::uint32_t(fights.next));
  info.set_seasonid(SeasonAt<BattlearenaseasonData>(caller.now));
  info.set_pausetime(std::uint32_t(NextWeekAt(caller.now)));
  return info;
}

// This week. Older records don't say it, but whoever has left the last place has fought.
bool HasFought(Caller& caller) {
  const auto others = caller.players.Residents().size() + std::size(kHired);
  return caller.own.Of<ArenaFight>().isFighter || InfoOf(caller).myrank().rank() <= others;
}

// Those whom the player has passed moved down by one.
std::vector<Enemy> EnemiesOf(Caller& caller) {
  constexpr int kStage = 1;
  std::vector<Enemy> enemies;
  const std::uint32_t own = InfoOf(caller).myrank().rank();
  const std::uint32_t best = caller.own.Of<ArenaFight>().othersBest;
  const auto add = [&](const Messages::UserInfo& user, const Player& player) {
    const auto place = std::uint32_t(enemies.size());
    const std::uint32_t score = best - std::min(place * (best / 5), best);
    Enemy& enemy = enemies.emplace_back();
    enemy.entry = RankEntry(user, player, place + (place + 1 >= own ? 2 : 1), score, kStage);
    enemy.stage.set_tplid(kStage);
    enemy.stage.set_score(score);
    if (place % 2 == 0) enemy.stage.add_bufflist(2);
  };
  for (const auto& [id, resident] : caller.players.Residents()) add(caller.players.InfoOf(id, caller.now), resident);
  for (const Hired& hired : kHired) {
    Messages::UserInfo user;
    user.set_id(hired.id);
    user.set_name(hired.name);
    user.set_pic(hired.picture);
    user.set_headframe(1);
    user.set_guardianlevel(hired.level);
    user.set_rogue_record(1001);
    add(user, NewPlayer(0));
  }
  return enemies;
}

// Only who has won there has a score.
void CountVictoryAt(Caller& caller, const Messages::BattleArenaStageInfo& stage, std::uint32_t score) {
  const auto row = GetConfigDic<BattlearenastageData>().Find(int(stage.tplid()));
  if (row && score > 0) CountVictoryOn(caller, row->mapId);
}

void KeepRecord(Caller& caller, const Messages::BattleArenaRecord& record) {
  constexpr int kKept = 50;
  auto& records = *caller.own.Of<Messages::BattleArenaGetRecordsResponse>().mutable_recordlist();
  *records.Add() = record;
  if (records.size() > kKept) records.DeleteSubrange(0, records.size() - kKept);
}

// Once a day the next one in the ranking tries the player's defence, and takes his rank if he scores more there.
void BeAttacked(Caller& caller) {
  ArenaInfo& info = caller.own.Of<ArenaInfo>();
  const Messages::BattleArenaStageInfo& stage = info.mystageinfo();
  if (!info.has_myrank() || stage.score() == 0) return;
  Messages::Rank& own = *info.mutable_myrank();
  const std::vector<Enemy> enemies = EnemiesOf(caller);
  const auto next = std::ranges::find(enemies, own.rank() + 1, [](const Enemy& enemy) { return enemy.entry.rank(); });
  if (next == enemies.end()) return;

  constexpr int kWorst = 50, kBest = 111;  // per cent of the player's own score
  Random random(std::uint32_t(DayOf(caller.now) + caller.id));
  Messages::BattleArenaRecord record;
  record.set_type(kDefence);
  record.set_fightscore(std::uint32_t(std::uint64_t(stage.score()) * std::uint64_t(random.Range(kWorst, kBest)) / 100));
  record.set_iswin(record.fightscore() <= stage.score());
  record.set_rankchange(record.iswin() ? 0 : -1);
  own.set_rank(own.rank() + (record.iswin() ? 0 : 1));
  record.set_rank(own.rank());
  *record.mutable_other() = next->entry.role();
  *record.mutable_stageinfo() = stage;
  KeepRecord(caller, record);
}

// Each place that the player reaches for the first time brings something.
void RewardBest(Caller& caller, std::uint32_t before, std::uint32_t after, BattleArenaFightResponse& reply) {
  std::uint32_t& best = caller.own.Of<ArenaFight>().bestRank;
  if (best == 0) best = before;
  Messages::AllReward told;
  for (const BattlearenaranktopData& row : GetConfigDic<BattlearenaranktopData>()) {
    const auto rank = std::uint32_t(row.rank);
    if (after <= rank && rank < best) GiveReward(caller.player, row.perTopReward, told);
  }
  best = std::min(best, after);
  reply.mutable_max_rank_reward()->Swap(told.mutable_itemlist());
}

ErrorCodeEnum Attack(Caller& caller, const BattleArenaFightRequest& request, BattleArenaFightResponse& reply) {
  const std::uint64_t id = std::exchange(caller.own.Of<ArenaFight>().enemy, 0);
  const std::vector<Enemy> enemies = EnemiesOf(caller);
  const auto enemy = std::ranges::find(enemies, id, &Enemy::id);
  if (enemy == enemies.end()) return ERR_BATTLE_ARENA_NOT_FIGNT_ENEMY;
  ArenaFight& fight = caller.own.Of<ArenaFight>();
  fight.isFighter = true;
  fight.ownBest = std::max(fight.ownBest, request.score());
  Messages::Rank& own = *InfoOf(caller).mutable_myrank();
  const bool isWin = request.score() > enemy->stage.score();
  const std::uint32_t before = own.rank(), after = isWin ? std::min(before, enemy->entry.rank()) : before;
  own.set_rank(after);
  RewardBest(caller, before, after, reply);
  CountVictoryAt(caller, enemy->stage, request.score());

  Messages::BattleArenaRecord& record = *reply.mutable_record();
  record.set_type(kAttack);
  record.set_rank(after);
  record.set_rankchange(int(before) - int(after));
  *record.mutable_other() = enemy->entry.role();
  *record.mutable_stageinfo() = enemy->stage;
  record.set_fightscore(request.score());
  record.set_iswin(isWin);
  KeepRecord(caller, record);
  return SUCCESSED;
}

ErrorCodeEnum SetDefence(Caller& caller, const BattleArenaSetDefendRequest& request, BattleArenaSetDefendResponse&) {
  const auto stage = GetConfigDic<BattlearenastageData>().Find(int(request.tplid()));
  const auto week = GetConfigDic<BattlearenatimelineData>().Find(kWeek);
  const int level = int(caller.player.guardianlevel());
  if (!stage || level < stage->needLv) return ERR_BATTLE_ARENA_INVALID_DEFEND;
  if (week && request.bufflist_size() > week->mapBuffLimit) return ERR_BATTLE_ARENA_DEFEND_BUFF_LIMIT;
  for (const std::uint32_t id : request.bufflist()) {
    const auto buff = GetConfigDic<BattlearenamapfixData>().Find(int(id));
    if (!buff) return ERR_BATTLE_ARENA_INVALID_DEFEND_BUFF;
    if (level < buff->needLv) return ERR_BATTLE_ARENA_BUFF_NEED_LV;
  }
  ArenaFight& fight = caller.own.Of<ArenaFight>();
  fight.defence = int(request.tplid());
  fight.defenceBuffs.assign(request.bufflist().begin(), request.bufflist().end());
  return SUCCESSED;
}

ErrorCodeEnum SaveDefence(Caller& caller, const BattleArenaSaveDefendRequest& request,
                          BattleArenaSaveDefendResponse& reply) {
  ArenaFight& fight = caller.own.Of<ArenaFight>();
  if (fight.defence == 0) return ERR_BATTLE_ARENA_SET_DEFEND_FIRST;
  if (request.score() == 0) return ERR_BATTLE_ARENA_LESS_SCORE;
  fight.isFighter = true;
  Messages::BattleArenaStageInfo& stage = *InfoOf(caller).mutable_mystageinfo();
  stage.Clear();
  stage.set_tplid(std::uint32_t(std::exchange(fight.defence, 0)));
  stage.set_score(request.score());
  for (const int buff : fight.defenceBuffs) stage.add_bufflist(std::uint32_t(buff));
  CountVictoryAt(caller, stage, request.score());
  *reply.mutable_mystageinfo() = stage;
  return SUCCESSED;
}
}  // namespace

static const Feature arena([](Behaviours& on) {
  on.Command<BattleArenaGetInfo>(
      [](Caller& caller, const BattleArenaGetInfoRequest&, BattleArenaGetInfoResponse& reply) {
        reply = InfoOf(caller);
        const Messages::BattleArenaStageInfo& stage = reply.mystageinfo();
        const bool isRanked = HasFought(caller);  // who only looks has no place, and earns nothing
        *reply.mutable_myrank() = RankEntry(caller.players.InfoOf(caller.id, caller.now), caller.player,
                                            isRanked ? reply.myrank().rank() : 0, stage.score(), int(stage.tplid()));
        if (isRanked) *reply.add_ranklist() = reply.myrank();
        for (const Enemy& enemy : EnemiesOf(caller)) *reply.add_ranklist() = enemy.entry;
        std::ranges::sort(*reply.mutable_ranklist(), {}, &Messages::Rank::rank);
        return SUCCESSED;
      });

  on.Command<BattleArenaGetEnemy>(
      [](Caller& caller, const BattleArenaGetEnemyRequest&, BattleArenaGetEnemyResponse& reply) {
        for (const Enemy& enemy : EnemiesOf(caller)) {
          auto& shown = *reply.add_enemylist();
          shown.set_rank(enemy.entry.rank());
          *shown.mutable_user() = enemy.entry.role();
          *shown.mutable_stageinfo() = enemy.stage;
        }
        return SUCCESSED;
      });

  on.Command<BattleArenaChooseEnemy>(
      [](Caller& caller, const BattleArenaChooseEnemyRequest& request, BattleArenaChooseEnemyResponse&) {
        const std::vector<Enemy> enemies = EnemiesOf(caller);
        if (std::ranges::find(enemies, request.uid(), &Enemy::id) == enemies.end()) return ERR_BATTLE_ARENA_ERROR_ENEMY;
        ArenaInfo& info = InfoOf(caller);
        if (info.fightcount() > 0) {
          const StoredFights left = OneUsed({info.fightcount(), info.nextrecounttime()}, caller.now);
          info.set_fightcount(left.count);
          info.set_nextrecounttime(std::uint32_t(left.next));
        } else if (!Pay(caller.player, Arg(BattleArenaArg::kBattleTimeCost))) {
          return ERR_BATTLE_ARENA_FIGHT_TIMES_LIMIT;
        }
        caller.own.Of<ArenaFight>().enemy = request.uid();
        Count(caller, TaskCondition::ArenaAttacks);
        TasksOfWeek(caller).RenewTip();
        return SUCCESSED;
      });
  on.Command<BattleArenaFight>(&Attack);
  on.Command<BattleArenaSetDefend>(&SetDefence);
  on.Command<BattleArenaSaveDefend>(&SaveDefence);

  on.Command<BattleArenaGetRecords>(
      [](Caller& caller, const BattleArenaGetRecordsRequest&, BattleArenaGetRecordsResponse& reply) {
        reply = caller.own.Of<Messages::BattleArenaGetRecordsResponse>();
        return SUCCESSED;
      });

  on.Command<BattleArenaGetTaskInfo>(
      [](Caller& caller, const BattleArenaGetTaskInfoRequest&, BattleArenaGetTaskInfoResponse& reply) {
        TasksOfWeek(caller).Tell(reply);
        return SUCCESSED;
      });
  on.Command<BattleArenaGetTaskReward>(
      [](Caller& caller, const BattleArenaGetTaskRewardRequest& request, BattleArenaGetTaskRewardResponse& reply) {
        return TasksOfWeek(caller).Claim(int(request.tplid()), *reply.mutable_reward());
      });
  on.NewDay(&BeAttacked);
  on.NewWeek([](Caller& caller) {
    caller.own.Of<Messages::BattleArenaGetTaskInfoResponse>().Clear();
    SetTip(caller.player, Marks::FightRaceTask, false);
    ArenaInfo& info = caller.own.Of<ArenaInfo>();
    if (!info.has_myrank()) return;
    const int ranks = ConfigUtility::GetBattlearenatimelineData(kWeek)->rankGroup;
    ArenaFight& fight = caller.own.Of<ArenaFight>();
    fight.othersBest = std::max(kFirstWeek, fight.ownBest * kTrained / 100);
    const bool isPaid = HasFought(caller);
    fight.isFighter = false;
    if (isPaid) RewardPlace<BattlearenarankData>(caller, ranks, info.myrank().rank());
    info.clear_myrank();
  });
});

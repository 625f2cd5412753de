#include <algorithm>
#include <utility>

#include "base/json.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/battlearenamapfix.h"
#include "config/tables/battlearenastage.h"
#include "net/messages/race.pb.h"
#include "servers/game/behaviours.h"

// The arena: everybody defends a stage with the score that they reached there, and climbs by beating the scores of
// others. The residents hold the first ranks until somebody takes them.

namespace {
using ArenaInfo = Messages::BattleArenaGetInfoResponse;

constexpr int kFightOpen = 3;  // RaceSeasonState
constexpr std::uint32_t kFightsADay = 5;
constexpr std::uint32_t kAttack = 1;                         // type of a record
constexpr std::uint32_t kBestScore = 600, kScoreStep = 200;  // of the residents

// Whom the player attacks, and the stage that he tries to defend with.
struct ArenaFight {
  std::uint64_t enemy = 0;
  int defence = 0;
  std::vector<int> defenceBuffs;
};
JSON_FIELDS(ArenaFight, enemy, defence, defenceBuffs)

ArenaInfo& InfoOf(Caller& caller) {
  ArenaInfo& info = caller.own.Of<ArenaInfo>();
  if (info.has_myrank()) return info;
  info.set_raceid(1);
  info.set_seasonid(1);
  info.set_timestate(kFightOpen);
  info.set_fightcount(kFightsADay);
  info.mutable_myrank()->set_rank(std::uint32_t(caller.players.Residents().size()) + 1);
  return info;
}

// Who stands at a rank; residents whom the player has passed moved down by one.
struct Enemy {
  std::uint32_t rank;
  std::uint64_t id;
  Messages::BattleArenaStageInfo stage;
};
std::vector<Enemy> EnemiesOf(Caller& caller) {
  const std::uint32_t own = InfoOf(caller).myrank().rank();
  std::vector<Enemy> enemies;
  std::uint32_t place = 0;
  for (const auto& [id, resident] : caller.players.Residents()) {
    Enemy& enemy = enemies.emplace_back(Enemy{place + (place + 1 >= own ? 2 : 1), id, {}});
    enemy.stage.set_tplid(1);
    enemy.stage.set_score(kBestScore - std::min(place * kScoreStep, kBestScore));
    ++place;
  }
  return enemies;
}
}  // namespace

static const Feature arena([](Behaviours& on) {
  on.Command<BattleArenaGetInfo>(
      [](Caller& caller, const BattleArenaGetInfoRequest&, BattleArenaGetInfoResponse& reply) {
        reply = InfoOf(caller);
        *reply.mutable_myrank()->mutable_role() = caller.players.InfoOf(caller.id, caller.now);
        for (const Enemy& enemy : EnemiesOf(caller)) {
          Messages::Rank& rank = *reply.add_ranklist();
          rank.set_rank(enemy.rank);
          rank.set_value(enemy.stage.score());
          *rank.mutable_role() = caller.players.InfoOf(enemy.id, caller.now);
        }
        return SUCCESSED;
      });

  on.Command<BattleArenaGetEnemy>(
      [](Caller& caller, const BattleArenaGetEnemyRequest&, BattleArenaGetEnemyResponse& reply) {
        for (const Enemy& enemy : EnemiesOf(caller)) {
          auto& shown = *reply.add_enemylist();
          shown.set_rank(enemy.rank);
          *shown.mutable_user() = caller.players.InfoOf(enemy.id, caller.now);
          *shown.mutable_stageinfo() = enemy.stage;
        }
        return SUCCESSED;
      });

  on.Command<BattleArenaChooseEnemy>(
      [](Caller& caller, const BattleArenaChooseEnemyRequest& request, BattleArenaChooseEnemyResponse&) {
        if (!caller.players.IsResident(request.uid())) return ERR_BATTLE_ARENA_ERROR_ENEMY;
        ArenaInfo& info = InfoOf(caller);
        if (info.fightcount() > 0) {
          info.set_fightcount(info.fightcount() - 1);
        } else if (!Pay(caller.player, Arg(BattleArenaArg::kBattleTimeCost))) {
          return ERR_BATTLE_ARENA_FIGHT_TIMES_LIMIT;
        }
        caller.own.Of<ArenaFight>().enemy = request.uid();
        return SUCCESSED;
      });

  on.Command<BattleArenaFight>(
      [](Caller& caller, const BattleArenaFightRequest& request, BattleArenaFightResponse& reply) {
        const std::uint64_t id = std::exchange(caller.own.Of<ArenaFight>().enemy, 0);
        const std::vector<Enemy> enemies = EnemiesOf(caller);
        const auto enemy = std::ranges::find(enemies, id, &Enemy::id);
        if (enemy == enemies.end()) return ERR_BATTLE_ARENA_NOT_FIGNT_ENEMY;
        Messages::Rank& own = *InfoOf(caller).mutable_myrank();
        const bool isWin = request.score() > enemy->stage.score();
        const std::uint32_t before = own.rank(), after = isWin ? std::min(before, enemy->rank) : before;
        own.set_rank(after);
        own.set_value(std::max<std::uint64_t>(own.value(), request.score()));

        Messages::BattleArenaRecord& record = *reply.mutable_record();
        record.set_type(kAttack);
        record.set_rank(after);
        record.set_rankchange(int(before) - int(after));
        *record.mutable_other() = caller.players.InfoOf(id, caller.now);
        *record.mutable_stageinfo() = enemy->stage;
        record.set_fightscore(request.score());
        record.set_iswin(isWin);
        *caller.own.Of<Messages::BattleArenaGetRecordsResponse>().add_recordlist() = record;
        return SUCCESSED;
      });

  on.Command<BattleArenaGetRecords>(
      [](Caller& caller, const BattleArenaGetRecordsRequest&, BattleArenaGetRecordsResponse& reply) {
        reply = caller.own.Of<Messages::BattleArenaGetRecordsResponse>();
        return SUCCESSED;
      });

  // A stage is defended with the score that the player reached in it himself.
  on.Command<BattleArenaSetDefend>(
      [](Caller& caller, const BattleArenaSetDefendRequest& request, BattleArenaSetDefendResponse&) {
        if (!GetConfigDic<BattlearenastageData>().Find(int(request.tplid()))) return ERR_BATTLE_ARENA_INVALID_DEFEND;
        for (const std::uint32_t buff : request.bufflist()) {
          if (!GetConfigDic<BattlearenamapfixData>().Find(int(buff))) return ERR_BATTLE_ARENA_INVALID_DEFEND_BUFF;
        }
        ArenaFight& fight = caller.own.Of<ArenaFight>();
        fight.defence = int(request.tplid());
        fight.defenceBuffs.assign(request.bufflist().begin(), request.bufflist().end());
        return SUCCESSED;
      });
  on.Command<BattleArenaSaveDefend>(
      [](Caller& caller, const BattleArenaSaveDefendRequest& request, BattleArenaSaveDefendResponse& reply) {
        const ArenaFight& fight = caller.own.Of<ArenaFight>();
        if (fight.defence == 0) return ERR_BATTLE_ARENA_SET_DEFEND_FIRST;
        Messages::BattleArenaStageInfo& stage = *InfoOf(caller).mutable_mystageinfo();
        stage.Clear();
        stage.set_tplid(std::uint32_t(fight.defence));
        stage.set_score(request.score());
        for (const int buff : fight.defenceBuffs) stage.add_bufflist(std::uint32_t(buff));
        *reply.mutable_mystageinfo() = stage;
        return SUCCESSED;
      });

  on.NewDay([](Caller& caller) { InfoOf(caller).set_fightcount(kFightsADay); });
});

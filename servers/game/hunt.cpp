#include <algorithm>
#include <utility>

#include "base/json.h"
#include "config/rules/progress.h"
#include "config/tables/worldhuntboss.h"
#include "config/tables/worldhuntmonster.h"
#include "config/tables/worldhuntreward.h"
#include "config/tables/worldhuntstage.h"
#include "config/tables/worldhuntstar.h"
#include "net/activity_records.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "servers/game/activities.h"
#include "servers/game/behaviours.h"
#include "servers/game/counters.h"
#include "servers/game/trials.h"

// The world hunt: an activity whose text holds its stages and its boss. The boss keeps the wounds of a day.

namespace {
constexpr int kWhole = 1000;  // per mille of the boss's health

struct HuntFight {
  int activity = 0, stage = 0;  // row of worldHuntStage; 0: the boss
};
JSON_FIELDS(HuntFight, activity, stage)

struct HuntRecord {
  int wins = 0;                    // over the boss
  int before = 0;                  // everybody's, when the player's hunt began
  std::vector<int> stars, counts;  // rows whose rewards were taken
};
JSON_FIELDS(HuntRecord, wins, before, stars, counts)

// Reads the hunt, lets `change` work on it and writes it back. False where there is no such activity.
template <class Change>
bool ChangeHunt(Player& player, int activity, Change change) {
  auto* info = FindIn(*player.mutable_activitylist(), &Messages::ActivityInfo::tplid, activity);
  ActivityWorldBossJson hunt;
  if (!info || !ReadJson(info->info(), hunt)) return false;
  change(hunt);
  info->set_info(WriteJson(hunt));
  return true;
}

std::vector<ActivityWorldBossJson::Level>::iterator LevelOf(ActivityWorldBossJson& hunt, int stage) {
  return std::ranges::find(hunt.levelInfos, stage, &ActivityWorldBossJson::Level::stageTplId);
}
const ActivityPage<ActivityWorldBossJson> page(1018, [](Caller& caller, const ActivityData& row,
                                                        ActivityWorldBossJson& hunt) {
  if (hunt.levelInfos.empty()) {  // it begins
    caller.own.Of<HuntRecord>() = {.before = caller.world.Of<HuntRecord>().wins, .stars = {}, .counts = {}};
    for (const WorldhuntstageData& stage : GetConfigDic<WorldhuntstageData>()) {
      hunt.levelInfos.push_back(
          {.levelState = stage.sort == 1, .sortId = stage.sort, .stars = {}, .stageTplId = stage.id});
    }
    hunt.bossTplId = GetConfigDic<WorldhuntbossData>().begin()->id;
    hunt.bloodPercent = kWhole;
  }
  hunt.bossTime = EndOfRanking(caller, row);
  hunt.state = caller.now < hunt.bossTime ? ActivityWorldBossJson::kHunting : ActivityWorldBossJson::kClosed;
  return false;
});

// Everybody's victories since the player's hunt began.
int WinsOfAll(Caller& caller) {
  return std::max(caller.world.Of<HuntRecord>().wins - caller.own.Of<HuntRecord>().before, 0);
}

bool IsReached(Caller& caller, const WorldhuntrewardData& row) {
  constexpr int kOwn = 1;
  return (row.type == kOwn ? caller.own.Of<HuntRecord>().wins : WinsOfAll(caller)) >= row.arg;
}

std::uint32_t StarsOf(Caller& caller, int activity) {
  std::size_t stars = 0;
  ChangeHunt(caller.player, activity, [&](const ActivityWorldBossJson& hunt) {
    for (const auto& level : hunt.levelInfos) stars += level.stars.size();
  });
  return std::uint32_t(stars);
}

constexpr std::uint32_t kTooFew = 0, kClaimable = 1, kClaimed = 2;  // WorldHuntCell::state

void Tell(Messages::WorldHuntCell& cell, int row, bool isReached, const std::vector<int>& claimed) {
  cell.set_tplid(std::uint32_t(row));
  cell.set_state(std::ranges::count(claimed, row) ? kClaimed : isReached ? kClaimable : kTooFew);
}

template <class Row>
ErrorCodeEnum Claim(Caller& caller, const Row& row, bool isReached, std::vector<int>& claimed,
                    Messages::AllReward& told) {
  if (!isReached || std::ranges::count(claimed, row.id)) return ERR_PARAMS;
  claimed.push_back(row.id);
  GiveReward(caller.player, row.reward, told);
  return SUCCESSED;
}
}  // namespace

static const Feature huntRewards([](Behaviours& on) {
  on.Command<ActivityWorldHuntGetStarInfo>([](Caller& caller, const ActivityWorldHuntGetStarInfoRequest& request,
                                              ActivityWorldHuntGetStarInfoResponse& reply) {
    reply.set_totalstar(StarsOf(caller, request.tplid()));
    for (const WorldhuntstarData& row : GetConfigDic<WorldhuntstarData>()) {
      const bool isReached = int(reply.totalstar()) >= row.needStar;
      Tell(*reply.add_starinfolist(), row.id, isReached, caller.own.Of<HuntRecord>().stars);
    }
    return SUCCESSED;
  });
  on.Command<ActivityWorldHuntGetStarReward>([](Caller& caller, const ActivityWorldHuntGetStarRewardRequest& request,
                                                ActivityWorldHuntGetStarRewardResponse& reply) {
    for (const WorldhuntstarData& row : GetConfigDic<WorldhuntstarData>()) {
      if (row.needStar != request.rewardstar()) continue;
      const bool isReached = int(StarsOf(caller, request.tplid())) >= row.needStar;
      return Claim(caller, row, isReached, caller.own.Of<HuntRecord>().stars, *reply.mutable_reward());
    }
    return ERR_PARAMS;
  });

  on.Command<ActivityWorldHuntGetCountRewardInfo>([](Caller& caller, const ActivityWorldHuntGetCountRewardInfoRequest&,
                                                     ActivityWorldHuntGetCountRewardInfoResponse& reply) {
    reply.set_wincount(std::uint32_t(caller.own.Of<HuntRecord>().wins));
    reply.set_gwincount(std::uint32_t(WinsOfAll(caller)));
    for (const WorldhuntrewardData& row : GetConfigDic<WorldhuntrewardData>()) {
      Tell(*reply.add_wincountlist(), row.id, IsReached(caller, row), caller.own.Of<HuntRecord>().counts);
    }
    return SUCCESSED;
  });
  on.Command<ActivityWorldHuntGetCountReward>([](Caller& caller, const ActivityWorldHuntGetCountRewardRequest& request,
                                                 ActivityWorldHuntGetCountRewardResponse& reply) {
    for (const WorldhuntrewardData& row : GetConfigDic<WorldhuntrewardData>()) {
      if (row.sort != request.rewardsort()) continue;
      return Claim(caller, row, IsReached(caller, row), caller.own.Of<HuntRecord>().counts, *reply.mutable_reward());
    }
    return ERR_PARAMS;
  });
});

static const Feature hunt([](Behaviours& on) {
  on.Command<ActivityWorldHuntStageFight>([](Caller& caller, const ActivityWorldHuntStageFightRequest& request,
                                             ActivityWorldHuntStageFightResponse&) {
    int stage = 0;
    ChangeHunt(caller.player, request.tplid(), [&](ActivityWorldBossJson& hunt) {
      if (hunt.state != ActivityWorldBossJson::kHunting) return;
      const auto level = std::ranges::find(hunt.levelInfos, int(request.sort()), &ActivityWorldBossJson::Level::sortId);
      if (level != hunt.levelInfos.end() && level->levelState > 0) stage = level->stageTplId;
    });
    const auto row = GetConfigDic<WorldhuntstageData>().Find(stage);
    if (!row) return ERR_ACTIVITY_NOT_OPEN;
    if (!Pay(caller.player, row->cost)) return ERR_ITEM_INSUFFICIENT;
    caller.own.Of<HuntFight>() = {request.tplid(), stage};
    return SUCCESSED;
  });

  // The first victory opens the next stage.
  on.Command<ActivityWorldHuntStageFightComplete>([](Caller& caller,
                                                     const ActivityWorldHuntStageFightCompleteRequest& request,
                                                     ActivityWorldHuntStageFightCompleteResponse& reply) {
    const HuntFight fight = std::exchange(caller.own.Of<HuntFight>(), {});
    const auto row = GetConfigDic<WorldhuntstageData>().Find(fight.stage);
    if (!row || fight.activity != request.tplid()) return ERR_PARAMS;
    if (!request.iswin()) return SUCCESSED;
    CountVictoryOn(caller, row->mapId);
    bool isFirst = false;
    ChangeHunt(caller.player, fight.activity, [&](ActivityWorldBossJson& hunt) {
      const auto level = LevelOf(hunt, fight.stage);
      if (level == hunt.levelInfos.end()) return;
      isFirst = std::exchange(level->levelState, 2) == 1;
      for (const std::uint32_t star : NewStars(level->stars, request.starlist())) level->stars.push_back(int(star));
      const auto next = std::ranges::find(hunt.levelInfos, level->sortId + 1, &ActivityWorldBossJson::Level::sortId);
      if (next != hunt.levelInfos.end()) next->levelState = std::max(next->levelState, 1);
    });
    GiveReward(caller.player, isFirst ? row->firstReward : row->reward, *reply.mutable_reward());
    return SUCCESSED;
  });

  on.Command<ActivityWorldHuntBossFight>(
      [](Caller& caller, const ActivityWorldHuntBossFightRequest& request, ActivityWorldHuntBossFightResponse&) {
        int boss = 0;
        ChangeHunt(caller.player, request.tplid(), [&](const ActivityWorldBossJson& hunt) {
          if (hunt.state == ActivityWorldBossJson::kHunting) boss = hunt.bossTplId;
        });
        const auto row = GetConfigDic<WorldhuntbossData>().Find(boss);
        if (!row) return ERR_ACTIVITY_NOT_OPEN;
        if (!Pay(caller.player, row->cost)) return ERR_ITEM_INSUFFICIENT;
        caller.own.Of<HuntFight>() = {request.tplid(), 0};
        return SUCCESSED;
      });

  on.Command<ActivityWorldHuntBossFightComplete>([](Caller& caller,
                                                    const ActivityWorldHuntBossFightCompleteRequest& request,
                                                    ActivityWorldHuntBossFightCompleteResponse& reply) {
    const HuntFight fight = std::exchange(caller.own.Of<HuntFight>(), {});
    if (fight.activity == 0 || fight.activity != request.tplid() || fight.stage != 0) return ERR_PARAMS;
    int boss = 0;
    ChangeHunt(caller.player, fight.activity, [&](ActivityWorldBossJson& hunt) {
      boss = hunt.bossTplId;
      hunt.bloodPercent = request.iswin() ? kWhole : std::clamp(int(request.lefthp()), 1, kWhole);
      const auto* monsters = RowOfProgress<WorldhuntmonsterData>(BestRun(caller.player));
      if (request.iswin() && monsters) hunt.huntScore += monsters->huntScore;
    });
    if (request.iswin()) {
      ++caller.own.Of<HuntRecord>().wins;
      ++caller.world.Of<HuntRecord>().wins;
    }
    const auto row = GetConfigDic<WorldhuntbossData>().Find(boss);
    if (!row || !request.iswin()) return SUCCESSED;
    CountVictoryOn(caller, row->mapId);
    GiveReward(caller.player, row->basicReward, *reply.mutable_reward());
    return SUCCESSED;
  });

  on.NewDay([](Caller& caller) {
    for (const Messages::ActivityInfo& activity : caller.player.activitylist()) {
      if (activity.info().find("bloodPercent") == std::string::npos) continue;
      ChangeHunt(caller.player, activity.tplid(), [](ActivityWorldBossJson& hunt) { hunt.bloodPercent = kWhole; });
    }
  });
});

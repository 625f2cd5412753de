#include <algorithm>
#include <utility>

#include "base/json.h"
#include "config/tables/worldhuntboss.h"
#include "config/tables/worldhuntstage.h"
#include "net/activity_records.h"
#include "net/messages/trial.pb.h"
#include "servers/game/behaviours.h"

// The world hunt: an activity whose text holds its stages and its boss. The boss keeps the wounds of a day.

namespace {
constexpr int kWhole = 1000;  // per mille of the boss's health

struct HuntFight {
  int activity = 0, stage = 0;  // row of worldHuntStage; 0: the boss
};
JSON_FIELDS(HuntFight, activity, stage)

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
}  // namespace

static const Feature hunt([](Behaviours& on) {
  on.Command<ActivityWorldHuntStageFight>([](Caller& caller, const ActivityWorldHuntStageFightRequest& request,
                                             ActivityWorldHuntStageFightResponse&) {
    int stage = 0;
    ChangeHunt(caller.player, request.tplid(), [&](ActivityWorldBossJson& hunt) {
      const auto level = std::ranges::find(hunt.levelInfos, int(request.sort()), &ActivityWorldBossJson::Level::sortId);
      if (level != hunt.levelInfos.end() && level->levelState > 0) stage = level->stageTplId;
    });
    const auto row = GetConfigDic<WorldhuntstageData>().Find(stage);
    if (!row) return ERR_PARAMS;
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
    bool isFirst = false;
    ChangeHunt(caller.player, fight.activity, [&](ActivityWorldBossJson& hunt) {
      const auto level = LevelOf(hunt, fight.stage);
      if (level == hunt.levelInfos.end()) return;
      isFirst = std::exchange(level->levelState, 2) == 1;
      for (const std::uint32_t star : request.starlist()) {
        if (std::ranges::find(level->stars, int(star)) == level->stars.end()) level->stars.push_back(int(star));
      }
      const auto next = std::ranges::find(hunt.levelInfos, level->sortId + 1, &ActivityWorldBossJson::Level::sortId);
      if (next != hunt.levelInfos.end()) next->levelState = std::max(next->levelState, 1);
    });
    GiveReward(caller.player, isFirst ? row->firstReward : row->reward, *reply.mutable_reward());
    return SUCCESSED;
  });

  on.Command<ActivityWorldHuntBossFight>(
      [](Caller& caller, const ActivityWorldHuntBossFightRequest& request, ActivityWorldHuntBossFightResponse&) {
        int boss = 0;
        ChangeHunt(caller.player, request.tplid(), [&](const ActivityWorldBossJson& hunt) { boss = hunt.bossTplId; });
        const auto row = GetConfigDic<WorldhuntbossData>().Find(boss);
        if (!row) return ERR_PARAMS;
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
    });
    const auto row = GetConfigDic<WorldhuntbossData>().Find(boss);
    if (row && request.iswin()) GiveReward(caller.player, row->basicReward, *reply.mutable_reward());
    return SUCCESSED;
  });

  on.NewDay([](Caller& caller) {
    for (const Messages::ActivityInfo& activity : caller.player.activitylist()) {
      if (activity.info().find("bloodPercent") == std::string::npos) continue;
      ChangeHunt(caller.player, activity.tplid(), [](ActivityWorldBossJson& hunt) { hunt.bloodPercent = kWhole; });
    }
  });
});

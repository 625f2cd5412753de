#include <algorithm>

#include "base/json.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/gachalimittask.h"
#include "config/tables/surviverogue.h"
#include "config/tables/surviveroguesub.h"
#include "config/tables/surviveroguesubtask.h"
#include "net/commands/rogue.h"
#include "net/messages/rogue.pb.h"
#include "servers/game/behaviours.h"
#include "servers/game/claimed_tasks.h"

// Survive runs: paid for when they begin, they yield summon points for the time that the hero lived, and something more
// if he saw their end. How many points a player may get in a week, his tasks raise.

namespace {
constexpr int kPoint = 200000004;
constexpr int kPointSeconds = 2;  // that a summon point takes
constexpr int kOrdinary = 1;      // type of groups that are always open; the points of others have a limit of their own

struct SurviveFight {
  int stage = 0;  // row of surviveRogueSub; 0: none is under way
};
JSON_FIELDS(SurviveFight, stage)

struct SurviveRewards {
  std::vector<int> goals, caps;  // that were claimed
};
JSON_FIELDS(SurviveRewards, goals, caps)

// Points and what can be swept; all else is told anew each time.
Messages::SurviveRogueGetInfoResponse& InfoOf(Caller& caller) {
  auto& info = caller.own.Of<Messages::SurviveRogueGetInfoResponse>();
  if (info.gachalimitnomalmax() == 0) {
    info.set_gachalimitnomalmax(std::uint32_t(Int(Arg(SurviveRogueArg::kDrawTaskPoints))));
    info.set_gachalimittimelmax(std::uint32_t(Int(Arg(SurviveRogueArg::kTimedDrawTaskPoints))));
  }
  return info;
}

// How many more points of that kind the player may have, of so many.
std::uint32_t TakePoints(Messages::SurviveRogueGetInfoResponse& info, bool isOrdinary, std::uint32_t points) {
  const std::uint32_t most = isOrdinary ? info.gachalimitnomalmax() : info.gachalimittimelmax();
  const std::uint32_t have = isOrdinary ? info.gachalimitnomalcur() : info.gachalimittimelcur();
  const std::uint32_t taken = std::min(points, most - std::min(have, most));
  isOrdinary ? info.set_gachalimitnomalcur(have + taken) : info.set_gachalimittimelcur(have + taken);
  return taken;
}

// What so many seconds bring; points as far as the week still allows them.
void RewardRun(Caller& caller, const SurviveroguesubData& stage, int seconds,
               google::protobuf::RepeatedPtrField<Messages::Item>& told) {
  const auto give = [&](int id, std::uint32_t count) {
    if (count == 0) return;
    Give(caller.player, id, count);
    Messages::Item& item = *told.Add();
    item.set_tplid(id);
    item.set_count(count);
  };
  const auto group = GetConfigDic<SurviverogueData>().Find(stage.groupId);
  const bool isOrdinary = !group || group->type == kOrdinary;
  give(kPoint, TakePoints(InfoOf(caller), isOrdinary, std::uint32_t(seconds / kPointSeconds)));
  if (seconds < stage.winTime) return;
  GiveExperience(caller.player, stage.apCost);
  for (const auto& [id, count] : ItemList(stage.rushReward)) {
    if (id != kPoint) give(id, std::uint32_t(count));
  }
}

bool CanSweep(Caller& caller, int stage) {
  const auto& won = InfoOf(caller).recordfightidlist();
  return std::find(won.begin(), won.end(), stage) != won.end();
}
}  // namespace

static const Feature survive([](Behaviours& on) {
  on.NewWeek([](Caller& caller) {
    InfoOf(caller).clear_gachalimitnomalcur();
    InfoOf(caller).clear_gachalimittimelcur();
  });

  on.Command<SurviveRogueGetInfo>(
      [](Caller& caller, const SurviveRogueGetInfoRequest&, SurviveRogueGetInfoResponse& reply) {
        reply = InfoOf(caller);
        reply.set_lefttime(std::uint32_t(NextWeekAt(caller.now) - caller.now));
        const auto& claimed = caller.own.Of<SurviveRewards>();
        for (const GachalimittaskData& row : GetConfigDic<GachalimittaskData>()) {
          Tell(caller, row, claimed.caps, *reply.add_gachalimittask());
        }
        for (const SurviveroguesubData& stage : GetConfigDic<SurviveroguesubData>()) {
          auto& progress = *reply.add_grouptaskprogresslist();
          progress.set_groupid(std::uint32_t(stage.gradeTask));
          for (const SurviveroguesubtaskData& row : GetConfigDic<SurviveroguesubtaskData>()) {
            if (row.groupId != stage.gradeTask) continue;
            progress.set_total(progress.total() + 1);
            progress.set_cur(progress.cur() + std::uint32_t(std::ranges::count(claimed.goals, row.id)));
          }
        }
        return SUCCESSED;
      });

  on.Command<SurviveRogueFight>(
      [](Caller& caller, const SurviveRogueFightRequest& request, SurviveRogueFightResponse&) {
        const auto stage = GetConfigDic<SurviveroguesubData>().Find(int(request.fightid()));
        if (!stage) return ERR_PARAMS;
        if (int(caller.player.guardianlevel()) < stage->guardianLevel) return ERR_ROGUE_LOCK;
        if (!Pay(caller.player, {kEnergy, stage->apCost})) return ERR_MAIN_ENERGY_NOT_ENOUGH;
        caller.own.Of<SurviveFight>().stage = stage->id;
        return SUCCESSED;
      });

  on.Command<SurviveRogueFightComplete>(
      [](Caller& caller, const SurviveRogueFightCompleteRequest& request, SurviveRogueFightCompleteResponse& reply) {
        SurviveFight& fight = caller.own.Of<SurviveFight>();
        const auto stage = GetConfigDic<SurviveroguesubData>().Find(fight.stage);
        if (!stage) return ERR_PARAMS;  // each run pays once
        fight.stage = 0;
        const auto lived = std::min(request.keeptime(), std::uint32_t(stage->winTime));
        RewardRun(caller, *stage, int(lived), *reply.mutable_itemlist());
        Count(caller, TaskCondition::SurviveRuns, 1, stage->id);
        Count(caller, TaskCondition::SurviveSeconds, lived, stage->id);
        Count(caller, TaskCondition::Kills, lived);  // about one a second
        if (lived == std::uint32_t(stage->winTime)) Count(caller, TaskCondition::Victories);
        auto& info = InfoOf(caller);
        if (lived == std::uint32_t(stage->winTime) && !CanSweep(caller, stage->id))
          info.add_recordfightidlist(stage->id);
        reply.set_gachalimitnomalmax(info.gachalimitnomalmax());
        reply.set_gachalimittimelmax(info.gachalimittimelmax());
        reply.set_gachalimitnomalcur(info.gachalimitnomalcur());
        reply.set_gachalimittimelcur(info.gachalimittimelcur());
        return SUCCESSED;
      });

  // What a whole run would bring, without it.
  on.Command<SurviveRogueSweep>(
      [](Caller& caller, const SurviveRogueSweepRequest& request, SurviveRogueSweepResponse& reply) {
        const auto stage = GetConfigDic<SurviveroguesubData>().Find(int(request.fightid()));
        if (!stage) return ERR_PARAMS;
        if (!CanSweep(caller, stage->id)) return ERR_ROGUE_LOCK;
        const std::string energy = Format("{0},{1}", kEnergy, stage->apCost);
        if (CountOf(caller.player, kEnergy) < std::uint32_t(stage->apCost)) return ERR_MAIN_ENERGY_NOT_ENOUGH;
        if (!PayOneOf(caller.player, stage->rushCost)) return ERR_ITEM_INSUFFICIENT;
        Pay(caller.player, energy);
        RewardRun(caller, *stage, stage->winTime, *reply.mutable_itemlist());
        return SUCCESSED;
      });

  on.Command<SurviveRogueRevive>(
      [](Caller& caller, const SurviveRogueReviveRequest& request, SurviveRogueReviveResponse&) {
        return request.isbyad() || PayRevival(caller.player) ? SUCCESSED : ERR_ITEM_INSUFFICIENT;
      });
});

static const Feature surviveTasks([](Behaviours& on) {
  on.Command<SurviveRogueGetGradeTask>(
      [](Caller& caller, const SurviveRogueGetGradeTaskRequest& request, SurviveRogueGetGradeTaskResponse& reply) {
        for (const SurviveroguesubtaskData& row : GetConfigDic<SurviveroguesubtaskData>()) {
          if (row.groupId != int(request.groupid())) continue;
          Tell(caller, row, caller.own.Of<SurviveRewards>().goals, *reply.add_gradetask());
        }
        return SUCCESSED;
      });
  on.Command<SurviveRogueGetGradeTaskReward>([](Caller& caller, const SurviveRogueGetGradeTaskRewardRequest& request,
                                                SurviveRogueGetGradeTaskRewardResponse& reply) {
    const int id = int(request.taskid());
    const auto result = Claim<SurviveroguesubtaskData>(caller, id, caller.own.Of<SurviveRewards>().goals);
    if (result != SUCCESSED) return result;
    GiveReward(caller.player, GetConfigDic<SurviveroguesubtaskData>().Find(id)->reward, *reply.mutable_reward());
    return SUCCESSED;
  });

  on.Command<SurviveGetLimitTaskReward>(
      [](Caller& caller, const SurviveGetLimitTaskRewardRequest& request, SurviveGetLimitTaskRewardResponse& reply) {
        const int id = int(request.taskid());
        const auto result = Claim<GachalimittaskData>(caller, id, caller.own.Of<SurviveRewards>().caps);
        if (result != SUCCESSED) return result;
        const auto row = GetConfigDic<GachalimittaskData>().Find(id);
        auto& info = InfoOf(caller);
        if (row->typeId == kOrdinary)
          info.set_gachalimitnomalmax(info.gachalimitnomalmax() + std::uint32_t(row->gachaAdd));
        else
          info.set_gachalimittimelmax(info.gachalimittimelmax() + std::uint32_t(row->gachaAdd));
        reply.set_addcount(std::uint32_t(row->gachaAdd));
        GiveReward(caller.player, row->reward, *reply.mutable_reward());
        return SUCCESSED;
      });
});

#include <algorithm>
#include <chrono>

#include "config/cells.h"
#include "config/enums/stagetaskstatus.h"
#include "config/marks/battlepass.h"
#include "config/tables/battlepasslevel.h"
#include "config/tables/battlepassseason.h"
#include "config/tables/battlepasstask.h"
#include "net/commands/shop.h"
#include "net/messages/shop.pb.h"
#include "servers/game/behaviours.h"
#include "servers/game/counters.h"
#include "servers/game/mails.h"
#include "servers/game/purchases.h"

// The battle pass. Its seasons are the months, and all of them have the first row of the table. Tasks bring experience,
// experience levels, and each level a reward, with the purchase a second one.

namespace {
using StageTasks = google::protobuf::RepeatedPtrField<Messages::StageTask>;
using Pass = BattlePassGetInfoResponse;  // as the client is told of it

constexpr std::string_view kThisSeason = "battle pass";

struct ClaimedPassTasks {
  std::vector<int> rows;  // of battlePassTask
};
JSON_FIELDS(ClaimedPassTasks, rows)

const BattlepassseasonData* Season() {
  const auto& seasons = GetConfigDic<BattlepassseasonData>();
  return seasons.empty() ? nullptr : &*seasons.begin();
}

const BattlepasslevelData* LevelOf(std::uint32_t level) {
  for (const BattlepasslevelData& row : GetConfigDic<BattlepasslevelData>()) {
    if (row.groupId == Season()->bpLevelGroup && row.lv == static_cast<int>(level)) return &row;
  }
  return nullptr;
}
bool IsLast(const Pass& pass) { return static_cast<int>(pass.level()) >= Season()->maxLv; }

std::uint64_t EndOfMonth(std::uint64_t now) {
  const std::chrono::year_month_day today = std::chrono::sys_days(std::chrono::days(static_cast<int>(DayOf(now))));
  const std::chrono::sys_days next = (today.year() / today.month() + std::chrono::months(1)) / 1;
  return BeginOfDay(static_cast<std::uint64_t>(next.time_since_epoch().count()));
}

void Reach(Pass& pass, std::uint32_t level) {
  pass.set_level(level);
  pass.add_levelfreelist(level);
  if (pass.ispay()) pass.add_levelpaylist(level);
}

void AddExperience(Pass& pass, std::uint32_t amount) {
  pass.set_exp(pass.exp() + amount);
  while (!IsLast(pass)) {
    const BattlepasslevelData* row = LevelOf(pass.level());
    if (!row || row->needExp <= 0 || pass.exp() < static_cast<std::uint32_t>(row->needExp)) return;
    pass.set_exp(pass.exp() - static_cast<std::uint32_t>(row->needExp));
    Reach(pass, pass.level() + 1);
  }
}

void TellLevel(const Pass& pass, auto& reply) {
  reply.set_level(pass.level());
  reply.set_exp(pass.exp());
  *reply.mutable_levelfreelist() = pass.levelfreelist();
  *reply.mutable_levelpaylist() = pass.levelpaylist();
}

// ----- Tasks: of the day, the week and the season, as the client numbers them

struct PassTasks {
  int BattlepassseasonData::*group;
  std::string_view period;
};
constexpr PassTasks kTasks[] = {{&BattlepassseasonData::dailyTask, kToday},
                                {&BattlepassseasonData::weeklyTask, kThisWeek},
                                {&BattlepassseasonData::seasonTask, kThisSeason}};

template <class Function>
void ForEachTask(const PassTasks& tasks, Function function) {
  for (const BattlepasstaskData& row : GetConfigDic<BattlepasstaskData>()) {
    if (row.groupId == Season()->*tasks.group) function(row);
  }
}

StageTaskStatus StatusOf(Caller& caller, const PassTasks& tasks, const BattlepasstaskData& row) {
  const std::vector<int>& claimed = caller.own.Of<ClaimedPassTasks>().rows;
  if (std::ranges::find(claimed, row.id) != claimed.end()) return StageTaskStatus::GetReward;
  const bool isLocked = row.isPay == 1 && !caller.own.Of<Pass>().ispay();
  return !isLocked && IsDone(caller, row.taskArg, tasks.period) ? StageTaskStatus::Finish : StageTaskStatus::UnFinished;
}

void TellTasks(Caller& caller, const PassTasks& tasks, StageTasks& list) {
  ForEachTask(tasks, [&](const BattlepasstaskData& row) {
    Messages::StageTask& task = *list.Add();
    task.set_tplid(row.id);
    task.set_progress(Progress(caller, row.taskArg, tasks.period));
    task.set_state(static_cast<std::uint32_t>(StatusOf(caller, tasks, row)));
  });
}

void Forget(Caller& caller, const PassTasks& tasks) {
  if (!Season()) return;
  ForEachTask(tasks,
              [&](const BattlepasstaskData& row) { std::erase(caller.own.Of<ClaimedPassTasks>().rows, row.id); });
}

ErrorCodeEnum ClaimTasks(Caller& caller, const BattlePassGetTaskRewardRequest& request,
                         BattlePassGetTaskRewardResponse& reply) {
  if (!Season() || request.type() < 1 || request.type() > std::size(kTasks)) return ERR_PARAMS;
  const PassTasks& tasks = kTasks[request.type() - 1];
  std::uint32_t gained = 0;
  ForEachTask(tasks, [&](const BattlepasstaskData& row) {
    if (StatusOf(caller, tasks, row) != StageTaskStatus::Finish) return;
    caller.own.Of<ClaimedPassTasks>().rows.push_back(row.id);
    gained += static_cast<std::uint32_t>(row.exp);
  });
  if (gained == 0) return ERR_TASK_NOT_COMPLETE;
  Pass& pass = caller.own.Of<Pass>();
  AddExperience(pass, gained);
  reply.set_addexp(gained);
  TellLevel(pass, reply);
  TellTasks(caller, tasks, *reply.mutable_tasklist());
  return SUCCESSED;
}

// ----- Rewards and purchases

ErrorCodeEnum ClaimLevels(Caller& caller, const BattlePassGetLevelRewardRequest&,
                          BattlePassGetLevelRewardResponse& reply) {
  Pass& pass = caller.own.Of<Pass>();
  if (pass.levelfreelist().empty() && pass.levelpaylist().empty()) return ERR_TASK_HAS_REWARD;
  const auto give = [&](const auto& levels, std::string_view BattlepasslevelData::*reward) {
    for (const std::uint32_t level : levels) {
      if (const BattlepasslevelData* row = LevelOf(level)) {
        GiveReward(caller.player, row->*reward, *reply.mutable_dropdata());
      }
    }
  };
  give(pass.levelfreelist(), &BattlepasslevelData::freeReward);
  give(pass.levelpaylist(), &BattlepasslevelData::paidReward);
  pass.clear_levelfreelist();
  pass.clear_levelpaylist();
  return SUCCESSED;
}

ErrorCodeEnum BuyLevels(Caller& caller, const BattlePassBuyLevelRequest& request, BattlePassBuyLevelResponse& reply) {
  Pass& pass = caller.own.Of<Pass>();
  if (!Season() || request.newlevel() <= pass.level() || static_cast<int>(request.newlevel()) > Season()->maxLv) {
    return ERR_PARAMS;
  }
  while (pass.level() < request.newlevel()) {
    const BattlepasslevelData* row = LevelOf(pass.level());
    if (!row) return ERR_PARAMS;
    if (!Pay(caller.player, row->buyCost)) return ERR_ITEM_INSUFFICIENT;
    Reach(pass, pass.level() + 1);
  }
  TellLevel(pass, reply);
  return SUCCESSED;
}

// What was gathered beyond the last level.
ErrorCodeEnum OpenBoxes(Caller& caller, const BattlePassGetMaxDropRequest&, BattlePassGetMaxDropResponse& reply) {
  constexpr std::string_view kInside = "200000001,50|306010101,1|301010002,3";
  Pass& pass = caller.own.Of<Pass>();
  const auto price = static_cast<std::uint32_t>(Season() ? std::max(Season()->finalDropExp, 0) : 0);
  if (price == 0 || !IsLast(pass) || pass.exp() < price) return ERR_TASK_NOT_COMPLETE;
  for (; pass.exp() >= price; pass.set_exp(pass.exp() - price)) {
    GiveReward(caller.player, kInside, *reply.mutable_dropdata());
  }
  reply.set_exp(pass.exp());
  return SUCCESSED;
}

// A new month is a new pass.
void Renew(Caller& caller) {
  Pass& pass = caller.own.Of<Pass>();
  caller.player.set_isbattlepassopen(Season() != nullptr);
  if (!Season()) return;
  if (caller.now >= pass.seasonendtime()) {
    // What he had reached and not taken comes by itself.
    BattlePassGetTaskRewardRequest season;
    season.set_type(std::size(kTasks));
    BattlePassGetTaskRewardResponse tasks;
    ClaimTasks(caller, season, tasks);
    BattlePassGetLevelRewardResponse levels;
    BattlePassGetMaxDropResponse boxes;
    const bool hasLevels = ClaimLevels(caller, {}, levels) == SUCCESSED;
    const bool hasBoxes = OpenBoxes(caller, {}, boxes) == SUCCESSED, hasGift = pass.ispay() && !pass.paygain();
    if (hasGift) GiveReward(caller.player, Season()->payReward);
    if (hasLevels || hasBoxes || hasGift) SendMail(caller, kPassMail, {});
    pass.Clear();
    pass.set_isopen(true);
    pass.set_seasonid(static_cast<std::uint32_t>(Season()->id));
    pass.set_seasonendtime(EndOfMonth(caller.now));
    Reach(pass, 1);
    caller.own.Of<ClaimedPassTasks>().rows.clear();
    BeginPeriod(caller, kThisSeason);
  }
  bool hasTask = false;
  for (const PassTasks& tasks : kTasks) {
    ForEachTask(tasks, [&](const BattlepasstaskData& row) {
      hasTask = hasTask || StatusOf(caller, tasks, row) == StageTaskStatus::Finish;
    });
  }
  pass.set_tasksign(hasTask);
  const bool hasGift = pass.ispay() && (!pass.paygain() || !pass.dailyfreegain());
  SetTip(caller.player, Marks::BattlePass,
         hasTask || hasGift || !pass.levelfreelist().empty() || !pass.levelpaylist().empty());
}
}  // namespace

static const Feature battlePass([](Behaviours& on) {
  on.Command<BattlePassGetInfo>([](Caller& caller, const BattlePassGetInfoRequest&, BattlePassGetInfoResponse& reply) {
    reply = caller.own.Of<Pass>();
    return SUCCESSED;
  });
  on.Command<BattlePassGetTaskInfo>(
      [](Caller& caller, const BattlePassGetTaskInfoRequest&, BattlePassGetTaskInfoResponse& reply) {
        if (!Season()) return ERR_PARAMS;
        TellTasks(caller, kTasks[0], *reply.mutable_dailytasklist());
        TellTasks(caller, kTasks[1], *reply.mutable_weektasklist());
        TellTasks(caller, kTasks[2], *reply.mutable_seasontasklist());
        return SUCCESSED;
      });
  on.Command<BattlePassGetTaskReward>(&ClaimTasks);
  on.Command<BattlePassGetLevelReward>(&ClaimLevels);
  on.Command<BattlePassBuyLevel>(&BuyLevels);
  on.Command<BattlePassGetMaxDrop>(&OpenBoxes);

  on.Command<BattlePassGetPayReward>([](Caller& caller, const auto&, auto&) {
    Pass& pass = caller.own.Of<Pass>();
    if (!pass.ispay() || pass.paygain()) return ERR_TASK_HAS_REWARD;
    pass.set_paygain(true);
    GiveReward(caller.player, Season()->payReward);
    return SUCCESSED;
  });
  on.Command<BattlePassGetDailyReward>([](Caller& caller, const auto&, auto&) {
    Pass& pass = caller.own.Of<Pass>();
    if (!pass.ispay() || pass.dailyfreegain()) return ERR_TASK_HAS_REWARD;
    pass.set_dailyfreegain(true);
    GiveReward(caller.player, Season()->payDailyReward);
    return SUCCESSED;
  });

  on.Command<BattlePassBuy>([](Caller& caller, const BattlePassBuyRequest&, BattlePassBuyResponse& reply) {
    if (!Season() || caller.own.Of<Pass>().ispay()) return ERR_PARAMS;
    reply.set_param(OpenOrder<BattlePassBuy>(caller, Season()->id, Season()->payGoodsId));
    return SUCCESSED;
  });
  on.Paid<BattlePassBuy>([](Caller& caller, int, NotifyRechargeResponse&) {
    Pass& pass = caller.own.Of<Pass>();
    if (pass.ispay()) return;
    pass.set_ispay(true);
    for (std::uint32_t level = 1; level <= pass.level(); ++level) pass.add_levelpaylist(level);
  });

  on.NewDay([](Caller& caller) {
    caller.own.Of<Pass>().set_dailyfreegain(false);
    Forget(caller, kTasks[0]);
  });
  on.NewWeek([](Caller& caller) { Forget(caller, kTasks[1]); });
  on.Always(&Renew);
});

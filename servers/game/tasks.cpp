#include <algorithm>
#include <chrono>
#include <string>
#include <utility>

#include "base/json.h"
#include "config/cells.h"
#include "config/enums/stagetaskstatus.h"
#include "config/marks/dailytask.h"
#include "config/marks/signin.h"
#include "config/marks/stagetask.h"
#include "config/tables/dailytask.h"
#include "config/tables/dailytaskscore.h"
#include "config/tables/scheduletips.h"
#include "config/tables/signinmonth.h"
#include "config/tables/signinmonthreward.h"
#include "config/tables/stagetask.h"
#include "config/tables/stagetaskgroup.h"
#include "net/commands/task.h"
#include "net/messages/task.pb.h"
#include "servers/game/behaviours.h"
#include "servers/game/counters.h"

// The tasks of the day and of the player's stage, and the sign-in of the month. How far a task is follows from the
// counters; what was taken stands in the replies that are kept here.

namespace {
// ----- Tasks of the day: each brings score, and the score rewards

bool IsDoneToday(Caller& caller, const DailytaskData& row) { return IsDone(caller, row.taskArg, kToday); }

int ScoreOf(Caller& caller) {
  int score = 0;
  for (const DailytaskData& row : GetConfigDic<DailytaskData>()) score += IsDoneToday(caller, row) ? row.score : 0;
  return score;
}

Messages::DailyTaskReward& RewardOf(Caller& caller, int id) {
  auto& rewards = *caller.own.Of<GetTaskInfoResponse>().mutable_rewardlist();
  if (auto* reward = FindIn(rewards, &Messages::DailyTaskReward::tplid, id)) return *reward;
  Messages::DailyTaskReward& reward = *rewards.Add();
  reward.set_tplid(id);
  return reward;
}
bool IsClaimable(Caller& caller, const DailytaskscoreData& row) {
  return !RewardOf(caller, row.id).has() && ScoreOf(caller) >= row.score;
}

void TellScoreRewards(Caller& caller, auto& reply) {
  for (const DailytaskscoreData& row : GetConfigDic<DailytaskscoreData>()) {
    *reply.add_rewardlist() = RewardOf(caller, row.id);
  }
}

// ----- What the lobby proposes for today. It is paid for as soon as it is done.

struct PaidSchedule {
  std::vector<int> rows;  // of scheduleTips, today
};
JSON_FIELDS(PaidSchedule, rows)

void FollowSchedule(Caller& caller) {
  std::vector<int>& paid = caller.own.Of<PaidSchedule>().rows;
  caller.player.clear_schedulelist();
  for (const ScheduletipsData& row : GetConfigDic<ScheduletipsData>()) {
    const bool isDone = IsDone(caller, row.typeArg, kToday);
    if (isDone && std::ranges::find(paid, row.id) == paid.end()) {
      paid.push_back(row.id);
      GiveReward(caller.player, row.reward);
    }
    Messages::ScheduleTips& tip = *caller.player.add_schedulelist();
    tip.set_tplid(row.id);
    tip.set_isshow(!isDone);
  }
}

void TellSchedule(Caller& caller, GetTaskInfoResponse& reply) {
  for (const ScheduletipsData& row : GetConfigDic<ScheduletipsData>()) {
    Messages::Task& task = *reply.add_schedulelist();
    task.set_tplid(row.id);
    task.set_progress(Progress(caller, row.typeArg, kToday));
  }
}

// ----- Tasks of the stage: all of them together open its box, and the next stage

int StageOf(Caller& caller) {
  auto& own = caller.own.Of<GetTaskInfoResponse>();
  if (own.stage() == 0) own.set_stage(1);
  return static_cast<int>(own.stage());
}

Messages::StageTask& TaskOf(google::protobuf::RepeatedPtrField<Messages::StageTask>& tasks, int id) {
  if (auto* task = FindIn(tasks, &Messages::StageTask::tplid, id)) return *task;
  Messages::StageTask& task = *tasks.Add();
  task.set_tplid(id);
  return task;
}

// The kept record with the progress and state of this moment.
const Messages::StageTask& Current(Caller& caller, Messages::StageTask& task, std::string_view taskArg) {
  task.set_progress(Progress(caller, taskArg));
  const bool isTaken = StageTaskStatus(task.state()) == StageTaskStatus::GetReward;
  if (!isTaken) {
    task.set_state(std::uint32_t(IsDone(caller, taskArg) ? StageTaskStatus::Finish : StageTaskStatus::UnFinished));
  }
  return task;
}

std::vector<std::pair<const StagetaskgroupData*, Messages::StageTask*>> StageTasks(Caller& caller) {
  auto& own = *caller.own.Of<GetTaskInfoResponse>().mutable_stagetasklist();
  std::vector<std::pair<const StagetaskgroupData*, Messages::StageTask*>> tasks;
  for (const StagetaskgroupData& row : GetConfigDic<StagetaskgroupData>()) {
    if (row.groupId != StageOf(caller)) continue;
    Messages::StageTask& task = TaskOf(own, row.id);
    Current(caller, task, row.taskArg);
    tasks.emplace_back(&row, &task);
  }
  return tasks;
}
bool IsIn(const Messages::StageTask& task, StageTaskStatus status) { return StageTaskStatus(task.state()) == status; }

void TellStage(Caller& caller, auto& reply) {
  for (const auto& [row, task] : StageTasks(caller)) *reply.add_stagetasklist() = *task;
  if constexpr (requires { reply.set_stage(1); }) reply.set_stage(static_cast<std::uint32_t>(StageOf(caller)));
}

void Claim(Caller& caller, const StagetaskgroupData& row, Messages::StageTask& task, Messages::AllReward& told) {
  task.set_state(std::uint32_t(StageTaskStatus::GetReward));
  const auto stage = GetConfigDic<StagetaskData>().Find(StageOf(caller));
  GiveReward(caller.player, row.reward, told, stage ? stage->equipLevel : 1);
}

ErrorCodeEnum ClaimStageTask(Caller& caller, const GetStageTaskRewardRequest& request,
                             GetStageTaskRewardResponse& reply) {
  for (const auto& [row, task] : StageTasks(caller)) {
    if (row->id != request.tplid()) continue;
    if (IsIn(*task, StageTaskStatus::GetReward)) return ERR_STAGE_TASK_HAS_REWARD;
    if (!IsIn(*task, StageTaskStatus::Finish)) return ERR_STAGE_TASK_NOT_COMPLETE;
    Claim(caller, *row, *task, *reply.mutable_reward());
    return SUCCESSED;
  }
  return ERR_STAGE_TASK_IS_NOT_EXIST;
}

ErrorCodeEnum ClaimAll(Caller& caller, const GetAllStageTaskRewardRequest&, GetAllStageTaskRewardResponse& reply) {
  bool isAny = false;
  for (const auto& [row, task] : StageTasks(caller)) {
    if (!IsIn(*task, StageTaskStatus::Finish)) continue;
    Claim(caller, *row, *task, *reply.mutable_reward());
    isAny = true;
  }
  TellStage(caller, reply);
  return isAny ? SUCCESSED : ERR_STAGE_TASK_HAS_NO_REWARD;
}

ErrorCodeEnum OpenStageBox(Caller& caller, const GetStageRewardRequest&, GetStageRewardResponse& reply) {
  const auto stage = GetConfigDic<StagetaskData>().Find(StageOf(caller));
  const auto tasks = StageTasks(caller);
  if (!stage || tasks.empty()) return ERR_TASK_STAGE;
  const auto isTaken = [](const auto& task) { return IsIn(*task.second, StageTaskStatus::GetReward); };
  if (!std::ranges::all_of(tasks, isTaken)) return ERR_STAGE_TASK_NOT_COMPLETE;
  GiveReward(caller.player, stage->reward, *reply.mutable_reward(), stage->equipLevel);
  if (GetConfigDic<StagetaskData>().Find(stage->id + 1)) {
    caller.own.Of<GetTaskInfoResponse>().set_stage(static_cast<std::uint32_t>(stage->id + 1));
  }
  TellStage(caller, reply);
  return SUCCESSED;
}

// ----- Signing in

std::chrono::year_month_day DateOf(std::uint64_t now) {  // of the game day
  return std::chrono::sys_days(std::chrono::days(static_cast<int>(DayOf(now))));
}

struct SignInYear {  // which the reply doesn't name
  int year = 0;      // 0: unknown
};
JSON_FIELDS(SignInYear, year)

SignInGetInfoResponse& MonthOf(Caller& caller) {
  const auto date = DateOf(caller.now);
  auto& own = caller.own.Of<SignInGetInfoResponse>();
  const auto month = static_cast<unsigned>(date.month());
  const int year = static_cast<int>(date.year()), last = std::exchange(caller.own.Of<SignInYear>().year, year);
  if (own.month() != month || (last != 0 && last != year)) own.clear_signedlist();
  own.set_month(month);
  own.set_days(static_cast<unsigned>((date.year() / date.month() / std::chrono::last).day()));
  return own;
}
unsigned Today(const Caller& caller) { return static_cast<unsigned>(DateOf(caller.now).day()); }
bool IsSigned(Caller& caller, unsigned day) {
  const auto& days = MonthOf(caller).signedlist();
  return std::ranges::find(days, day) != days.end();
}

const SigninmonthrewardData* RewardOfDay(Caller& caller, unsigned day) {
  const auto month = ConfigUtility::GetSigninmonthData(static_cast<int>(MonthOf(caller).month()));
  for (const SigninmonthrewardData& row : GetConfigDic<SigninmonthrewardData>()) {
    if (row.monthGroup == month->monthGroup && row.day == static_cast<int>(day)) return &row;
  }
  return nullptr;
}

// Nobody missed the days of the month before his first one.
unsigned FirstDay(const Caller& caller) {
  const auto first = DateOf(caller.player.startservertime()), today = DateOf(caller.now);
  return first.year() == today.year() && first.month() == today.month() ? static_cast<unsigned>(first.day()) : 1;
}

// One day, or -1 for all that were missed. Those before today have their price.
ErrorCodeEnum SignDays(Caller& caller, const SignInRequest& request, SignInResponse& reply) {
  const unsigned today = Today(caller);
  std::vector<unsigned> days;
  if (request.day() == -1) {
    for (unsigned day = FirstDay(caller); day < today; ++day) {
      if (!IsSigned(caller, day)) days.push_back(day);
    }
  } else if (request.day() >= static_cast<int>(FirstDay(caller)) && static_cast<unsigned>(request.day()) <= today) {
    days.push_back(static_cast<unsigned>(request.day()));
  } else {
    return ERR_CAN_NOT_SIGN;
  }
  if (days.empty()) return ERR_SIGN_ALL;
  for (const unsigned day : days) {
    const SigninmonthrewardData* row = RewardOfDay(caller, day);
    if (!row) return ERR_CAN_NOT_SIGN;
    if (IsSigned(caller, day)) return ERR_SIGN_REPEAT;
    if (day < today && !Pay(caller.player, row->cost)) return ERR_ITEM_INSUFFICIENT;
    GiveReward(caller.player, row->signReward, *reply.mutable_reward());
    MonthOf(caller).add_signedlist(day);
  }
  return SUCCESSED;
}

void SetTips(Caller& caller) {
  Player& player = caller.player;
  const auto& scores = GetConfigDic<DailytaskscoreData>();
  SetTip(player, Marks::DailyTask,
         std::any_of(scores.begin(), scores.end(), [&](const auto& row) { return IsClaimable(caller, row); }));
  const auto tasks = StageTasks(caller);
  const auto isIn = [&](StageTaskStatus status) {
    return std::ranges::count_if(tasks, [status](const auto& task) { return IsIn(*task.second, status); });
  };
  const auto all = static_cast<std::ptrdiff_t>(tasks.size());
  const bool hasBox = all > 0 && isIn(StageTaskStatus::GetReward) == all;
  SetTip(player, Marks::StageTask, hasBox || isIn(StageTaskStatus::Finish) > 0);
  SetTip(player, Marks::SignIn, !IsSigned(caller, Today(caller)));
}
}  // namespace

static const Feature tasks([](Behaviours& on) {
  on.Command<GetTaskInfo>([](Caller& caller, const GetTaskInfoRequest&, GetTaskInfoResponse& reply) {
    for (const DailytaskData& row : GetConfigDic<DailytaskData>()) {
      Messages::Task& task = *reply.add_tasklist();
      task.set_tplid(row.id);
      task.set_progress(Progress(caller, row.taskArg, kToday));
    }
    reply.set_score(static_cast<std::uint32_t>(ScoreOf(caller)));
    TellScoreRewards(caller, reply);
    TellStage(caller, reply);
    TellSchedule(caller, reply);
    return SUCCESSED;
  });
  on.Command<GetDailyTaskReward>(
      [](Caller& caller, const GetDailyTaskRewardRequest&, GetDailyTaskRewardResponse& reply) {
        bool isAny = false;
        for (const DailytaskscoreData& row : GetConfigDic<DailytaskscoreData>()) {
          if (!IsClaimable(caller, row)) continue;
          RewardOf(caller, row.id).set_has(true);
          GiveReward(caller.player, row.reward);
          isAny = true;
        }
        TellScoreRewards(caller, reply);
        TellStage(caller, reply);
        return isAny ? SUCCESSED : ERR_TASK_NOT_COMPLETE;
      });
  on.Command<GetStageTaskReward>(&ClaimStageTask);
  on.Command<GetAllStageTaskReward>(&ClaimAll);
  on.Command<GetStageReward>(&OpenStageBox);

  on.Command<SignInGetInfo>([](Caller& caller, const SignInGetInfoRequest&, SignInGetInfoResponse& reply) {
    reply = MonthOf(caller);
    return SUCCESSED;
  });
  on.Command<SignIn>(&SignDays);

  on.NewDay([](Caller& caller) {
    caller.own.Of<GetTaskInfoResponse>().clear_rewardlist();
    caller.own.Of<PaidSchedule>().rows.clear();
  });
  on.Always(&FollowSchedule);
  on.Always(&SetTips);
});

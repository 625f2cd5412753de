#pragma once
#include <string>
#include <string_view>

#include "config/config_manager.h"
#include "config/enums/stagetaskstatus.h"
#include "net/activity_records.h"
#include "servers/game/behaviours.h"
#include "servers/game/counters.h"
#include "servers/game/mails.h"

enum class TipPlace : std::int32_t;

// What the theme race, the arena and the rankings of activities have in common.

// A place in a ranking, with what others see of the player, on its podium, too. `stage` is what he defends, 0 for
// nothing.
Messages::Rank RankEntry(const Messages::UserInfo& user, const Player& player, std::uint32_t place, std::uint64_t value,
                         int stage = 0);

// Fights come back one by one, up to a limit.
struct StoredFights {
  std::uint32_t count = 0;
  std::uint64_t next = 0;  // when one more is there; 0: there are as many as can be
};
StoredFights Recovered(StoredFights fights, std::uint64_t now);
StoredFights OneUsed(StoredFights fights, std::uint64_t now);

// Mails what a place brings, of the rows of its table that stand in the order of places. There is nothing without one.
template <class Row>
void RewardPlace(Caller& caller, int group, std::uint32_t place) {
  if (place == 0) return;
  for (const Row& row : GetConfigDic<Row>()) {
    if (row.groupId == group && std::uint32_t(row.rank) >= place) return SendMail(caller, kRankingMail, row.reward);
  }
}

std::int64_t DaysUntil(std::string_view date);  // "2026-1-1", since 1970

// The id of the season at that time, or of the last one there is.
template <class Row>
int SeasonAt(std::uint64_t now) {
  int season = 0;
  for (const Row& row : GetConfigDic<Row>()) {
    if (season == 0 || DaysUntil(row.seasonStartTime) <= std::int64_t(DayOf(now))) season = row.id;
  }
  return season;
}

// The tasks of a race's week. How far one is follows from the counters; what was taken is kept in `own`.
template <class Row, class Reply>
class RaceTasks {
 public:
  // `group`: of the week's row.
  RaceTasks(Caller& caller, TipPlace tip, int group) : caller_(caller), tip_(tip), group_(group) {}

  void Tell(Reply& reply) {
    for (const Row& row : GetConfigDic<Row>()) {
      if (row.groupId == group_) *reply.add_tasklist() = Current(row);
    }
  }
  ErrorCodeEnum Claim(int task, Messages::AllReward& told) {
    const auto row = GetConfigDic<Row>().Find(task);
    if (!row || row->groupId != group_) return ERR_TASK_STAGE;
    Messages::StageTask& kept = Current(*row);
    if (StageTaskStatus(kept.state()) == StageTaskStatus::GetReward) return ERR_STAGE_TASK_HAS_REWARD;
    if (StageTaskStatus(kept.state()) != StageTaskStatus::Finish) return ERR_STAGE_TASK_NOT_COMPLETE;
    kept.set_state(std::uint32_t(StageTaskStatus::GetReward));
    GiveReward(caller_.player, row->reward, told);
    RenewTip();
    return SUCCESSED;
  }
  void RenewTip() {
    bool isAny = false;
    for (const Row& row : GetConfigDic<Row>()) {
      isAny |= row.groupId == group_ && StageTaskStatus(Current(row).state()) == StageTaskStatus::Finish;
    }
    SetTip(caller_.player, tip_, isAny);
  }

 private:
  Messages::StageTask& Current(const Row& row) {
    auto& tasks = *caller_.own.Of<Reply>().mutable_tasklist();
    Messages::StageTask* task = FindIn(tasks, &Messages::StageTask::tplid, row.id);
    if (!task) (task = tasks.Add())->set_tplid(row.id);
    task->set_progress(Progress(caller_, row.taskArg, kThisWeek));
    if (StageTaskStatus(task->state()) != StageTaskStatus::GetReward) {
      const bool isDone = IsDone(caller_, row.taskArg, kThisWeek);
      task->set_state(std::uint32_t(isDone ? StageTaskStatus::Finish : StageTaskStatus::UnFinished));
    }
    return *task;
  }

  Caller& caller_;
  TipPlace tip_;
  int group_;
};

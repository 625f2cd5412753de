#pragma once
#include <algorithm>
#include <cstdint>
#include <vector>

#include "config/config_manager.h"
#include "config/enums/stagetaskstatus.h"
#include "net/messages/records.pb.h"
#include "net/result_codes.h"
#include "servers/game/counters.h"

// Tasks of a table, whose rewards are taken once each. `claimed` holds the rows whose were.
template <class Row>
StageTaskStatus StatusOf(Caller& caller, const Row& row, const std::vector<int>& claimed) {
  if (std::ranges::count(claimed, row.id)) return StageTaskStatus::GetReward;
  return IsDone(caller, row.taskArg) ? StageTaskStatus::Finish : StageTaskStatus::UnFinished;
}

template <class Row>
void Tell(Caller& caller, const Row& row, const std::vector<int>& claimed, Messages::StageTask& task) {
  task.set_tplid(row.id);
  task.set_progress(Progress(caller, row.taskArg));
  task.set_state(std::uint32_t(StatusOf(caller, row, claimed)));
}

template <class Row>
ErrorCodeEnum Claim(Caller& caller, int id, std::vector<int>& claimed) {
  const auto row = GetConfigDic<Row>().Find(id);
  if (!row) return ERR_TASK_NOT_EXIST;
  const StageTaskStatus status = StatusOf(caller, *row, claimed);
  if (status == StageTaskStatus::GetReward) return ERR_TASK_HAS_REWARD;
  if (status == StageTaskStatus::UnFinished) return ERR_TASK_NOT_COMPLETE;
  claimed.push_back(id);
  return SUCCESSED;
}

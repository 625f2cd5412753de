#include "servers/game/activities.h"

#include <algorithm>
#include <functional>
#include <map>
#include <vector>

#include "base/random.h"
#include "config/cells.h"
#include "config/tables/luckydraw.h"
#include "config/tables/mainrogue.h"
#include "config/tables/mainroguerank.h"
#include "config/tables/manytask.h"
#include "config/tables/sevendayslogin.h"
#include "config/tables/sevendaytaskreward.h"
#include "config/tables/websitego.h"
#include "config/tables/worldhuntrank.h"
#include "net/activity_purchases.h"
#include "net/activity_records.h"
#include "net/commands/shop.h"
#include "net/commands/task.h"
#include "net/messages/shop.pb.h"
#include "net/messages/task.pb.h"
#include "servers/game/behaviours.h"
#include "servers/game/counters.h"
#include "servers/game/races.h"

namespace {
// Activities come for each player on the day that he first sees them, last as many days as column existenceTime says
// (0: for good), are away for a day and come again.
struct ActivityRounds {
  std::map<int, std::uint64_t> begin;   // by activity
  std::vector<int> settled;             // whose ranking is over, and paid for
  std::map<int, std::uint32_t> before;  // the value that the player had brought when the ranking began
};
JSON_FIELDS(ActivityRounds, begin, settled, before)

constexpr std::uint64_t kDaySeconds = 86400;

std::uint64_t EndOf(const ActivityData& row, std::uint64_t begin) {  // or 0
  const auto days = static_cast<std::uint64_t>(std::max(IntList(row.existenceTime)[0], 0));
  return days ? BeginOfDay(DayOf(begin) + days) : 0;
}

std::string PeriodOf(int activity) { return "activity" + std::to_string(activity); }  // in which its tasks count

bool IsHunt(const ActivityPageKind& page) { return page.Record() == TypeName<ActivityWorldBossJson>(); }
bool IsRanking(const ActivityPageKind& page) { return page.Record() == TypeName<ActivityRankTimeInfoJson>(); }

// Who never opened the hunt hunts as he runs.
std::uint32_t HuntScoreOf(const Player& player, int activity) {
  const auto* info = FindIn(player.activitylist(), &Messages::ActivityInfo::tplid, activity);
  ActivityWorldBossJson hunt;
  if (!info || !ReadJson(info->info(), hunt)) return player.roguerecord().grade() * 100;
  return static_cast<std::uint32_t>(hunt.huntScore);
}

struct Ranked {
  std::uint64_t id;
  std::uint32_t value;  // what was hunted, or how far somebody got
};

std::uint32_t ValueOf(const Player& player, int activity, bool isHunt) {
  return isHunt ? HuntScoreOf(player, activity) : player.roguerecord().grade() * 1000 + player.roguerecord().stage();
}

// Residents train while a ranking lasts: who doesn't get farther than before is soon behind them.
std::uint32_t Trained(std::uint32_t before, std::size_t resident, bool isHunt) {
  constexpr std::uint32_t kPercent[] = {140, 115, 90}, kStages = 8;
  const std::uint32_t percent = kPercent[resident % std::size(kPercent)];
  if (isHunt) return before * percent / 100;
  const auto last = static_cast<std::uint32_t>(GetConfigDic<MainrogueData>().size()) * kStages;
  const std::uint32_t stages = before < 1000 ? 0 : (before / 1000 - 1) * kStages + before % 1000;
  const std::uint32_t reached = std::min(stages * percent / 100, last);
  return reached == 0 ? 0 : ((reached - 1) / kStages + 1) * 1000 + (reached - 1) % kStages + 1;
}

// All who play here and have done something for it, the best first.
std::vector<Ranked> RankingOf(Caller& caller, int activity, bool isHunt) {
  const std::uint32_t before = caller.own.Of<ActivityRounds>().before[activity];
  std::size_t residents = 0;
  std::vector<std::uint64_t> ids = caller.players.Ids();
  if (std::ranges::find(ids, caller.id) == ids.end()) ids.push_back(caller.id);
  std::vector<Ranked> ranking;
  for (const std::uint64_t id : ids) {
    const Player* player = id == caller.id ? &caller.player : caller.players.Find(id);
    if (!player) continue;
    std::uint32_t value = ValueOf(*player, activity, isHunt);
    if (caller.players.IsResident(id)) value = std::max(value, Trained(before, residents++, isHunt));
    if (value > 0) ranking.push_back({id, value});
  }
  std::ranges::stable_sort(ranking, std::greater(), &Ranked::value);
  return ranking;
}

// Once, when the ranking of an activity is over, or at the first command after that.
void SettleRanking(Caller& caller, const ActivityData& row, const ActivityPageKind& page) {
  if (!IsHunt(page) && !IsRanking(page)) return;
  std::vector<int>& settled = caller.own.Of<ActivityRounds>().settled;
  if (caller.now < EndOfRanking(caller, row) || std::ranges::count(settled, row.id) > 0) return;
  settled.push_back(row.id);
  const std::vector<Ranked> ranking = RankingOf(caller, row.id, IsHunt(page));
  const auto own = std::ranges::find(ranking, caller.id, &Ranked::id);
  if (own == ranking.end()) return;
  const auto place = static_cast<std::uint32_t>(own - ranking.begin()) + 1;
  const int group = CellList<std::int32_t>(row.param)[1];
  IsHunt(page) ? RewardPlace<WorldhuntrankData>(caller, group, place)
               : RewardPlace<MainroguerankData>(caller, group, place);
}
}  // namespace

std::uint64_t EndOfRanking(Caller& caller, const ActivityData& row) {
  const std::uint64_t end = EndOf(row, BeginOfActivity(caller, row.id));
  return end ? end - kDaySeconds : caller.now + kDaySeconds;
}

void FollowPlayer(Caller& caller) {
  auto& open = *caller.player.mutable_activitylist();
  std::map<int, std::uint64_t>& begins = caller.own.Of<ActivityRounds>().begin;
  for (const ActivityData& row : GetConfigDic<ActivityData>()) {
    const ActivityPageKind* page = ActivityPageKind::Of(row.viewId);
    if (!page) continue;
    Messages::ActivityInfo* info = FindIn(open, &Messages::ActivityInfo::tplid, row.id);
    if (info) SettleRanking(caller, row, *page);
    const auto isOver = [&] {
      const std::uint64_t end = EndOf(row, begins[row.id]);
      return end && caller.now >= end;
    };
    if (!begins.contains(row.id) || (isOver() && caller.now >= EndOf(row, begins[row.id]) + kDaySeconds)) {
      begins[row.id] = caller.now;
      std::erase(caller.own.Of<ActivityRounds>().settled, row.id);
      if (info) caller.own.Of<ActivityRounds>().before[row.id] = ValueOf(caller.player, row.id, IsHunt(*page));
      BeginPeriod(caller, PeriodOf(row.id));
      if (info) info->clear_info();
    }
    if (isOver()) {
      open.erase(std::remove_if(open.begin(), open.end(), [&](const auto& each) { return each.tplid() == row.id; }),
                 open.end());
      continue;
    }
    if (!info) {
      info = open.Add();
      info->set_tplid(row.id);
    }
    info->set_endtime(EndOf(row, begins[row.id]));
    info->set_istip(page->Follow(caller, row, *info->mutable_info()));
  }
}

namespace {
// ----- Seven days

const SevendaysloginData* LoginReward(const ActivityData& row, int day) {
  for (const SevendaysloginData& reward : GetConfigDic<SevendaysloginData>()) {
    if (reward.groupId == Int(row.param) && reward.day == day) return &reward;
  }
  return nullptr;
}

const ActivityPage<SevenDayActivityJson> sevenDays(1001, [](Caller&, const ActivityData&, SevenDayActivityJson& page) {
  page.curLoginDay = std::max(page.curLoginDay, 1);
  return static_cast<int>(page.hasRewardDays.size()) < page.curLoginDay;
});

// Only days on which the player comes count.
void CountLoginDay(Caller& caller) {
  for (const Messages::ActivityInfo& info : caller.player.activitylist()) {
    ChangePage<SevenDayActivityJson>(caller, info.tplid(), [](const ActivityData&, auto& page) {
      page.curLoginDay = std::min(page.curLoginDay + 1, 7);
      return SUCCESSED;
    });
  }
}

ErrorCodeEnum ClaimLoginDay(Caller& caller, const SevenDaysLoginGetRewardRequest& request,
                            SevenDaysLoginGetRewardResponse& reply) {
  return ChangePage<SevenDayActivityJson>(caller, request.tplid(), [&](const ActivityData& row, auto& page) {
    const int day = static_cast<int>(request.day());
    const SevendaysloginData* reward = LoginReward(row, day);
    if (!reward || day > page.curLoginDay) return ERR_ACTIVITY_REWARD_TIME;
    if (Has(page.hasRewardDays, day)) return ERR_ACTIVITY_REWARD_COMPLETE;
    page.hasRewardDays.push_back(day);
    GiveReward(caller.player, reward->reward, *reply.mutable_reward(), reward->equipLevel);
    return SUCCESSED;
  });
}

// ----- Tasks

template <class Task>
void FollowTask(Caller& caller, const ActivityData& row, Task& task) {
  if (task.rewardState == ActivityTaskState::Claimed) return;
  const auto data = ConfigUtility::GetManytaskData(task.tplId);
  task.finishProgress = static_cast<std::int32_t>(Progress(caller, data->taskArg, PeriodOf(row.id)));
  task.rewardState =
      IsDone(caller, data->taskArg, PeriodOf(row.id)) ? ActivityTaskState::Claimable : ActivityTaskState::UnderWay;
}

// Pays a task out and marks it.
template <class Tasks>
ErrorCodeEnum ClaimTask(Caller& caller, Tasks& tasks, int id, Messages::AllReward& told) {
  const auto task = std::ranges::find_if(tasks, [id](const auto& each) { return each.tplId == id; });
  if (task == tasks.end()) return ERR_ACTIVITY_TASK_IS_NOT_EXIST;
  if (task->rewardState == ActivityTaskState::Claimed) return ERR_ACTIVITY_TASK_HAS_REWARD;
  if (task->rewardState != ActivityTaskState::Claimable) return ERR_ACTIVITY_TASK_NOT_COMPLETE;
  task->rewardState = ActivityTaskState::Claimed;
  const auto row = ConfigUtility::GetManytaskData(id);
  GiveReward(caller.player, row->reward, told, row->equipLevel);
  return SUCCESSED;
}

bool IsClaimable(const auto& task) { return task.rewardState == ActivityTaskState::Claimable; }

// The tasks of a list have its activity's number as their group, those of the seven days 101 to 107.
using ManyTasks = std::vector<ManyTaskActivityJson>;
const ActivityPage<ManyTasks> manyTasks(1003, [](Caller& caller, const ActivityData& row, ManyTasks& page) {
  if (page.empty()) {
    for (const ManytaskData& task : GetConfigDic<ManytaskData>()) {
      if (task.groupId == row.id) page.push_back({.tplId = task.id});
    }
  }
  for (ManyTaskActivityJson& task : page) FollowTask(caller, row, task);
  return std::ranges::any_of(page, [](const auto& task) { return IsClaimable(task); });
});

const SevendaytaskrewardData* BoxOf(const ActivityData& row, int box) {
  const auto data = GetConfigDic<SevendaytaskrewardData>().Find(box);
  return data && data->groupId == CellList<std::int32_t>(row.param)[1] ? &*data : nullptr;
}
bool IsReached(const SevenDayTaskActivityJson& page, const SevendaytaskrewardData& box) {
  return std::ranges::count(page.taskList, ActivityTaskState::Claimed, &ActivityTaskJson::rewardState) >=
         box.taskNumber;
}

const ActivityPage<SevenDayTaskActivityJson> weekTasks(1002, [](Caller& caller, const ActivityData& row,
                                                                SevenDayTaskActivityJson& page) {
  constexpr int kDays = 7, kGroup = 100;
  page.activityDay = std::min(DayOfActivity(caller, row.id), kDays);
  if (page.taskList.empty()) {
    for (const ManytaskData& task : GetConfigDic<ManytaskData>()) {
      const int day = task.groupId - kGroup;
      if (day >= 1 && day <= kDays) page.taskList.push_back({.day = day, .tplId = task.id});
    }
  }
  for (ActivityTaskJson& task : page.taskList) FollowTask(caller, row, task);
  const auto& boxes = GetConfigDic<SevendaytaskrewardData>();
  return std::ranges::any_of(page.taskList,
                             [&](const auto& task) { return task.day <= page.activityDay && IsClaimable(task); }) ||
         std::any_of(boxes.begin(), boxes.end(), [&](const SevendaytaskrewardData& box) {
           return BoxOf(row, box.id) && IsReached(page, box) && !Has(page.getRewardTplIds, box.id);
         });
});

ErrorCodeEnum ClaimDayTask(Caller& caller, const ActivityManyDayTaskGetRewardRequest& request,
                           ActivityManyDayTaskGetRewardResponse& reply) {
  return ChangePage<SevenDayTaskActivityJson>(caller, request.tplid(), [&](const ActivityData&, auto& page) {
    const auto task = std::ranges::find(page.taskList, request.taskid(), &ActivityTaskJson::tplId);
    if (task != page.taskList.end() && task->day > page.activityDay) return ERR_ACTIVITY_REWARD_TIME;
    return ClaimTask(caller, page.taskList, request.taskid(), *reply.mutable_reward());
  });
}

ErrorCodeEnum OpenBox(Caller& caller, const ActivityManyDayTaskGetBoxRequest& request,
                      ActivityManyDayTaskGetBoxResponse& reply) {
  return ChangePage<SevenDayTaskActivityJson>(caller, request.tplid(), [&](const ActivityData& row, auto& page) {
    const SevendaytaskrewardData* box = BoxOf(row, request.boxid());
    if (!box) return ERR_ACTIVE_DAY_TASK_REWARD_BOX_ID;
    if (Has(page.getRewardTplIds, box->id)) return ERR_ACTIVITY_REWARD_COMPLETE;
    if (!IsReached(page, *box)) return ERR_ACTIVE_DAY_TASK_REWARD_TASK_NOT_ENOUGH;
    page.getRewardTplIds.push_back(box->id);
    GiveReward(caller.player, box->reward, *reply.mutable_reward(), box->equipLv);
    return SUCCESSED;
  });
}

// ----- A draw: one prize each, free once a game day

const ActivityPage<LuckyDrawActivityJson> draw(1014, [](Caller& caller, const ActivityData& row,
                                                        LuckyDrawActivityJson& page) {
  const int group = Int(CellList<std::string_view>(row.param)[0]);
  if (page.allItemList.empty()) {
    for (const LuckydrawData& prize : GetConfigDic<LuckydrawData>()) {
      if (prize.groupId == group) {
        page.allItemList.push_back({prize.id, prize.getLimit > 0 ? prize.getLimit : -1, prize.sort});
      }
    }
  }
  if (page.nextFreeTime <= caller.now) page.nextFreeTime = 0;
  return page.nextFreeTime == 0;
});

struct DrawLedger {
  std::uint32_t draws = 0;
};
JSON_FIELDS(DrawLedger, draws)

ErrorCodeEnum DrawPrize(Caller& caller, LuckyDrawActivityJson& page, auto& reply) {
  int sum = 0;
  std::vector<LuckyDrawActivityJson::Prize*> left;
  for (LuckyDrawActivityJson::Prize& prize : page.allItemList) {
    if (prize.leftCount == 0) continue;
    left.push_back(&prize);
    sum += ConfigUtility::GetLuckydrawData(prize.tplId)->ratio;
  }
  if (sum < 1) return ERR_ACTIVITY_REWARD_COMPLETE;
  Random random = LuckOf(caller, 9100, ++caller.own.Of<DrawLedger>().draws);
  int place = random.Range(0, sum);
  for (LuckyDrawActivityJson::Prize* prize : left) {
    const auto row = ConfigUtility::GetLuckydrawData(prize->tplId);
    if ((place -= row->ratio) >= 0) continue;
    if (prize->leftCount > 0) --prize->leftCount;
    reply.set_rewardid(prize->tplId);
    GiveReward(caller.player, row->reward, *reply.mutable_reward());
    break;
  }
  return SUCCESSED;
}

ErrorCodeEnum DrawFree(Caller& caller, const FreeLuckDrawRequest& request, FreeLuckDrawResponse& reply) {
  return ChangePage<LuckyDrawActivityJson>(caller, request.tplid(), [&](const ActivityData&, auto& page) {
    if (page.nextFreeTime > caller.now) return ERR_ACTIVITY_LUCK_DRAW_FREE_CD;
    page.nextFreeTime = BeginOfDay(DayOf(caller.now) + 1);
    reply.set_nextfreetime(static_cast<std::uint32_t>(page.nextFreeTime));
    return DrawPrize(caller, page, reply);
  });
}
ErrorCodeEnum DrawPaid(Caller& caller, const LuckDrawRequest& request, LuckDrawResponse& reply) {
  return ChangePage<LuckyDrawActivityJson>(caller, request.tplid(), [&](const ActivityData& row, auto& page) {
    if (!Pay(caller.player, CellList<std::string_view>(row.param)[1])) return ERR_ITEM_INSUFFICIENT;
    return DrawPrize(caller, page, reply);
  });
}

// ----- Visits on the web

const ActivityPage<WebGoActivityJson> web(1015, [](Caller&, const ActivityData&, WebGoActivityJson& page) {
  return std::ranges::any_of(page.scan, [&](int site) { return !Has(page.reward, site); });
});

ErrorCodeEnum ClaimVisit(Caller& caller, const ActivityGetWebRewardRequest& request, ActivityGetWebRewardResponse&) {
  return ChangePage<WebGoActivityJson>(caller, request.tplid(), [&](const ActivityData&, auto& page) {
    if (!Has(page.scan, request.id())) return ERR_ACTIVITY_REWARD_CONDITION;
    if (Has(page.reward, request.id())) return ERR_ACTIVITY_REWARD_HAS_GAIN;
    page.reward.push_back(request.id());
    GiveReward(caller.player, ConfigUtility::GetWebsitegoData(request.id())->reward);
    return SUCCESSED;
  });
}

// ----- Who got farthest, of all who play here

const ActivityPage<ActivityRankTimeInfoJson> ranking(1006, [](Caller& caller, const ActivityData& row,
                                                              ActivityRankTimeInfoJson& page) {
  page.inactiveTime = EndOfRanking(caller, row);
  page.isActive = caller.now < page.inactiveTime;
  return false;
});

ErrorCodeEnum TellRanking(Caller& caller, const ActivityRankGetListRequest& request,
                          ActivityRankGetListResponse& reply) {
  const bool isHunt = OpenActivity(caller, request.tplid(), TypeName<ActivityWorldBossJson>());
  if (!isHunt && !OpenActivity(caller, request.tplid(), TypeName<ActivityRankTimeInfoJson>())) {
    return ERR_ACTIVITY_NOT_OPEN;
  }
  constexpr std::uint32_t kMost = 50;
  std::uint32_t place = 0;
  for (const auto& [id, value] : RankingOf(caller, request.tplid(), isHunt)) {
    const Player& player = id == caller.id ? caller.player : *caller.players.Find(id);
    Messages::Rank rank = RankEntry(caller.players.InfoOf(id, caller.now), player, ++place, value);
    if (id == caller.id) *reply.mutable_myrank() = rank;
    if (place <= kMost) *reply.add_ranklist() = std::move(rank);
  }
  return SUCCESSED;
}
}  // namespace

const ActivityPageKind* ActivityPageKind::Of(int viewId) {
  const ActivityPageKind* page = first_;
  while (page && page->viewId_ != viewId) page = page->next_;
  return page;
}

std::uint64_t BeginOfActivity(Caller& caller, int activity) { return caller.own.Of<ActivityRounds>().begin[activity]; }

int DayOfActivity(Caller& caller, int activity) {
  return static_cast<int>(DayOf(caller.now) - DayOf(BeginOfActivity(caller, activity))) + 1;
}

Messages::ActivityInfo* OpenActivity(Caller& caller, int activity, std::string_view record) {
  const auto row = GetConfigDic<ActivityData>().Find(activity);
  const ActivityPageKind* page = row ? ActivityPageKind::Of(row->viewId) : nullptr;
  if (!page || page->Record() != record) return nullptr;
  return FindIn(*caller.player.mutable_activitylist(), &Messages::ActivityInfo::tplid, activity);
}

static const Feature activities([](Behaviours& on) {
  on.Command<GetActivityInfo>([](Player& player, const GetActivityInfoRequest&, GetActivityInfoResponse& reply) {
    *reply.mutable_activitylist() = player.activitylist();
    return SUCCESSED;
  });
  on.NewDay(&CountLoginDay);
  on.Always(&FollowPlayer);
  on.Command<SevenDaysLoginGetReward>(&ClaimLoginDay);
  on.Command<ActivityManyTaskGetReward>(
      [](Caller& caller, const ActivityManyTaskGetRewardRequest& request, ActivityManyTaskGetRewardResponse& reply) {
        return ChangePage<ManyTasks>(caller, request.tplid(), [&](const ActivityData&, auto& page) {
          return ClaimTask(caller, page, request.taskid(), *reply.mutable_reward());
        });
      });
  on.Command<ActivityManyDayTaskGetReward>(&ClaimDayTask);
  on.Command<ActivityManyDayTaskGetBox>(&OpenBox);
  on.Command<FreeLuckDraw>(&DrawFree);
  on.Command<LuckDraw>(&DrawPaid);
  on.Command<ActivityWebScan>([](Caller& caller, const ActivityWebScanRequest& request, ActivityWebScanResponse&) {
    return ChangePage<WebGoActivityJson>(caller, request.tplid(), [&](const ActivityData&, auto& page) {
      if (!GetConfigDic<WebsitegoData>().Find(request.id())) return ERR_PARAMS;
      if (!Has(page.scan, request.id())) page.scan.push_back(request.id());
      return SUCCESSED;
    });
  });
  on.Command<ActivityGetWebReward>(&ClaimVisit);
  on.Command<ActivityRankGetList>(&TellRanking);
});

#include <string>
#include <utility>

#include "base/json.h"
#include "config/arguments.h"
#include "config/rules/trials.h"
#include "net/commands/trial.h"
#include "servers/game/counters.h"
#include "servers/game/trials.h"

// Daily trials: open on some days, won so often a day, and swept without a fight once a grade brought all its stars.
// Key trials: open as far as the player's expeditions reached, and paid for with keys when no free entry of the week is
// left.

namespace {
constexpr int kStars = 3;

bool CanPay(const Player& player, const ItemCount& price) { return CountOf(player, price.item) >= price.count; }

template <class List>
auto& RecordOf(List& list, std::uint32_t subType) {
  using Record = typename List::value_type;
  if (Record* found = FindIn(list, &Record::subtype, subType)) return *found;
  list.Add()->set_subtype(subType);
  return list.at(list.size() - 1);
}

// ----- Daily trials -----

const DailytrialgroupData* StageOf(std::uint32_t group, std::uint32_t grade) {
  for (const DailytrialgroupData& row : GetConfigDic<DailytrialgroupData>()) {
    if (row.groupId == int(group) && row.grade == int(grade)) return &row;
  }
  return nullptr;
}

const DailytrialData* TrialOf(std::uint32_t group) {
  for (const DailytrialData& row : GetConfigDic<DailytrialData>()) {
    if (row.gradeGroup == int(group)) return &row;
  }
  return nullptr;
}

// How often the player won today. Bought entries are taken off, so that it can be below 0.
Messages::DailyTrialCount& CountOf(Player& player, const DailytrialData& trial) {
  return RecordOf(*player.mutable_dailycountinfo(), std::uint32_t(trial.id));
}
int EntriesLeft(Player& player, const DailytrialData& trial) {
  return trial.defaultTimes - int(CountOf(player, trial).curcount());
}
void ChangeCount(Player& player, const DailytrialData& trial, int by) {
  Messages::DailyTrialCount& count = CountOf(player, trial);
  count.set_curcount(count.curcount() + std::uint32_t(by));
}

ErrorCodeEnum AllowDaily(Caller& caller, std::uint32_t group, std::uint32_t grade) {
  Player& player = caller.player;
  const DailytrialgroupData* stage = StageOf(group, grade);
  const DailytrialData* trial = TrialOf(group);
  if (!stage || !trial) return ERR_DAILY_TRIAL_SUB_TYPE;
  if (!IsOpenOn(*trial, WeekdayOf(caller.now))) return ERR_DAILY_TRIAL_NOT_IN_DAY;
  const int level = int(player.guardianlevel());
  if (level < stage->needLv || DailyGradeLimit(level, trial->id) < stage->grade) return ERR_GUARDIAN_LEVEL_NOT_ENOUGH;
  if (!IsUnlimited(*trial) && EntriesLeft(player, *trial) <= 0) return ERR_DAILY_TRIAL_COUNT_NOT_ENOUGH;
  return Pay(player, {kEnergy, stage->apCost}) ? SUCCESSED : ERR_MAIN_ENERGY_NOT_ENOUGH;
}

void WinDaily(Player& player, std::uint32_t group, std::uint32_t grade, Messages::AllReward& reward) {
  const DailytrialData& trial = *TrialOf(group);
  if (!IsUnlimited(trial)) ChangeCount(player, trial, 1);
  const DailytrialgroupData& stage = *StageOf(group, grade);
  GiveExperience(player, stage.apCost);
  GiveReward(player, stage.basicReward, reward);
}

Messages::DailyTrialStar& StarsOf(Player& player, std::uint32_t group, std::uint32_t grade) {
  auto& list = *player.mutable_dailytrialstarlist();
  for (Messages::DailyTrialStar& stars : list) {
    if (stars.subtype() == group && stars.level() == grade) return stars;
  }
  Messages::DailyTrialStar& stars = *list.Add();
  stars.set_subtype(group);
  stars.set_level(grade);
  return stars;
}

ErrorCodeEnum Sweep(Caller& caller, const MainTrialSweepRequest& request, MainTrialSweepResponse& reply) {
  Player& player = caller.player;
  const DailytrialgroupData* stage = StageOf(request.subtype(), request.index());
  if (!stage) return ERR_DAILY_TRIAL_SUB_TYPE;
  if (StarsOf(player, request.subtype(), request.index()).starlist_size() < kStars) return ERR_ROUGE_SWEEP_UNLOCK;
  const ErrorCodeEnum result = AllowDaily(caller, request.subtype(), request.index());
  if (result != SUCCESSED) return result;
  const ItemCount ticket = SweepTicket(*stage, [&](const ItemCount& price) { return CanPay(player, price); });
  if (!Pay(player, ticket)) return ERR_ITEM_INSUFFICIENT;
  WinDaily(player, request.subtype(), request.index(), *reply.mutable_reward());
  return SUCCESSED;
}

ErrorCodeEnum BuyEntry(Player& player, const MainTrialBuyCountRequest& request, MainTrialBuyCountResponse& reply) {
  const auto trial = GetConfigDic<DailytrialData>().Find(int(request.subtype()));
  if (!trial || IsUnlimited(*trial)) return ERR_DAILY_TRIAL_SUB_TYPE;
  auto& bought = RecordOf(*player.mutable_dailytrialaddbuycount(), request.subtype());
  if (int(bought.addcount()) >= DailyPurchases(*trial, int(player.viplevel()))) return ERR_DAILY_TRIAL_BUY_COUNT_MAX;
  if (!request.isbyad() && !Pay(player, trial->timesCost)) return ERR_ITEM_INSUFFICIENT;
  bought.set_addcount(bought.addcount() + 1);
  ChangeCount(player, *trial, -trial->timesCostAdd);
  reply.set_curcount(std::uint32_t(EntriesLeft(player, *trial)));
  return SUCCESSED;
}

// ----- Key trials -----

// The last day on which the free entries came back, also for somebody who wasn't there.
struct KeyTrialsRestored {
  std::uint64_t day = 0;
};
JSON_FIELDS(KeyTrialsRestored, day)

const KeytrialData* KeyStageOf(const TrialFight& fight) {
  for (const KeytrialData& row : GetConfigDic<KeytrialData>()) {
    if (row.groupId == int(fight.subType) && row.sort == int(fight.index)) return &row;
  }
  return nullptr;
}

// All key trials share the free entries of the week.
Messages::KeyTrialCount& FreeEntriesUsed(Player& player) {
  auto& counts = *player.mutable_keytrialcount();
  return counts.empty() ? *counts.Add() : *counts.begin();
}
bool HasFreeEntry(Player& player) {
  const auto vip = GetConfigDic<VipData>().Find(int(player.viplevel()));
  const int free = (vip ? vip->keyTrialTimes : 0) + Int(Arg(GameArg::kKeyTrialFreeTimes));
  return int(FreeEntriesUsed(player).count()) < free;
}
}  // namespace

ErrorCodeEnum DailyTrials::Allow(Caller& caller, const TrialFight& fight) {
  return AllowDaily(caller, fight.subType, fight.index);
}

std::string_view DailyTrials::RewardOf(const TrialFight& fight) {
  return StageOf(fight.subType, fight.index)->basicReward;
}
std::string_view KeyTrials::RewardOf(const TrialFight& fight) { return KeyStageOf(fight)->basicReward; }

void DailyTrials::Settle(Caller& caller, const TrialFight& fight, const Messages::MainTrialFightCompleteRequest& result,
                         Messages::AllReward& reward) {
  WinDaily(caller.player, fight.subType, fight.index, reward);
  CountVictoryOn(caller, StageOf(fight.subType, fight.index)->mapId);
  auto& stars = *StarsOf(caller.player, fight.subType, fight.index).mutable_starlist();
  for (const std::uint32_t star : NewStars(stars, result.starlist())) stars.Add(star);
}

ErrorCodeEnum KeyTrials::Allow(Caller& caller, const TrialFight& fight) {
  Player& player = caller.player;
  const KeytrialData* stage = KeyStageOf(fight);
  if (!stage) return ERR_PARAMS;
  if (NeededRun(*stage) > BestRun(player)) return ERR_ROGUE_LOCK;
  if (!HasFreeEntry(player) && !CanPay(player, SingleItem(stage->cost))) return ERR_ITEM_INSUFFICIENT;
  return Pay(player, {kEnergy, stage->apCost}) ? SUCCESSED : ERR_MAIN_ENERGY_NOT_ENOUGH;
}

void KeyTrials::Settle(Caller& caller, const TrialFight& fight, Messages::AllReward& reward) {
  const KeytrialData& stage = *KeyStageOf(fight);
  if (HasFreeEntry(caller.player)) {
    Messages::KeyTrialCount& used = FreeEntriesUsed(caller.player);
    used.set_count(used.count() + 1);
  } else if (!Pay(caller.player, stage.cost)) {
    return;  // the key was there when the fight began, and used for something else since
  }
  GiveExperience(caller.player, stage.apCost);
  GiveReward(caller.player, stage.basicReward, reward);
  CountVictoryOn(caller, stage.mapId);
}

static const Feature dailyTrials([](Behaviours& on) {
  on.Command<MainTrialSweep>(&Sweep);
  on.Command<MainTrialBuyCount>(&BuyEntry);
  // Clients take a trial that isn't listed for one without entries.
  on.Always([](Caller& caller) {
    for (const DailytrialData& trial : GetConfigDic<DailytrialData>()) CountOf(caller.player, trial);
  });
  on.NewDay([](Caller& caller) {
    for (Messages::DailyTrialCount& count : *caller.player.mutable_dailycountinfo()) {
      if (int(count.curcount()) > 0) count.set_curcount(0);  // bought entries stay
    }
    caller.player.clear_dailytrialaddbuycount();
    const int since = (WeekdayOf(caller.now) - CellList<int>(Arg(GameArg::kKeyTrialResetDay))[0] + 7) % 7;
    const std::uint64_t day = DayOf(caller.now) - std::uint64_t(since);
    if (std::exchange(caller.own.Of<KeyTrialsRestored>().day, day) != day) caller.player.clear_keytrialcount();
  });
});

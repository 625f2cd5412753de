#include "servers/game/trials.h"
#include "servers/game/counters.h"

#include <algorithm>
#include <map>
#include <vector>

#include "config/arguments.h"
#include "config/cells.h"
#include "config/enums/trialtype.h"
#include "config/tables/basictrial.h"
#include "config/tables/blessbuff.h"
#include "config/tables/customtrial.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/maintrial.h"
#include "config/tables/specialeventgroup.h"
#include "config/tables/trialeventgroup.h"
#include "config/tables/trialscorerank.h"
#include "net/activity_records.h"
#include "net/commands/session.h"
#include "net/commands/trial.h"
#include "net/message_json.h"
#include "net/messages/session.pb.h"
#include "servers/game/activities.h"

// Trials that lead over a row of maps: the main trial, of which there is one at a time, and special ones. What a player
// did in them stands in a record for each, which is what clients are told. Also what any battle asks for: to revive the
// hero, and to take note of the result. The server believes the client.

namespace {
using Messages::AllReward;
using Messages::TrialCommon;

constexpr int kFirstEnergy = 60;  // of a trial, which buys blessings
constexpr int kSupplies = 4, kBlessingsWon = 3;

// What the last first victory offered: one of these may be taken.
struct WonBlessings {
  std::uint64_t trial = 0;
  std::vector<std::uint32_t> offer;
};
JSON_FIELDS(WonBlessings, trial, offer)

// Ranks pay once a week, however often their trial is opened: by its row.
struct PaidRanks {
  std::map<int, std::vector<std::uint32_t>> ranks;
};
JSON_FIELDS(PaidRanks, ranks)

bool IsTrial(std::uint32_t type) {
  return type >= std::uint32_t(TrialType::Main) && type <= std::uint32_t(TrialType::Arena);
}

// ----- Records -----

auto& RecordsOf(Caller& caller, std::uint32_t type) {
  auto& trials = *caller.own.Of<Messages::GetTrialInfoResponse>().mutable_triallist();
  Messages::Trial* trial = FindIn(trials, &Messages::Trial::type, type);
  if (!trial) {
    trial = trials.Add();
    trial->set_type(type);
  }
  return *trial->mutable_trialinfolist();
}

TrialCommon* RecordOf(Caller& caller, std::uint32_t type, std::uint32_t subType) {
  auto& records = RecordsOf(caller, type);
  if (type == std::uint32_t(TrialType::Main)) return records.empty() ? nullptr : &records[0];
  return FindIn(records, &TrialCommon::subtype, subType);
}

const BasictrialData& RowOf(const TrialCommon& record) {
  return *ConfigUtility::GetBasictrialData(int(record.tplid()));
}

Messages::TrialMap* MapOf(TrialCommon& record, std::uint32_t index) {
  return FindIn(*record.mutable_mapinfo(), &Messages::TrialMap::index, index);
}
Messages::TrialScore* ScoreOf(TrialCommon& record, std::uint32_t map) {  // none before the map was fought
  return FindIn(*record.mutable_scorelist(), &Messages::TrialScore::mapindex, map);
}
bool IsWon(TrialCommon& record, std::uint32_t map) {
  const auto* info = FindIn(*record.mutable_wininfolist(), &Messages::TrialWinInfo::mapindex, map);
  return info && info->iswin();
}

// The maps, what they are and which have supplies stand in the trial's row: "1001,1002", "0,2", "2".
TrialCommon NewRecord(Caller& caller, const BasictrialData& row, std::uint32_t subType) {
  TrialCommon record;
  record.set_id(NewId(caller.player));
  record.set_tplid(std::uint32_t(row.id));
  record.set_subtype(subType);
  record.set_curindex(1);
  record.set_energy(kFirstEnergy);
  record.set_starttime(caller.now);
  for (const std::uint32_t rank : caller.own.Of<PaidRanks>().ranks[row.id]) record.add_hasrankrewardlist(rank);
  for (const int id : IntList(row.setMap)) {
    Messages::TrialMap& map = *record.add_mapinfo();
    map.set_index(std::uint32_t(record.mapinfo_size()));
    map.set_id(std::uint32_t(id));
    map.set_type(std::uint32_t(IntList(row.mapType)[record.mapinfo_size() - 1]));
    map.set_issupplystage(IntList(row.supplyStageId).Contains(record.mapinfo_size()));
    const int buff = IntList(row.mapBuffType)[record.mapinfo_size() - 1];
    if (buff > 0) map.add_bufflist(std::uint32_t(buff));
  }
  return record;
}

// So many blessings, others at each map.
std::vector<std::uint32_t> BlessingsAt(std::uint32_t map, int count) {
  const auto rows = GetConfigDic<BlessbuffData>();
  std::vector<std::uint32_t> offer;
  for (int i = 0; i < std::min(count, rows.size()); ++i) {
    offer.push_back(std::uint32_t(rows[(int(map) * 2 + i) % rows.size()].id));
  }
  return offer;
}

// ----- Fights -----

ErrorCodeEnum MoveOn(TrialCommon& record) {
  const Messages::TrialMap* next = MapOf(record, record.curindex() + 1);
  if (!next || !ScoreOf(record, record.curindex())) return ERR_TRIAL_NO_FIGHT_NEXT_INDEX;
  if (RowOf(record).battleFailType != 0 && !IsWon(record, record.curindex())) return ERR_TRIAL_TO_NEXT_NEED_WIN;
  record.set_curindex(next->index());
  record.set_issupplyopen(next->issupplystage());
  return SUCCESSED;
}

int EnergyOf(const TrialCommon& record, const Messages::TrialMap& map) {
  return IntList(RowOf(record).apCost)[int(map.type())];
}

ErrorCodeEnum AllowMap(Caller& caller, const TrialFight& fight) {
  TrialCommon* record = RecordOf(caller, fight.type, fight.subType);
  if (!record) return ERR_MAIN_TRIAL_NOT_OPEN;
  const BasictrialData& row = RowOf(*record);
  const Messages::TrialMap* map = MapOf(*record, fight.index);
  // From one victory straight to the next fight, unless that map sells blessings first.
  if (map && fight.index == record->curindex() + 1 && !map->issupplystage()) {
    if (const ErrorCodeEnum result = MoveOn(*record); result != SUCCESSED) return result;
  }
  if (!map || fight.index > record->curindex()) return ERR_MAIN_TRIAL_FIGHT_INDEX;
  const bool isRepeated = ScoreOf(*record, fight.index);
  if (isRepeated && row.totalBattleTimes >= 0 && int(record->rebattletimes()) >= row.totalBattleTimes) {
    return ERR_TRIAL_REBATTLE_COUNT_NOT_ENOUGH;
  }
  if (!Pay(caller.player, {kEnergy, EnergyOf(*record, *map)})) return ERR_MAIN_ENERGY_NOT_ENOUGH;
  if (isRepeated) record->set_rebattletimes(record->rebattletimes() + 1);
  return SUCCESSED;
}

// What the player was shown before the fight: each kind of map has its own.
std::string_view RewardOf(TrialCommon& record, std::uint32_t map) {
  const TextList rewards(IsWon(record, map) ? RowOf(record).rewardShow : RowOf(record).firstRewardShow);
  return rewards[int(MapOf(record, map)->type())];
}

// The first victory on every other map turns up an event, in each trial another first.
void AddEvent(TrialCommon& record, std::uint32_t map) {
  if (map % 2 == 0) return;
  std::vector<int> events;
  for (const SpecialeventgroupData& row : GetConfigDic<SpecialeventgroupData>()) {
    if (row.groupId == Int(RowOf(record).specialEventArg)) events.push_back(row.id);
  }
  if (events.empty()) return;
  const int event = events[(map / 2 + record.tplid()) % events.size()];
  const auto& known = record.eventidlist();
  if (std::find(known.begin(), known.end(), event) == known.end()) record.add_eventidlist(event);
}

void SettleMap(Caller& caller, const TrialFight& fight, const MainTrialFightCompleteRequest& result,
               MainTrialFightCompleteResponse& reply) {
  TrialCommon* record = RecordOf(caller, fight.type, fight.subType);
  if (!record) return;
  Messages::TrialScore* score = ScoreOf(*record, fight.index);
  if (!score) {
    score = record->add_scorelist();
    score->set_mapindex(fight.index);
  }
  score->set_score(std::max(score->score(), result.score()));
  if (!result.iswin()) return;

  if (const Messages::TrialMap* map = MapOf(*record, fight.index)) {
    CountVictoryOn(caller, int(map->id()));
    GiveExperience(caller.player, EnergyOf(*record, *map));
  }
  const bool isFirst = !IsWon(*record, fight.index);
  GiveReward(caller.player, RewardOf(*record, fight.index), *reply.mutable_reward());
  record->set_energy(record->energy() + result.energy());
  if (!isFirst) return;
  const bool isLast = int(fight.index) == record->mapinfo_size();
  if (isLast && fight.type == std::uint32_t(TrialType::Activity)) {  // which shows what its trial is worth
    const int trial = Int(ConfigUtility::GetActivityData(int(fight.subType))->param);
    GiveReward(caller.player, ConfigUtility::GetTrialeventgroupData(trial)->rewardShow, *reply.mutable_reward());
  }
  Messages::TrialWinInfo& info = *record->add_wininfolist();
  info.set_mapindex(fight.index);
  info.set_iswin(true);
  AddEvent(*record, fight.index);
  const std::vector<std::uint32_t> offer = BlessingsAt(fight.index, kBlessingsWon);
  reply.mutable_winbufflist()->Assign(offer.begin(), offer.end());
  caller.own.Of<WonBlessings>() = {record->id(), offer};
}

ErrorCodeEnum Allow(Caller& caller, const TrialFight& fight) {
  switch (TrialType(fight.type)) {
    case TrialType::Main:
    case TrialType::Specific:
    case TrialType::Activity:
      return AllowMap(caller, fight);
    case TrialType::Daily:
      return DailyTrials::Allow(caller, fight);
    case TrialType::Prop:
      return KeyTrials::Allow(caller, fight);
    default:
      return ERR_PARAMS;
  }
}

void Settle(Caller& caller, const TrialFight& fight, const MainTrialFightCompleteRequest& result,
            MainTrialFightCompleteResponse& reply) {
  switch (TrialType(fight.type)) {
    case TrialType::Daily:
      if (result.iswin()) DailyTrials::Settle(caller, fight, result, *reply.mutable_reward());
      return;
    case TrialType::Prop:
      if (result.iswin()) KeyTrials::Settle(caller, fight, *reply.mutable_reward());
      return;
    default:
      return SettleMap(caller, fight, result, reply);
  }
}

// ----- A trial from its beginning to its end -----

ErrorCodeEnum Open(Caller& caller, const MainTrialOpenRequest& request, MainTrialOpenResponse& reply) {
  const auto guardian = ConfigUtility::GetGuardianlevelData(int(caller.player.guardianlevel()));
  int trial = 0;
  if (request.type() == std::uint32_t(TrialType::Main)) {
    int place = 0;
    for (const MaintrialData& row : GetConfigDic<MaintrialData>()) {
      if (row.id < 1 || ++place != int(request.level())) continue;
      if (row.id > guardian->mainTrialLimit) return ERR_GUARDIAN_LEVEL_NOT_ENOUGH;
      trial = Int(row.trialId);
    }
  } else if (request.type() == std::uint32_t(TrialType::Specific)) {
    const auto row = GetConfigDic<CustomtrialData>().Find(int(request.subtype()));
    if (row && int(caller.player.guardianlevel()) < row->guardianLevel) return ERR_GUARDIAN_LEVEL_NOT_ENOUGH;
    if (row) trial = row->trialId;
  }
  const auto row = GetConfigDic<BasictrialData>().Find(trial);
  if (!row) return ERR_PARAMS;
  if (RecordOf(caller, request.type(), request.subtype())) return ERR_MAIN_TRIAL_IS_OPEN;
  TrialCommon& record = *RecordsOf(caller, request.type()).Add();
  record = NewRecord(caller, *row, request.subtype());
  *reply.add_trialinfolist() = record;
  return SUCCESSED;
}

// How often the trial of an activity was opened since that began.
struct ActivityTrials {
  struct Round {
    std::uint64_t begin = 0;
    int opened = 0;
  };
  std::map<int, Round> rounds;

  int& Opened(Caller& caller, int activity) {
    Round& round = rounds[activity];
    const std::uint64_t begin = BeginOfActivity(caller, activity);
    if (round.begin != begin) round = {begin};
    return round.opened;
  }
};
JSON_FIELDS(ActivityTrials::Round, begin, opened)
JSON_FIELDS(ActivityTrials, rounds)

const ActivityPage<TrialActivityJson> trialPage(1016, [](Caller& caller, const ActivityData& row,
                                                         TrialActivityJson& page) {
  const auto trial = ConfigUtility::GetTrialeventgroupData(Int(row.param));
  const TrialCommon* record = RecordOf(caller, std::uint32_t(TrialType::Activity), std::uint32_t(row.id));
  page.count = trial->onTimes - caller.own.Of<ActivityTrials>().Opened(caller, row.id);
  page.is_open = record;
  page.trial_info.clear();
  if (record) ReadJson(WriteMessageJson(*record), page.trial_info.emplace_back());
  return false;
});

ErrorCodeEnum OpenActivityTrial(Caller& caller, const ActivityTrialOpenRequest& request,
                                ActivityTrialOpenResponse& reply) {
  return ChangePage<TrialActivityJson>(caller, request.tplid(), [&](const ActivityData& row, auto& page) {
    const auto trial = ConfigUtility::GetTrialeventgroupData(Int(row.param));
    if (int(caller.player.guardianlevel()) < trial->lvLimit) return ERR_GUARDIAN_LEVEL_NOT_ENOUGH;
    if (page.is_open) return ERR_MAIN_TRIAL_IS_OPEN;
    if (trial->isOnTimes == 1 && page.count < 1) return ERR_ACTIVITY_REWARD_COMPLETE;
    if (!Pay(caller.player, trial->onCost)) return ERR_ITEM_INSUFFICIENT;
    ++caller.own.Of<ActivityTrials>().Opened(caller, row.id);
    TrialCommon& record = *RecordsOf(caller, std::uint32_t(TrialType::Activity)).Add();
    record = NewRecord(caller, *ConfigUtility::GetBasictrialData(trial->trialId), std::uint32_t(row.id));
    *reply.add_trialinfolist() = record;
    return SUCCESSED;
  });
}

ErrorCodeEnum NextMap(Caller& caller, const MainTrialNextIndexRequest& request, MainTrialNextIndexResponse& reply) {
  TrialCommon* record = RecordOf(caller, request.type(), request.subtype());
  if (!record) return ERR_MAIN_TRIAL_NOT_OPEN;
  if (const ErrorCodeEnum result = MoveOn(*record); result != SUCCESSED) return result;
  if (record->issupplyopen()) {
    const std::vector<std::uint32_t> offer = BlessingsAt(record->curindex(), kSupplies);
    reply.mutable_supplystagebufflist()->Assign(offer.begin(), offer.end());
  }
  return SUCCESSED;
}

ErrorCodeEnum BuyBlessings(Caller& caller, const MainTrialBuyBuffRequest& request, MainTrialBuyBuffResponse&) {
  TrialCommon* record = RecordOf(caller, request.type(), request.subtype());
  if (!record) return ERR_MAIN_TRIAL_NOT_OPEN;
  std::int64_t left = record->energy();
  const std::vector<std::uint32_t> offer = BlessingsAt(record->curindex(), kSupplies);
  for (const std::uint32_t id : request.buffidlist()) {
    const bool isOffered = record->issupplyopen() && std::ranges::find(offer, id) != offer.end();
    if (!isOffered) return ERR_MAIN_TRIAL_BUFF_IS_NOT_EXIST;
    left -= ConfigUtility::GetBlessbuffData(int(id))->supplyCost;
    record->add_bufflist(id);
  }
  if (left < 0) return ERR_MAIN_ENERGY_NOT_ENOUGH;
  record->set_energy(std::uint32_t(left));
  record->set_issupplyopen(false);
  return SUCCESSED;
}

ErrorCodeEnum TakeBlessing(Caller& caller, const MainTrialChooseWinBuffRequest& request,
                           MainTrialChooseWinBuffResponse&) {
  TrialCommon* record = RecordOf(caller, request.type(), request.subtype());
  if (!record) return ERR_MAIN_TRIAL_NOT_OPEN;
  const auto [trial, offer] = std::exchange(caller.own.Of<WonBlessings>(), {});
  const bool isOffered = trial == record->id() && std::ranges::find(offer, request.buffid()) != offer.end();
  if (!isOffered) return ERR_MAIN_TRIAL_BUFF_IS_NOT_EXIST;
  record->add_bufflist(request.buffid());
  return SUCCESSED;
}

ErrorCodeEnum ClaimRank(Caller& caller, const MainTrialGetScoreRankRewardRequest& request,
                        MainTrialGetScoreRankRewardResponse& reply) {
  TrialCommon* record = RecordOf(caller, request.type(), request.subtype());
  if (!record) return ERR_MAIN_TRIAL_NOT_OPEN;
  std::uint32_t score = 0;
  for (const Messages::TrialScore& map : record->scorelist()) score += map.score();
  const auto& claimed = record->hasrankrewardlist();
  const bool isClaimed = std::find(claimed.begin(), claimed.end(), request.rank()) != claimed.end();
  for (const TrialscorerankData& row : GetConfigDic<TrialscorerankData>()) {
    if (row.groupId != RowOf(*record).scoreRankId || row.scoreRank != int(request.rank())) continue;
    if (isClaimed || score < request.rank()) break;
    record->add_hasrankrewardlist(request.rank());
    caller.own.Of<PaidRanks>().ranks[int(record->tplid())].push_back(request.rank());
    GiveReward(caller.player, row.basicReward, *reply.mutable_reward());
    return SUCCESSED;
  }
  return ERR_PARAMS;
}

ErrorCodeEnum End(Caller& caller, const MainTrialSettleRequest& request, MainTrialSettleResponse&) {
  TrialCommon* record = RecordOf(caller, request.type(), request.subtype());
  if (!record) return ERR_MAIN_TRIAL_NOT_OPEN;
  auto& records = RecordsOf(caller, request.type());
  const auto place = std::find(records.pointer_begin(), records.pointer_end(), record);
  records.DeleteSubrange(int(place - records.pointer_begin()), 1);
  return SUCCESSED;
}

// ----- Events -----

// Its row, if the trial has it.
const SpecialeventgroupData* EventOf(const TrialCommon* record, int event) {
  if (!record) return nullptr;
  const auto& events = record->eventidlist();
  if (std::find(events.begin(), events.end(), event) == events.end()) return nullptr;
  const auto row = GetConfigDic<SpecialeventgroupData>().Find(event);
  return row ? &*row : nullptr;
}

void FinishEvent(Caller& caller, TrialCommon& record, const SpecialeventgroupData& event, AllReward& reward) {
  auto& events = *record.mutable_eventidlist();
  events.erase(std::remove(events.begin(), events.end(), event.id), events.end());
  GiveReward(caller.player, event.reward, reward);
}

ErrorCodeEnum BuyEvent(Caller& caller, const MainTrialEventQuickCompleteRequest& request,
                       MainTrialEventQuickCompleteResponse& reply) {
  TrialCommon* record = RecordOf(caller, request.type(), request.subtype());
  const SpecialeventgroupData* event = EventOf(record, request.eventid());
  if (!event) return ERR_NO_TRIAL_EVENT;
  if (!Pay(caller.player, event->quickFinish)) return ERR_ITEM_INSUFFICIENT;
  FinishEvent(caller, *record, *event, *reply.mutable_reward());
  return SUCCESSED;
}

ErrorCodeEnum CompleteEvent(Caller& caller, const MainTrialEventCompleteRequest& request,
                            MainTrialEventCompleteResponse& reply) {
  TrialCommon* record = RecordOf(caller, request.type(), request.subtype());
  const SpecialeventgroupData* event = EventOf(record, request.eventid());
  if (!event) return ERR_NO_TRIAL_EVENT;
  const int price = request.iswin() ? event->apCost : event->apCostFail;
  if (!Pay(caller.player, {kEnergy, price})) return ERR_MAIN_ENERGY_NOT_ENOUGH;
  if (!request.iswin()) return SUCCESSED;
  constexpr int kFight = 1;  // type; others are questions
  if (event->type == kFight) {
    CountVictoryOn(caller, event->typeArg);
    GiveExperience(caller.player, price);
  }
  FinishEvent(caller, *record, *event, *reply.mutable_reward());
  return SUCCESSED;
}
}  // namespace

static const Feature trials([](Behaviours& on) {
  on.Command<GetTrialInfo>([](Caller& caller, const GetTrialInfoRequest&, GetTrialInfoResponse& reply) {
    reply = caller.own.Of<Messages::GetTrialInfoResponse>();
    return SUCCESSED;
  });
  on.Command<MainTrialOpen>(&Open);
  on.Command<ActivityTrialOpen>(&OpenActivityTrial);
  on.Command<MainTrialNextIndex>(&NextMap);
  on.Command<MainTrialBuyBuff>(&BuyBlessings);
  on.Command<MainTrialChooseWinBuff>(&TakeBlessing);
  on.Command<MainTrialGetScoreRankReward>(&ClaimRank);
  on.Command<MainTrialSettle>(&End);
  on.Command<MainTrialEventQuickComplete>(&BuyEvent);
  on.Command<MainTrialEventComplete>(&CompleteEvent);

  // Fights to practise, so many a day.
  on.Command<TrialCostVirtutalCount>(
      [](Player& player, const TrialCostVirtutalCountRequest&, TrialCostVirtutalCountResponse&) {
        if (int(player.trialvirtualcount()) >= Int(Arg(GameArg::kTrialSimTimes))) return ERR_TRIAL_SIM_COUNT_NOT_ENOUGH;
        player.set_trialvirtualcount(player.trialvirtualcount() + 1);
        return SUCCESSED;
      });
  on.NewDay([](Caller& caller) { caller.player.clear_trialvirtualcount(); });
  on.NewWeek([](Caller& caller) { caller.own.Of<PaidRanks>().ranks.clear(); });

  on.Command<MainTrialFight>([](Caller& caller, const MainTrialFightRequest& request, MainTrialFightResponse& reply) {
    const TrialFight fight{request.type(), request.subtype(), request.index()};
    const ErrorCodeEnum result = Allow(caller, fight);
    if (result != SUCCESSED) return result;
    caller.own.Of<TrialFight>() = fight;
    // What a victory brings is seen to fall from the boss.
    const auto drop = [&reply](std::string_view reward) {
      for (const auto& [item, count] : ItemList(reward)) {
        Messages::PreDrop& dropped = *reply.add_dropinfo();
        dropped.set_id(std::uint32_t(item));
        dropped.set_num(std::uint32_t(count));
      }
    };
    if (TrialCommon* record = RecordOf(caller, fight.type, fight.subType)) {
      *reply.mutable_bufflist() = record->bufflist();
      drop(RewardOf(*record, fight.index));
    }
    if (TrialType(fight.type) == TrialType::Daily) drop(DailyTrials::RewardOf(fight));
    if (TrialType(fight.type) == TrialType::Prop) drop(KeyTrials::RewardOf(fight));
    return SUCCESSED;
  });

  // Whether all of a team may fight. Each is asked on a copy, so nobody pays yet.
  on.Command<CheckFight>([](Caller& caller, const CheckFightRequest& request, CheckFightResponse& reply) {
    constexpr int kMostMembers = 255;
    TrialFight fight;
    if (request.uidlist_size() > kMostMembers || !ReadJson(request.param(), fight)) return ERR_PARAMS;
    fight.type = std::uint32_t(request.type());
    caller.own.Of<LedTeam>().isChecked = true;
    for (const std::uint64_t id : request.uidlist()) {
      const Player* known = id == caller.id ? &caller.player : caller.players.Find(id);
      CheckFightResponse::UserCheck& check = *reply.add_userchecklist();
      check.set_uid(id);
      check.set_result(ERR_PLAYER_ID);
      if (!known) continue;
      Player player = *known;
      GameRecords own, world;
      Caller member{
          .id = id, .now = caller.now, .player = player, .own = own, .world = world, .players = caller.players};
      check.set_result(request.type() == int(TrialType::Beacon) ? AllowBeacon(player, request.param(), id == caller.id)
                                                                : Allow(member, fight));
    }
    return SUCCESSED;
  });

  on.Command<MainTrialFightComplete>(
      [](Caller& caller, const MainTrialFightCompleteRequest& request, MainTrialFightCompleteResponse& reply) {
        const TrialFight fight = std::exchange(caller.own.Of<TrialFight>(), {});
        if (fight.type == 0 || fight.type != request.type()) return ERR_MAIN_TRIAL_NO_FIGHT_INDEX;
        Settle(caller, fight, request, reply);
        return SUCCESSED;
      });

  on.Command<MainTrialRevive>([](Player& player, const MainTrialReviveRequest& request, MainTrialReviveResponse&) {
    if (!IsTrial(request.type())) return ERR_PARAMS;
    return request.isbyad() || PayRevival(player) ? SUCCESSED : ERR_ITEM_INSUFFICIENT;
  });
});

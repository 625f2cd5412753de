#include <algorithm>
#include <map>
#include <vector>

#include "config/cells.h"
#include "config/marks/guildaction.h"
#include "config/marks/guildaction2.h"
#include "config/tables/guildactionbuff.h"
#include "config/tables/guildactionperson.h"
#include "config/tables/guildactiontotal.h"
#include "config/tables/guildstage.h"
#include "config/tables/guildstagegroup.h"
#include "net/commands/guild.h"
#include "net/messages/guild.pb.h"
#include "servers/game/behaviours.h"
#include "servers/game/counters.h"
#include "servers/game/guilds.h"

// The action of a guild, anew each Monday: all members wear down the same stages, and earn points for themselves and
// for the guild.

namespace {
constexpr std::uint64_t kBetweenTickets = 4 * 3600;

// What one player did in it. Whoever changes the guild keeps it, or each guild would reward him again.
struct GuildDeeds {
  std::map<int, std::uint32_t> best;              // progress in one fight, by stage
  std::map<int, std::uint32_t> told;              // what he knows to be left of them: a fight begins there
  std::vector<int> finished, personal, together;  // rewards that were taken, by their rows
  std::uint32_t tickets = 0;
  std::uint64_t nextTicket = 0;
};
JSON_FIELDS(GuildDeeds, best, told, finished, personal, together, tickets, nextTicket)

Ref<const GuildstagegroupData> GroupOf(const GuildstageData& stage) {
  for (const GuildstagegroupData& row : GetConfigDic<GuildstagegroupData>()) {
    if (row.groupId == stage.stageGroup) return &row;
  }
  return {};
}
std::uint32_t WholeOf(const GuildstageData& stage) {
  const auto group = GroupOf(stage);
  return group ? static_cast<std::uint32_t>(group->typeArg) : 0;
}

Guild* GuildInAction(Caller& caller) {
  Guild* guild = GuildOf(caller);
  if (!guild || guild->actionWeek == WeekOf(caller.now)) return guild;
  guild->actionWeek = WeekOf(caller.now);
  guild->actionPoints = 0;
  guild->buffs.clear();
  guild->stages.clear();
  for (const GuildstageData& stage : GetConfigDic<GuildstageData>()) guild->stages[stage.id] = WholeOf(stage);
  for (GuildMember& member : guild->members) member.points = 0;
  return guild;
}

const GuildstageData* FindStage(std::uint32_t round, std::uint32_t sort) {
  for (const GuildstageData& row : GetConfigDic<GuildstageData>()) {
    if (row.round == static_cast<int>(round) && row.sort == static_cast<int>(sort)) return &row;
  }
  return nullptr;
}

bool IsOpen(Guild& guild, int round) {
  return std::ranges::none_of(GetConfigDic<GuildstageData>(), [&](const GuildstageData& stage) {
    return stage.round == round - 1 && guild.stages[stage.id] > 0;
  });
}

// Points that a stage still holds: as much of them as of itself.
std::uint32_t PointsIn(const GuildstageData& stage, std::uint32_t left) {
  const std::uint64_t whole = WholeOf(stage);
  return whole ? static_cast<std::uint32_t>(
                     (std::uint64_t{left} * static_cast<std::uint64_t>(stage.point) + whole - 1) / whole)
               : 0;
}

ErrorCodeEnum Fight(Caller& caller, const GuildActionFightRequest& request, GuildActionFightResponse& reply) {
  Guild* guild = GuildInAction(caller);
  if (!guild) return ERR_GUILD_NOT_IN;
  const GuildstageData* stage = FindStage(request.round(), request.sort());
  if (!stage) return ERR_PARAMS;
  if (!IsOpen(*guild, stage->round)) return ERR_GUILD_ACTION_ROUND_NOT_OPEN;
  std::uint32_t& left = guild->stages[stage->id];
  GuildDeeds& deeds = caller.own.Of<GuildDeeds>();
  std::uint32_t& best = deeds.best[stage->id];
  // Others may have fought there meanwhile. What each of them did counts, and whoever comes after the last blow still
  // gets what a ticket brings.
  const bool isKnown = !request.issweep() && deeds.told.contains(stage->id);
  const std::uint32_t begin = isKnown ? deeds.told[stage->id] : left;
  if (begin == 0) return ERR_GUILD_ACTION_PVE_FINISH;
  if (request.issweep() && best == 0) return ERR_GUILD_ACTION_CAN_NOT_SWEEP;
  if (!request.issweep() && request.progress() > WholeOf(*stage)) return ERR_GUILD_ACTION_FIGHT_PROGRESS_WRONG;
  if (!Pay(caller.player, stage->cost)) return ERR_ITEM_INSUFFICIENT;

  const std::uint32_t done = request.issweep() ? best : begin - std::min(begin, request.progress());
  const std::uint32_t after = left - std::min(left, done);
  const std::uint32_t points = PointsIn(*stage, left) - PointsIn(*stage, after);
  const auto group = GroupOf(*stage);
  if (group && !request.issweep() && done > 0) CountVictoryOn(caller, group->mapId);
  best = std::max(best, done);
  left = deeds.told[stage->id] = after;
  guild->actionPoints += points;
  MemberOf(*guild, caller.id).points += points;
  GiveReward(caller.player, stage->reward, *reply.mutable_reward());
  reply.set_progess(after);
  reply.set_gainpoint(points);
  return SUCCESSED;
}

ErrorCodeEnum Activate(Caller& caller, int buff) {
  Guild* guild = GuildInAction(caller);
  if (!guild) return ERR_GUILD_NOT_IN;
  if (!MayAct(*guild, caller.id, GuildArg::kActionBuffLimit)) return ERR_GUILD_PEMMISSION;
  const auto row = GetConfigDic<GuildactionbuffData>().Find(buff);
  if (!row) return ERR_PARAMS;
  if (Has(guild->buffs, buff)) return ERR_GUILD_ACTION_BUFF_ACTIVED;
  if (guild->funds < static_cast<std::uint32_t>(row->cost)) return ERR_GUILD_FUND_NOT_ENOUGH;
  guild->funds -= static_cast<std::uint32_t>(row->cost);
  guild->buffs.push_back(buff);
  return SUCCESSED;
}

template <class Row>
ErrorCodeEnum Claim(Caller& caller, std::uint32_t index, std::uint32_t points, std::vector<int>& taken,
                    ErrorCodeEnum again) {
  const auto row = GetConfigDic<Row>().Find(static_cast<int>(index));
  if (!row) return ERR_PARAMS;
  if (Has(taken, row->id)) return again;
  if (points < static_cast<std::uint32_t>(row->pointNeed)) return ERR_GUILD_ACTION_POINT_NOT_ENOUGH;
  taken.push_back(row->id);
  GiveReward(caller.player, row->reward);
  return SUCCESSED;
}

template <class Row>
bool CanClaimAny(std::uint32_t points, const std::vector<int>& taken) {
  return std::ranges::any_of(GetConfigDic<Row>(), [&](const Row& row) {
    return points >= static_cast<std::uint32_t>(row.pointNeed) && !Has(taken, row.id);
  });
}

ErrorCodeEnum ClaimFinish(Caller& caller, const GuildActionFinishRewardRequest& request) {
  Guild* guild = GuildInAction(caller);
  if (!guild) return ERR_GUILD_NOT_IN;
  const GuildstageData* stage = FindStage(request.round(), request.sort());
  std::vector<int>& finished = caller.own.Of<GuildDeeds>().finished;
  if (!stage) return ERR_PARAMS;
  if (guild->stages[stage->id] > 0) return ERR_GUILD_ACTION_PVE_NOT_FINISH;
  if (Has(finished, stage->id)) return ERR_GUILD_ACTION_FINISH_REWARD_GAIN;
  finished.push_back(stage->id);
  GiveReward(caller.player, stage->finishReward);
  return SUCCESSED;
}

bool HasTicketsLeft(const GuildDeeds& deeds) {
  return deeds.tickets < static_cast<std::uint32_t>(Int(Arg(GuildArg::kActionFreeItemNum)));
}

ErrorCodeEnum GainTicket(Caller& caller, GuildActionGainTicketResponse& reply) {
  GuildDeeds& deeds = caller.own.Of<GuildDeeds>();
  if (!GuildInAction(caller)) return ERR_GUILD_NOT_IN;
  if (!HasTicketsLeft(deeds)) return ERR_GUILD_ACTION_TICKET_LIMIT;
  if (deeds.nextTicket > caller.now) return ERR_GUILD_ACTION_TICKET_CD;
  ++deeds.tickets;
  deeds.nextTicket = caller.now + kBetweenTickets;
  GiveReward(caller.player, Arg(GuildArg::kActionFreeItem));
  reply.set_nexttickettime(deeds.nextTicket);
  return SUCCESSED;
}

void Tell(Caller& caller, Guild& guild, GuildActionGetInfoResponse& reply) {
  GuildDeeds& deeds = caller.own.Of<GuildDeeds>();
  deeds.told = {guild.stages.begin(), guild.stages.end()};
  reply.set_resettime(caller.now + WeekLeft(caller.now));
  reply.mutable_bufflist()->Assign(guild.buffs.begin(), guild.buffs.end());
  reply.set_guildpoint(guild.actionPoints);
  reply.set_mypoint(MemberOf(guild, caller.id).points);
  reply.mutable_persongainlist()->Assign(deeds.personal.begin(), deeds.personal.end());
  reply.mutable_guildgainlist()->Assign(deeds.together.begin(), deeds.together.end());
  reply.set_ticketcount(deeds.tickets);
  reply.set_nexttickettime(deeds.nextTicket);
  std::map<int, GuildActionGetInfoResponse::RoundItem> rounds;
  for (const GuildstageData& stage : GetConfigDic<GuildstageData>()) {
    const auto group = GroupOf(stage);
    if (!group) continue;
    auto& record = *rounds[stage.round].add_pvelist();
    const std::uint32_t left = guild.stages[stage.id];
    const auto best = deeds.best.find(stage.id);
    record.set_sort(static_cast<std::uint32_t>(stage.sort));
    record.set_progress(left);
    record.set_tplid(group->id);
    record.set_point(PointsIn(stage, left));
    record.set_usermaxprogress(best == deeds.best.end() ? 0 : best->second);
    record.set_isgain(Has(deeds.finished, stage.id));
  }
  for (auto& [round, record] : rounds) {
    record.set_round(static_cast<std::uint32_t>(round));
    *reply.add_roundlist() = record;
  }
}
}  // namespace

static const Feature guildAction([](Behaviours& on) {
  on.NewWeek([](Caller& caller) { caller.own.Of<GuildDeeds>() = {}; });
  on.Always([](Caller& caller) {
    Guild* guild = GuildInAction(caller);
    const GuildDeeds& deeds = caller.own.Of<GuildDeeds>();
    SetTip(caller.player, Marks::GuildAction, guild && HasTicketsLeft(deeds) && deeds.nextTicket <= caller.now);
    SetTip(caller.player, Marks::GuildAction2,
           guild && (CanClaimAny<GuildactionpersonData>(MemberOf(*guild, caller.id).points, deeds.personal) ||
                     CanClaimAny<GuildactiontotalData>(guild->actionPoints, deeds.together)));
  });

  on.Command<GuildActionGetInfo>(
      [](Caller& caller, const GuildActionGetInfoRequest&, GuildActionGetInfoResponse& reply) {
        Guild* guild = GuildInAction(caller);
        if (!guild) return ERR_GUILD_NOT_IN;
        Tell(caller, *guild, reply);
        return SUCCESSED;
      });
  on.Command<GuildActionFight>(&Fight);
  on.Command<GuildActionGainTicket>([](Caller& caller, const GuildActionGainTicketRequest&,
                                       GuildActionGainTicketResponse& reply) { return GainTicket(caller, reply); });
  on.Command<GuildActionActiveBuff>([](Caller& caller, const GuildActionActiveBuffRequest& request,
                                       GuildActionActiveBuffResponse&) { return Activate(caller, request.buff_id()); });
  on.Command<GuildActionGetPersonReward>(
      [](Caller& caller, const GuildActionGetPersonRewardRequest& request, GuildActionGetPersonRewardResponse&) {
        Guild* guild = GuildInAction(caller);
        if (!guild) return ERR_GUILD_NOT_IN;
        return Claim<GuildactionpersonData>(caller, request.index(), MemberOf(*guild, caller.id).points,
                                            caller.own.Of<GuildDeeds>().personal,
                                            ERR_GUILD_ACTION_PERSON_POINT_REWARD_GAIN);
      });
  on.Command<GuildActionGetTotalReward>([](Caller& caller, const GuildActionGetTotalRewardRequest& request,
                                           GuildActionGetTotalRewardResponse&) {
    const Guild* guild = GuildInAction(caller);
    if (!guild) return ERR_GUILD_NOT_IN;
    return Claim<GuildactiontotalData>(caller, request.index(), guild->actionPoints,
                                       caller.own.Of<GuildDeeds>().together, ERR_GUILD_ACTION_TOTAL_POINT_REWARD_GAIN);
  });
  on.Command<GuildActionFinishReward>([](Caller& caller, const GuildActionFinishRewardRequest& request,
                                         GuildActionFinishRewardResponse&) { return ClaimFinish(caller, request); });
});

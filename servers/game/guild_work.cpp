/*
 * Answers the guild missions and the two guild shops, and wipes the records of both each day. Each
 * command first finds the caller's guild and refuses those without one. The level of that guild
 * then picks rows from the config tables, while the caller's own records say what is already done
 * or bought. Payment comes after the other checks and before any record or reward. A finished
 * mission also feeds the guild through Strengthen, which can raise the level and so change what
 * the next request sees.
 */
#include <algorithm>
#include <string>

#include "base/text.h"
#include "config/cells.h"
#include "config/tables/guildlevel.h"
#include "config/tables/guildmission.h"
#include "config/tables/guildshop.h"
#include "net/commands/guild.h"
#include "net/messages/guild.pb.h"
#include "servers/game/behaviours.h"
#include "servers/game/counters.h"
#include "servers/game/guilds.h"

// What members do for their guild each day, and what they buy with its coins. The level of the guild says which
// missions and goods there are; what a player has done and bought stands in the records of the two lists.

namespace {
using Missions = GetGuildMissionListResponse;

Ref<const GuildlevelData> LevelOf(const Guild& guild) {
  return ConfigUtility::GetGuildlevelData(static_cast<int>(guild.level));
}

// The cell holds a list, of which only the first number counts: from 3 and 4 the group is 3.
int MissionsOf(const Guild& guild) { return IntList(LevelOf(guild)->guildMissionGroup)[0]; }

// ----- Missions -----

bool IsDone(const Missions& done, const GuildmissionData& mission) {
  // The group is not compared, so a record of round 1, sort 2 also counts for that place in the
  // group of a new level reached on the same day.
  return std::ranges::any_of(done.completemissionlist(), [&](const Messages::GuildMission& record) {
    return static_cast<int>(record.round()) == mission.round && static_cast<int>(record.sort()) == mission.sort;
  });
}

// One pass over the table both finds the mission and makes sure that the earlier rounds are
// complete. For round 3, each row of rounds 1 and 2 in the group must be done, while the missions
// of round 3 itself may come in any order.
ErrorCodeEnum Complete(Caller& caller, const GuildMissionCompleteRequest& request) {
  Guild* guild = GuildOf(caller);
  if (!guild) return ERR_GUILD_NOT_IN;
  Missions& done = caller.own.Of<Missions>();
  const int group = MissionsOf(*guild), round = static_cast<int>(request.round()),
            sort = static_cast<int>(request.sort());
  const GuildmissionData* mission = nullptr;
  for (const GuildmissionData& row : GetConfigDic<GuildmissionData>()) {
    if (row.groupId != group) continue;
    if (row.round < round && !IsDone(done, row)) return ERR_GUILD_MISSION_LAST_ROUND_NOT_COMPLETE;
    if (row.round == round && row.sort == sort) mission = &row;
  }
  if (!mission) return ERR_GUILD_MISSION_SORT;
  if (IsDone(done, *mission)) return ERR_GUILD_MISSION_HAS_COMPLETE;
  if (!Pay(caller.player, mission->cost)) return ERR_ITEM_INSUFFICIENT;
  Messages::GuildMission& record = *done.add_completemissionlist();
  record.set_round(request.round());
  record.set_sort(request.sort());
  GiveReward(caller.player, mission->reward);
  // The same guildExp counts twice, for the member and for the guild.
  MemberOf(*guild, caller.id).contribution += static_cast<std::uint32_t>(mission->guildExp);
  Strengthen(*guild, static_cast<std::uint32_t>(mission->guildExp), static_cast<std::uint32_t>(mission->guildMoney));
  return SUCCESSED;
}

// ----- Shops -----

// What was bought in the two of them.
struct GuildPurchases {
  std::map<int, std::uint32_t> first, second;  // by row
};
JSON_FIELDS(GuildPurchases, first, second)

constexpr std::uint32_t kFirstShop = 1;

// Any number but 1 means the second shop. ForEachGood chooses in the same way, and the two must
// agree, or purchases would be counted in the wrong shop.
std::map<int, std::uint32_t>& BoughtIn(Caller& caller, std::uint32_t shop) {
  GuildPurchases& all = caller.own.Of<GuildPurchases>();
  return shop == kFirstShop ? all.first : all.second;
}

// Offer and Buy both go through here, so only goods that are shown can be bought. In a guild of
// level 3, a row with guildLv 3 passes and one with 4 does not.
template <class Visit>
void ForEachGood(const Guild& guild, std::uint32_t shop, Visit visit) {
  const auto level = LevelOf(guild);
  const IntList groups(shop == kFirstShop ? level->guildShop : level->guildShop2);
  for (const GuildshopData& row : GetConfigDic<GuildshopData>()) {
    if (groups.Contains(row.groupId) && row.guildLv <= static_cast<int>(guild.level)) visit(row);
  }
}

void Offer(Caller& caller, const Guild& guild, std::uint32_t shop, auto& told) {
  const auto& bought = BoughtIn(caller, shop);
  ForEachGood(guild, shop, [&](const GuildshopData& row) {
    Messages::GuildShopItem& record = *told.Add();
    record.set_groupid(static_cast<std::uint32_t>(row.groupId));
    record.set_sort(static_cast<std::uint32_t>(row.sort));
    const auto count = bought.find(row.id);
    record.set_buycount(count == bought.end() ? 0 : count->second);
  });
}

ErrorCodeEnum Buy(Caller& caller, const GuildShopBuyItemRequest& request, GuildShopBuyItemResponse& reply) {
  const Guild* guild = GuildOf(caller);
  if (!guild) return ERR_GUILD_NOT_IN;
  const GuildshopData* good = nullptr;
  ForEachGood(*guild, request.type(), [&](const GuildshopData& row) {
    const bool isIt =
        row.groupId == static_cast<int>(request.groupid()) && row.sort == static_cast<int>(request.sort());
    if (isIt && !good) good = &row;
  });
  if (!good) return ERR_GUILD_SHOP_ITEM_IS_NOT_EXIST;
  if (request.count() == 0) return ERR_PARAMS;
  if (static_cast<int>(caller.player.guardianlevel()) < good->guardianLv) return ERR_GUARDIAN_LEVEL_NOT_ENOUGH;
  // This makes an entry of 0 for a good not bought before. It stays if the purchase is refused,
  // and Offer tells 0 either way.
  std::uint32_t& bought = BoughtIn(caller, request.type())[good->id];
  // The sum needs 64 bits: 2 bought and 4294967295 wanted would wrap to 1 in 32 bits and pass the
  // limit.
  const std::uint64_t total = std::uint64_t{bought} + request.count();
  // A limit of 0 means none. With a limit of 5 and 3 bought, 2 more pass and 3 are refused.
  if (good->buyLimit > 0 && total > static_cast<std::uint64_t>(good->buyLimit))
    return ERR_GUILD_SHOP_BUY_COUNT_NOT_ENOUGH;
  if (!PayFor(caller.player, good->cost, request.count())) return ERR_ITEM_INSUFFICIENT;
  bought = static_cast<std::uint32_t>(std::min<std::uint64_t>(total, UINT32_MAX));
  Count(caller, TaskCondition::Purchases);
  for (const auto& [item, count] : ItemList(good->reward)) {
    GiveReward(caller.player, Format("{0},{1}", item, count * request.count()), *reply.mutable_reward());
  }
  return SUCCESSED;
}
}  // namespace

static const Feature guildWork([](Behaviours& on) {
  on.NewDay([](Caller& caller) {
    caller.own.Of<Missions>().Clear();
    caller.own.Of<GuildPurchases>() = {};
  });

  on.Command<GetGuildMissionList>([](Caller& caller, const GetGuildMissionListRequest&, Missions& reply) {
    const Guild* guild = GuildOf(caller);
    if (!guild) return ERR_GUILD_NOT_IN;
    // The reply starts as a copy of the stored record. Group and last round are set afterwards,
    // since this assignment replaces the whole message, and they never enter the record.
    reply = caller.own.Of<Missions>();
    const int group = MissionsOf(*guild);
    int last = 0;
    for (const GuildmissionData& row : GetConfigDic<GuildmissionData>()) {
      if (row.groupId == group) last = std::max(last, row.round);
    }
    reply.set_groupid(static_cast<std::uint32_t>(group));
    reply.set_roundmax(static_cast<std::uint32_t>(last));
    return SUCCESSED;
  });
  on.Command<GuildMissionComplete>([](Caller& caller, const GuildMissionCompleteRequest& request,
                                      GuildMissionCompleteResponse&) { return Complete(caller, request); });

  on.Command<GetGuildShopInfo>(
      [](Caller& caller, const GetGuildShopInfoRequest& request, GetGuildShopInfoResponse& reply) {
        const Guild* guild = GuildOf(caller);
        if (!guild) return ERR_GUILD_NOT_IN;
        Offer(caller, *guild, request.type(), *reply.mutable_shopitemlist());
        return SUCCESSED;
      });
  on.Command<GuildShopRefresh>(
      [](Caller& caller, const GuildShopRefreshRequest& request, GuildShopRefreshResponse& reply) {
        const Guild* guild = GuildOf(caller);
        if (!guild) return ERR_GUILD_NOT_IN;
        if (!Pay(caller.player, Arg(GuildArg::kShopRefreshCost))) return ERR_ITEM_INSUFFICIENT;
        // Only the shop asked for starts again from 0; what was bought in the other still counts.
        BoughtIn(caller, request.type()).clear();
        Offer(caller, *guild, request.type(), *reply.mutable_shopitemlist());
        return SUCCESSED;
      });
  on.Command<GuildShopBuyItem>(&Buy);
});

#include <algorithm>

#include "base/json.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/surviverogue.h"
#include "config/tables/surviveroguesub.h"
#include "net/messages/rogue.pb.h"
#include "servers/game/behaviours.h"

// Survive runs: paid for when they begin, they yield coins for the time that the hero lived. How many a player may get,
// his tasks raise.

namespace {
constexpr int kCoinSeconds = 2;  // that a coin takes
constexpr int kOrdinary = 1;     // type of groups that are always open; others have coins of their own

struct SurviveFight {
  int stage = 0;  // row of surviveRogueSub; 0: none is under way
};
JSON_FIELDS(SurviveFight, stage)

Messages::SurviveRogueGetInfoResponse& InfoOf(Caller& caller) {
  auto& info = caller.own.Of<Messages::SurviveRogueGetInfoResponse>();
  if (info.gachalimitnomalmax() == 0) {
    info.set_gachalimitnomalmax(std::uint32_t(Int(Arg(SurviveRogueArg::kDrawTaskPoints))));
    info.set_gachalimittimelmax(std::uint32_t(Int(Arg(SurviveRogueArg::kTimedDrawTaskPoints))));
  }
  return info;
}

// How many more coins of that kind the player may have, of so many.
std::uint32_t TakeCoins(Messages::SurviveRogueGetInfoResponse& info, bool isOrdinary, std::uint32_t coins) {
  const std::uint32_t most = isOrdinary ? info.gachalimitnomalmax() : info.gachalimittimelmax();
  const std::uint32_t have = isOrdinary ? info.gachalimitnomalcur() : info.gachalimittimelcur();
  const std::uint32_t taken = std::min(coins, most - std::min(have, most));
  isOrdinary ? info.set_gachalimitnomalcur(have + taken) : info.set_gachalimittimelcur(have + taken);
  return taken;
}
}  // namespace

static const Feature survive([](Behaviours& on) {
  on.Command<SurviveRogueFight>([](Caller& caller, const SurviveRogueFightRequest& request,
                                   SurviveRogueFightResponse&) {
    const auto stage = GetConfigDic<SurviveroguesubData>().Find(int(request.fightid()));
    if (!stage) return ERR_PARAMS;
    if (int(caller.player.guardianlevel()) < stage->guadianLv) return ERR_ROGUE_LOCK;
    if (!Pay(caller.player, Format("{0},{1}", kEnergy, stage->apCost))) return ERR_MAIN_ENERGY_NOT_ENOUGH;
    caller.own.Of<SurviveFight>().stage = stage->id;
    return SUCCESSED;
  });

  on.Command<SurviveRogueFightComplete>([](Caller& caller, const SurviveRogueFightCompleteRequest& request,
                                           SurviveRogueFightCompleteResponse& reply) {
    SurviveFight& fight = caller.own.Of<SurviveFight>();
    const auto stage = GetConfigDic<SurviveroguesubData>().Find(fight.stage);
    if (!stage) return ERR_PARAMS;  // each run pays once
    fight.stage = 0;
    auto& info = InfoOf(caller);
    const auto lived = std::min(request.keeptime(), std::uint32_t(stage->winTime));
    const auto group = GetConfigDic<SurviverogueData>().Find(stage->groupId);
    if (const std::uint32_t coins = TakeCoins(info, !group || group->type == kOrdinary, lived / kCoinSeconds)) {
      Give(caller.player, kCoin, coins);
      Messages::Item& item = *reply.add_itemlist();
      item.set_tplid(kCoin);
      item.set_count(coins);
    }
    const auto& won = info.recordfightidlist();
    if (lived == std::uint32_t(stage->winTime) && std::find(won.begin(), won.end(), stage->id) == won.end()) {
      info.add_recordfightidlist(stage->id);  // it can be swept from now on
    }
    reply.set_gachalimitnomalmax(info.gachalimitnomalmax());
    reply.set_gachalimittimelmax(info.gachalimittimelmax());
    reply.set_gachalimitnomalcur(info.gachalimitnomalcur());
    reply.set_gachalimittimelcur(info.gachalimittimelcur());
    return SUCCESSED;
  });

  on.Command<SurviveRogueRevive>([](Caller& caller, const SurviveRogueReviveRequest& request,
                                    SurviveRogueReviveResponse&) {
    return request.isbyad() || PayRevival(caller.player) ? SUCCESSED : ERR_ITEM_INSUFFICIENT;
  });
});

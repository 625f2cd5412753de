#include <algorithm>
#include <utility>
#include <vector>

#include "base/json.h"
#include "config/cells.h"
#include "config/tables/mainwildboss.h"
#include "config/tables/randombeaconmain.h"
#include "net/messages/rogue.pb.h"
#include "net/messages/trial.pb.h"
#include "servers/game/behaviours.h"

// Fights that a player has to find first: beacons, which are used up by a victory, and the wild bosses that runs call.
// They cost energy once they are over, and a defeat costs less.

namespace {
struct BeaconFightRecord {
  std::uint64_t beacon = 0;  // the player's own, or that of whom he helps
  int tplId = 0;             // row of randomBeaconMain; 0: none is under way
};
JSON_FIELDS(BeaconFightRecord, beacon, tplId)

// What the room of a team knows of its beacon.
struct BeaconJsonData {
  std::uint64_t dataId = 0;
  int tplId = 0;
  std::vector<int> baseAttrs, randomAttrs;
};
JSON_FIELDS(BeaconJsonData, dataId, tplId, baseAttrs, randomAttrs)

struct WildBossFight {
  int boss = 0;  // row of mainWildBoss; 0: none is under way
};
JSON_FIELDS(WildBossFight, boss)

template <class Row>
bool CanFight(const Player& player, const Row& row) {
  return CountOf(player, kEnergy) >= std::uint32_t(row.apCost);
}

template <class Row>
void Settle(Player& player, const Row& row, bool isWin, Messages::AllReward& reward) {
  const auto cost = std::min(std::uint32_t(isWin ? row.apCost : row.apCostFail), CountOf(player, kEnergy));
  Pay(player, Format("{0},{1}", kEnergy, cost));
  if (isWin) GiveReward(player, row.basicReward, reward);
}

// Whoever helped somebody else gets a smaller reward for nothing.
ErrorCodeEnum SettleBeacon(Caller& caller, bool isWin, Messages::AllReward& reward) {
  const BeaconFightRecord fight = std::exchange(caller.own.Of<BeaconFightRecord>(), {});
  const auto row = GetConfigDic<RandombeaconmainData>().Find(fight.tplId);
  if (!row) return ERR_BEACON_IS_NOT_EXIST;
  auto& beacons = *caller.player.mutable_beaconlist();
  const auto own = std::find_if(beacons.begin(), beacons.end(),
                                [&](const Messages::Beacon& beacon) { return beacon.id() == fight.beacon; });
  if (own != beacons.end()) {
    Settle(caller.player, *row, isWin, reward);
    if (isWin) beacons.erase(own);
  } else if (isWin) {
    GiveReward(caller.player, row->assistBasicReward, reward);
  }
  return SUCCESSED;
}
}  // namespace

static const Feature beacons([](Behaviours& on) {
  on.Command<BeaconFight>([](Caller& caller, const BeaconFightRequest& request, BeaconFightResponse&) {
    const auto* beacon = FindIn(caller.player.beaconlist(), &Messages::Beacon::id, request.fightid());
    const auto row = beacon ? GetConfigDic<RandombeaconmainData>().Find(beacon->tplid()) : nullptr;
    if (!row) return ERR_BEACON_IS_NOT_EXIST;
    if (!CanFight(caller.player, *row)) return ERR_MAIN_ENERGY_NOT_ENOUGH;
    caller.own.Of<BeaconFightRecord>() = {beacon->id(), row->id};
    return SUCCESSED;
  });
  on.Command<BeaconTeamFight>([](Caller& caller, const BeaconTeamFightRequest& request, BeaconTeamFightResponse&) {
    BeaconJsonData beacon;
    if (!ReadJson(request.extdata(), beacon)) return ERR_PARAMS;
    if (!GetConfigDic<RandombeaconmainData>().Find(beacon.tplId)) return ERR_BEACON_IS_NOT_EXIST;
    caller.own.Of<BeaconFightRecord>() = {beacon.dataId, beacon.tplId};
    return SUCCESSED;
  });
  on.Command<BeaconFightComplete>(
      [](Caller& caller, const BeaconFightCompleteRequest& request, BeaconFightCompleteResponse& reply) {
        return SettleBeacon(caller, request.iswin(), *reply.mutable_reward());
      });
  on.Command<BeaconTeamFightComplete>(
      [](Caller& caller, const BeaconTeamFightCompleteRequest& request, BeaconTeamFightCompleteResponse& reply) {
        return SettleBeacon(caller, request.iswin(), *reply.mutable_reward());
      });

  on.Command<FightRogueWildBoss>(
      [](Caller& caller, const FightRogueWildBossRequest& request, FightRogueWildBossResponse&) {
        const auto row = GetConfigDic<MainwildbossData>().Find(int(request.bossid()));
        const auto& lists = caller.player.wildbosslist();
        const bool isThere = row && std::any_of(lists.begin(), lists.end(), [&](const Messages::WildBoss& bosses) {
                               const auto& ids = bosses.bossidlist();
                               return std::find(ids.begin(), ids.end(), request.bossid()) != ids.end();
                             });
        if (!isThere) return ERR_WILD_BOSS_NOT_EXIST;
        if (!CanFight(caller.player, *row)) return ERR_MAIN_ENERGY_NOT_ENOUGH;
        caller.own.Of<WildBossFight>().boss = row->id;
        return SUCCESSED;
      });
  on.Command<FightWildBossComplete>(
      [](Caller& caller, const FightWildBossCompleteRequest& request, FightWildBossCompleteResponse& reply) {
        const auto row = GetConfigDic<MainwildbossData>().Find(std::exchange(caller.own.Of<WildBossFight>().boss, 0));
        if (!row) return ERR_WILD_BOSS_NOT_IN_FIGHT;
        Settle(caller.player, *row, request.iswin(), *reply.mutable_reward());
        if (!request.iswin()) return SUCCESSED;
        for (Messages::WildBoss& bosses : *caller.player.mutable_wildbosslist()) bosses.clear_bossidlist();
        return SUCCESSED;
      });
});

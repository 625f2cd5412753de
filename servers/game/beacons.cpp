#include <algorithm>
#include <climits>
#include <utility>
#include <vector>

#include "base/json.h"
#include "base/random.h"
#include "config/cells.h"
#include "config/rules/beacons.h"
#include "config/tables/mainwildboss.h"
#include "config/tables/randombeaconfix.h"
#include "config/tables/randombeaconmain.h"
#include "config/tables/randombeaconmerge.h"
#include "net/commands/rogue.h"
#include "net/commands/trial.h"
#include "net/messages/rogue.pb.h"
#include "net/messages/trial.pb.h"
#include "servers/game/behaviours.h"
#include "servers/game/counters.h"
#include "servers/game/trials.h"

// Fights that a player has to find first: beacons, which are used up by a victory, and the wild bosses that runs call.
// They cost energy once they are over, and a defeat costs less.

namespace {
struct BeaconFightRecord {
  std::uint64_t beacon = 0;  // the player's own; 0: he helps somebody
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

// What was drawn for a beacon and waits for the player's word.
struct BeaconProposal {
  std::uint64_t beacon = 0;
  std::vector<int> features;
};
JSON_FIELDS(BeaconProposal, beacon, features)

struct CheckedBeacon {
  int tplId = 0;
};
JSON_FIELDS(CheckedBeacon, tplId)

struct WildBossFight {
  int boss = 0;  // row of mainWildBoss; 0: none is under way
};
JSON_FIELDS(WildBossFight, boss)

template <class Row>
bool CanFight(const Player& player, const Row& row) {
  return CountOf(player, kEnergy) >= std::uint32_t(row.apCost);
}

// Who spent the energy on something else meanwhile has no reward. Answers whether there was one.
template <class Row>
bool Settle(Player& player, const Row& row, bool isWin, Messages::AllReward& reward) {
  const std::uint32_t cost = std::uint32_t(isWin ? row.apCost : row.apCostFail), held = CountOf(player, kEnergy);
  Pay(player, {kEnergy, std::min(cost, held)});
  const bool isRewarded = isWin && held >= cost;
  if (isRewarded) {
    GiveExperience(player, row.apCost);
    GiveReward(player, row.basicReward, reward);
  }
  return isRewarded;
}

// Some features of a beacon bring more.
void GiveFeatures(Player& player, const Messages::Beacon& beacon, Messages::AllReward& reward) {
  for (const auto* features : {&beacon.baseattr(), &beacon.randomattr()}) {
    for (const int id : *features) {
      const auto feature = GetConfigDic<RandombeaconfixData>().Find(id);
      if (feature) GiveReward(player, feature->basicReward, reward);
    }
  }
}

// Help is wanted only so often a day, for each quality.
void CountHelp(Player& player, std::uint32_t quality) {
  auto& counts = *player.mutable_beaconteamcountlist();
  Messages::BeaconTeamCount* count = FindIn(counts, &Messages::BeaconTeamCount::quality, quality);
  if (!count) {
    count = counts.Add();
    count->set_quality(quality);
  }
  count->set_count(count->count() + 1);
}
bool MayHelp(const Player& player, int quality) {
  const auto* used =
      FindIn(player.beaconteamcountlist(), &Messages::BeaconTeamCount::quality, static_cast<std::uint32_t>(quality));
  const int most = NumberFor(Arg(RandomBeaconArg::kTeamTimes), quality, INT_MAX);
  return !used || static_cast<int>(used->count()) < most;
}

// Whoever helped somebody else gets a smaller reward for nothing.
ErrorCodeEnum SettleBeacon(Caller& caller, bool isWin, Messages::AllReward& reward) {
  const BeaconFightRecord fight = std::exchange(caller.own.Of<BeaconFightRecord>(), {});
  const auto row = GetConfigDic<RandombeaconmainData>().Find(fight.tplId);
  if (!row) return ERR_BEACON_IS_NOT_EXIST;
  if (isWin) CountVictoryOn(caller, row->mapId);
  auto& beacons = *caller.player.mutable_beaconlist();
  if (const Messages::Beacon* own = FindIn(beacons, &Messages::Beacon::id, fight.beacon)) {
    if (Settle(caller.player, *row, isWin, reward)) GiveFeatures(caller.player, *own, reward);
    // What it brought may be beacons, too: its place is looked for only now.
    if (isWin) beacons.erase(std::ranges::find(beacons, fight.beacon, &Messages::Beacon::id));
  } else if (isWin) {
    GiveReward(caller.player, row->assistBasicReward, reward);
    CountHelp(caller.player, static_cast<std::uint32_t>(ConfigUtility::GetItemData(row->id)->quality));
  }
  return SUCCESSED;
}

Messages::Beacon* FindBeacon(Player& player, std::uint64_t id) {
  return FindIn(*player.mutable_beaconlist(), &Messages::Beacon::id, id);
}

ErrorCodeEnum LockBeacons(Player& player, const BeaconLockRequest& request, BeaconLockResponse&) {
  for (const std::uint64_t id : request.idlist()) {
    Messages::Beacon* beacon = FindBeacon(player, id);
    if (!beacon) return ERR_BEACON_IS_NOT_EXIST;
    beacon->set_islock(request.islock());
  }
  return SUCCESSED;
}

// One of the group, each as likely as its ratio says; 0: the group is empty.
int DrawMerged(Random& random, int group) {
  const auto& rows = GetConfigDic<RandombeaconmergeData>();
  int all = 0;
  for (const RandombeaconmergeData& row : rows) all += row.groupId == group ? row.ratio : 0;
  int drawn = all > 0 ? random.Range(0, all) : 0;
  for (const RandombeaconmergeData& row : rows) {
    if (row.groupId != group) continue;
    if (drawn < row.ratio) return row.beaconId;
    drawn -= row.ratio;
  }
  return 0;
}

ErrorCodeEnum MergeBeacons(Caller& caller, const BeaconMergeRequest& request, BeaconMergeResponse& reply) {
  Player& player = caller.player;
  const Messages::Beacon* main = FindBeacon(player, request.mainbeaconid());
  const auto row = main ? GetConfigDic<RandombeaconmainData>().Find(main->tplid()) : nullptr;
  if (!row) return ERR_BEACON_IS_NOT_EXIST;
  const auto item = ConfigUtility::GetItemData(main->tplid());
  const BeaconMaterials wanted = MaterialsOf(*row);
  std::vector<std::uint64_t> taken{main->id()};
  if (request.costbeaconidlist_size() != wanted.count) return ERR_BEACON_MERGE_BEACON_NUM;
  if (main->islock()) return ERR_BEACON_IS_LOCK;
  for (const std::uint64_t id : request.costbeaconidlist()) {
    const Messages::Beacon* material = FindBeacon(player, id);
    if (!material || std::ranges::find(taken, id) != taken.end()) return ERR_BEACON_IS_NOT_EXIST;
    if (material->islock()) return ERR_BEACON_IS_LOCK;
    if (!IsBeaconMaterial(*item, wanted, *ConfigUtility::GetItemData(material->tplid()))) {
      return ERR_BEACON_MERGE_COST_QUALITY;
    }
    taken.push_back(id);
  }
  Random random(static_cast<std::uint32_t>(caller.now + main->id()));
  const int made = DrawMerged(random, row->mergeBeaconGroup);
  if (!CanMergeBeacon(*item) || made == 0) return ERR_BEACON_MERGE_COST_GRADE;
  if (!Pay(player, row->mergeCost)) return ERR_ITEM_INSUFFICIENT;
  auto& beacons = *player.mutable_beaconlist();
  beacons.erase(std::remove_if(beacons.begin(), beacons.end(),
                               [&](const auto& beacon) { return std::ranges::count(taken, beacon.id()) > 0; }),
                beacons.end());
  *reply.add_newbeaconlist() = GiveBeacon(player, made);
  return SUCCESSED;
}

ErrorCodeEnum ShuffleBeacon(Caller& caller, const BeaconShuffleRequest& request, BeaconShuffleResponse& reply) {
  Messages::Beacon* beacon = FindBeacon(caller.player, request.id());
  const auto row = beacon ? GetConfigDic<RandombeaconmainData>().Find(beacon->tplid()) : nullptr;
  if (!row) return ERR_BEACON_IS_NOT_EXIST;
  const int limit = RerollLimit(ConfigUtility::GetItemData(beacon->tplid())->quality);
  if (static_cast<int>(beacon->shufflecount()) >= limit) return ERR_BEACON_SHUFFLE_COUNT_LIMIT;
  const std::int64_t price = RerollPrice(*row, beacon->shufflecount());
  if (!Pay(caller.player, {Int(Arg(RandomBeaconArg::kResetItem)), price})) return ERR_ITEM_INSUFFICIENT;
  beacon->set_shufflecount(beacon->shufflecount() + 1);

  // Each feature at most once, and none that the beacon has anyhow.
  std::vector<int> free;
  const auto& fixed = beacon->baseattr();
  for (const RandombeaconfixData& feature : GetConfigDic<RandombeaconfixData>()) {
    if (std::find(fixed.begin(), fixed.end(), feature.id) == fixed.end()) free.push_back(feature.id);
  }
  Random random(static_cast<std::uint32_t>(caller.now + beacon->id() + beacon->shufflecount()));
  BeaconProposal& proposal = caller.own.Of<BeaconProposal>();
  proposal = {beacon->id(), {}};
  for (int i = 0; i < beacon->randomattr_size() && !free.empty(); ++i) {
    const auto drawn = free.begin() + random.Range(0, static_cast<int>(free.size()));
    proposal.features.push_back(*drawn);
    reply.add_randomattr(*drawn);
    free.erase(drawn);
  }
  return SUCCESSED;
}

ErrorCodeEnum SaveShuffle(Caller& caller, const BeaconSaveShuffleRequest& request, BeaconSaveShuffleResponse&) {
  Messages::Beacon* beacon = FindBeacon(caller.player, request.id());
  if (!beacon) return ERR_BEACON_IS_NOT_EXIST;
  const BeaconProposal proposal = std::exchange(caller.own.Of<BeaconProposal>(), {});
  if (proposal.beacon != beacon->id()) return ERR_BEACON_SHUFFLE_SAVE_DATA;
  beacon->mutable_randomattr()->Assign(proposal.features.begin(), proposal.features.end());
  return SUCCESSED;
}
}  // namespace

ErrorCodeEnum AllowBeacon(const Player& player, std::string_view param, bool isOwner) {
  CheckedBeacon beacon;
  const auto row = ReadJson(param, beacon) ? GetConfigDic<RandombeaconmainData>().Find(beacon.tplId) : nullptr;
  if (!row) return ERR_BEACON_IS_NOT_EXIST;
  if (static_cast<int>(player.guardianlevel()) < row->lvLimit) return ERR_GUARDIAN_LEVEL_NOT_ENOUGH;
  if (!CanFight(player, *row)) return ERR_MAIN_ENERGY_NOT_ENOUGH;
  return isOwner || MayHelp(player, ConfigUtility::GetItemData(row->id)->quality) ? SUCCESSED : ERR_PARAMS;
}

static const Feature beacons([](Behaviours& on) {
  on.NewDay([](Caller& caller) { caller.player.clear_beaconteamcountlist(); });
  on.Command<BeaconLock>(&LockBeacons);
  on.Command<BeaconMerge>(&MergeBeacons);
  on.Command<BeaconShuffle>(&ShuffleBeacon);
  on.Command<BeaconSaveShuffle>(&SaveShuffle);
  on.Command<BeaconFight>([](Caller& caller, const BeaconFightRequest& request, BeaconFightResponse&) {
    const auto* beacon = FindIn(caller.player.beaconlist(), &Messages::Beacon::id, request.fightid());
    const auto row = beacon ? GetConfigDic<RandombeaconmainData>().Find(beacon->tplid()) : nullptr;
    if (!row) return ERR_BEACON_IS_NOT_EXIST;
    if (static_cast<int>(caller.player.guardianlevel()) < row->lvLimit) return ERR_GUARDIAN_LEVEL_NOT_ENOUGH;
    if (!CanFight(caller.player, *row)) return ERR_MAIN_ENERGY_NOT_ENOUGH;
    caller.own.Of<BeaconFightRecord>() = {beacon->id(), row->id};
    return SUCCESSED;
  });
  on.Command<BeaconTeamFight>([](Caller& caller, const BeaconTeamFightRequest& request, BeaconTeamFightResponse&) {
    BeaconJsonData beacon;
    if (!ReadJson(request.extdata(), beacon)) return ERR_PARAMS;
    const auto row = GetConfigDic<RandombeaconmainData>().Find(beacon.tplId);
    if (!row) return ERR_BEACON_IS_NOT_EXIST;
    // Things of two players may have the same number, so that alone doesn't make it his.
    const Messages::Beacon* own = FindBeacon(caller.player, beacon.dataId);
    const bool isOwn = std::exchange(caller.own.Of<LedTeam>().isChecked, false) && own && own->tplid() == row->id;
    if (!isOwn && !MayHelp(caller.player, ConfigUtility::GetItemData(row->id)->quality)) return ERR_PARAMS;
    caller.own.Of<BeaconFightRecord>() = {isOwn ? beacon.dataId : 0, beacon.tplId};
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
        CountVictoryOn(caller, row->mapId);
        for (Messages::WildBoss& bosses : *caller.player.mutable_wildbosslist()) {
          auto& found = *bosses.mutable_bossidlist();
          found.erase(std::remove(found.begin(), found.end(), std::uint32_t(row->id)), found.end());
        }
        return SUCCESSED;
      });
});

#include <algorithm>

#include "base/json.h"
#include "config/cells.h"
#include "config/tables/spacetowermain.h"
#include "config/tables/spacetowerstage.h"
#include "config/tables/spacetowerstar.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "servers/game/behaviours.h"
#include "servers/game/counters.h"
#include "servers/game/trials.h"

// The space towers. The reply that tells of them is what the player did there. Towers that are open for a time begin
// anew each week.

namespace {
using Towers = Messages::GetSpaceTowerInfoResponse;

struct TowerFight {
  int stage = 0;  // row of spaceTowerStage; 0: none is under way
};
JSON_FIELDS(TowerFight, stage)

Towers::Tower& TowerOf(Towers& towers, int id) {
  auto* tower = FindIn(*towers.mutable_towerlist(), &Towers::Tower::tplid, std::uint32_t(id));
  if (tower) return *tower;
  tower = towers.add_towerlist();
  tower->set_tplid(std::uint32_t(id));
  tower->set_progress(1);  // the stage to be won next
  return *tower;
}

// Whether they are the stage's first.
bool AddStars(Towers& towers, int stage, const google::protobuf::RepeatedField<std::uint32_t>& stars) {
  auto* known = FindIn(*towers.mutable_starlist(), &Towers::Star::stageid, std::uint32_t(stage));
  const bool isFirst = !known;
  if (isFirst) {
    known = towers.add_starlist();
    known->set_stageid(std::uint32_t(stage));
  }
  for (const std::uint32_t star : NewStars(known->starlist(), stars)) known->add_starlist(star);
  return isFirst;
}
int TowerOfStage(int id) {
  const auto stage = GetConfigDic<SpacetowerstageData>().Find(id);
  return stage ? stage->groupId : 0;
}

int StarsOf(const Towers& towers, int tower) {
  int stars = 0;
  for (const Towers::Star& record : towers.starlist()) {
    if (TowerOfStage(int(record.stageid())) == tower) stars += record.starlist_size();
  }
  return stars;
}

void Forget(Towers& towers, int id) {
  auto& list = *towers.mutable_towerlist();
  list.erase(std::remove_if(list.begin(), list.end(), [&](const auto& tower) { return int(tower.tplid()) == id; }),
             list.end());
  auto& stars = *towers.mutable_starlist();
  stars.erase(std::remove_if(stars.begin(), stars.end(),
                             [&](const auto& record) { return TowerOfStage(int(record.stageid())) == id; }),
              stars.end());
}
}  // namespace

static const Feature tower([](Behaviours& on) {
  on.NewWeek([](Caller& caller) {
    Towers& towers = caller.own.Of<Towers>();
    for (const SpacetowermainData& row : GetConfigDic<SpacetowermainData>()) {
      if (!row.typeArg.empty()) Forget(towers, row.id);
    }
  });

  on.Command<GetSpaceTowerInfo>([](Caller& caller, const GetSpaceTowerInfoRequest&, GetSpaceTowerInfoResponse& reply) {
    Towers& towers = caller.own.Of<Towers>();
    for (const SpacetowermainData& row : GetConfigDic<SpacetowermainData>()) {
      const std::uint64_t left = row.typeArg.empty() ? 0 : NextWeekAt(caller.now) - caller.now;
      TowerOf(towers, row.id).set_lefttime(static_cast<std::int32_t>(std::max<std::uint64_t>(left, 2)));
    }
    reply = towers;
    return SUCCESSED;
  });

  on.Command<SpaceTowerGetStarReward>(
      [](Caller& caller, const SpaceTowerGetStarRewardRequest& request, SpaceTowerGetStarRewardResponse& reply) {
        Towers& towers = caller.own.Of<Towers>();
        const int id = int(request.towerid());
        const auto rows = GetConfigDic<SpacetowerstarData>();
        const auto row = std::ranges::find_if(rows, [&](const SpacetowerstarData& each) {
          return each.groupId == id && each.needStar == int(request.star());
        });
        if (row == rows.end()) return ERR_TOWER_STAR_REWARD_NOT_EXIST;
        auto& taken = *TowerOf(towers, id).mutable_starreward();
        if (std::ranges::count(taken, request.star())) return ERR_TOWER_STAR_REWARD_HAS_GET;
        if (StarsOf(towers, id) < row->needStar) return ERR_TOWER_STAR_REWARD_NOT_ENOUGH;
        taken.Add(request.star());
        GiveReward(caller.player, row->reward, *reply.mutable_reward());
        return SUCCESSED;
      });

  on.Command<FightSpaceTower>([](Caller& caller, const FightSpaceTowerRequest& request, FightSpaceTowerResponse&) {
    const auto stage = GetConfigDic<SpacetowerstageData>().Find(int(request.stageid()));
    if (!stage) return ERR_TOWER_STAGE_ID;
    const auto progress = TowerOf(caller.own.Of<Towers>(), stage->groupId).progress();
    if (stage->sort > int(progress)) return ERR_TOWER_NOT_INDEX;
    if (BestRun(caller.player) < MainLinePosition(stage->mainRogueLimit)) return ERR_TOWER_MAIN_ROGUE_NOT_ENOUGH;
    if (!Pay(caller.player, {kEnergy, stage->apCost})) return ERR_MAIN_ENERGY_NOT_ENOUGH;
    caller.own.Of<TowerFight>().stage = stage->id;
    return SUCCESSED;
  });

  on.Command<FightSpaceTowerComplete>([](Caller& caller, const FightSpaceTowerCompleteRequest& request,
                                         FightSpaceTowerCompleteResponse& reply) {
    const auto stage = GetConfigDic<SpacetowerstageData>().Find(std::exchange(caller.own.Of<TowerFight>().stage, 0));
    if (!stage) return ERR_TOWER_NOT_FIGHT;
    if (!request.iswin()) return SUCCESSED;
    CountVictoryOn(caller, stage->mapId);
    GiveExperience(caller.player, stage->apCost);
    Towers& towers = caller.own.Of<Towers>();
    Towers::Tower& tower = TowerOf(towers, stage->groupId);
    tower.set_progress(std::max(tower.progress(), std::uint32_t(stage->sort + 1)));
    const bool isFirst = AddStars(towers, stage->id, request.starlist());
    GiveReward(caller.player, isFirst ? stage->firstReward : stage->reward, *reply.mutable_reward());
    return SUCCESSED;
  });
});

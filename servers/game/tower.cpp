#include <algorithm>

#include "base/json.h"
#include "config/cells.h"
#include "config/tables/spacetowerstage.h"
#include "config/tables/spacetowerstar.h"
#include "net/messages/trial.pb.h"
#include "servers/game/behaviours.h"

// The space towers. The reply that tells of them is what the player did there.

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
  return *tower;
}

// Stars are earned for good.
bool AddStars(Towers& towers, int stage, const google::protobuf::RepeatedField<std::uint32_t>& stars) {
  auto* known = FindIn(*towers.mutable_starlist(), &Towers::Star::stageid, std::uint32_t(stage));
  const bool isFirst = !known;
  if (isFirst) {
    known = towers.add_starlist();
    known->set_stageid(std::uint32_t(stage));
  }
  for (const std::uint32_t star : stars) {
    const auto& have = known->starlist();
    if (std::find(have.begin(), have.end(), star) == have.end()) known->add_starlist(star);
  }
  return isFirst;
}
}  // namespace

static const Feature tower([](Behaviours& on) {
  on.Command<GetSpaceTowerInfo>([](Caller& caller, const GetSpaceTowerInfoRequest&, GetSpaceTowerInfoResponse& reply) {
    reply = caller.own.Of<Towers>();
    return SUCCESSED;
  });

  on.Command<FightSpaceTower>([](Caller& caller, const FightSpaceTowerRequest& request, FightSpaceTowerResponse&) {
    const auto stage = GetConfigDic<SpacetowerstageData>().Find(int(request.stageid()));
    if (!stage) return ERR_TOWER_STAGE_ID;
    const auto progress = TowerOf(caller.own.Of<Towers>(), stage->groupId).progress();
    if (stage->sort > int(progress) + 1) return ERR_TOWER_NOT_INDEX;
    if (!Pay(caller.player, Format("{0},{1}", kEnergy, stage->apCost))) return ERR_MAIN_ENERGY_NOT_ENOUGH;
    caller.own.Of<TowerFight>().stage = stage->id;
    return SUCCESSED;
  });

  on.Command<FightSpaceTowerComplete>([](Caller& caller, const FightSpaceTowerCompleteRequest& request,
                                         FightSpaceTowerCompleteResponse& reply) {
    const auto stage = GetConfigDic<SpacetowerstageData>().Find(std::exchange(caller.own.Of<TowerFight>().stage, 0));
    if (!stage) return ERR_TOWER_NOT_FIGHT;
    if (!request.iswin()) return SUCCESSED;
    Towers& towers = caller.own.Of<Towers>();
    Towers::Tower& tower = TowerOf(towers, stage->groupId);
    tower.set_progress(std::max(tower.progress(), std::uint32_t(stage->sort)));
    const bool isFirst = AddStars(towers, stage->id, request.starlist());
    GiveReward(caller.player, isFirst ? stage->firstReward : stage->reward, *reply.mutable_reward());
    return SUCCESSED;
  });
});

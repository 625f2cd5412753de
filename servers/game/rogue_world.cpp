#include <algorithm>
#include <vector>

#include "base/json.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/marks/mainroguetask.h"
#include "config/tables/mainrogue.h"
#include "config/tables/mainroguetask.h"
#include "config/tables/mainwildboss.h"
#include "config/tables/soulstorytask.h"
#include "config/tables/vip.h"
#include "net/commands/rogue.h"
#include "net/commands/task.h"
#include "net/messages/rogue.pb.h"
#include "net/messages/task.pb.h"
#include "servers/game/behaviours.h"
#include "servers/game/claimed_tasks.h"

// What the worlds of the runs have beside them: rewards along the way, the tales of servants, and sweeps, whose energy
// draws wild bosses near.

namespace {
using StageTasks = google::protobuf::RepeatedPtrField<Messages::StageTask>;

struct WorldRewards {
  std::vector<int> tasks, tales;  // that were claimed
};
JSON_FIELDS(WorldRewards, tasks, tales)

template <class Row>
std::vector<int>& ClaimedOf(Caller& caller) {
  WorldRewards& rewards = caller.own.Of<WorldRewards>();
  if constexpr (std::is_same_v<Row, SoulstorytaskData>)
    return rewards.tales;
  else
    return rewards.tasks;
}

template <class Row>
StageTaskStatus StatusOf(Caller& caller, const Row& row) {
  return StatusOf(caller, row, ClaimedOf<Row>(caller));
}
template <class Row>
void Tell(Caller& caller, StageTasks& list) {
  for (const Row& row : GetConfigDic<Row>()) Tell(caller, row, ClaimedOf<Row>(caller), *list.Add());
}
template <class Row>
ErrorCodeEnum Claim(Caller& caller, int id) {
  return Claim<Row>(caller, id, ClaimedOf<Row>(caller));
}

// The red point of the rewards, and whether there is a tale to follow.
void TellWhatWaits(Caller& caller) {
  const auto tasks = GetConfigDic<MainroguetaskData>();
  SetTip(caller.player, Marks::MainRogueTask, std::ranges::any_of(tasks, [&](const MainroguetaskData& row) {
           return StatusOf(caller, row) == StageTaskStatus::Finish;
         }));
  const auto tales = GetConfigDic<SoulstorytaskData>();
  caller.player.set_isshowsoulstorytask(std::ranges::any_of(
      tales, [&](const SoulstorytaskData& row) { return StatusOf(caller, row) != StageTaskStatus::GetReward; }));
}

// ----- Sweeps -----

constexpr std::uint32_t kMainRogue = 1;  // type of sweeps for adverts

bool TakeFreeSweep(Player& player) {
  auto* swept = FindIn(*player.mutable_adsweeplist(), &Messages::ADSweep::type, kMainRogue);
  if (!swept) {
    swept = player.add_adsweeplist();
    swept->set_type(kMainRogue);
  }
  const auto vip = GetConfigDic<VipData>().Find(int(player.viplevel()));
  const int allowed = Int(Arg(MainRogueArg::kAdvertSweeps)) + (vip ? vip->rushTimes : 0);
  if (int(swept->count()) >= allowed) return false;
  swept->set_count(swept->count() + 1);
  return true;
}

// With each measure of energy another boss comes out, as long as the worlds up to this one have more.
void DrawBossNear(Player& player, const MainrogueData& grade) {
  Messages::WildBoss& bosses = *player.mutable_wildbosslist(0);
  const auto needed = std::uint32_t(grade.wildBossValue);
  bosses.set_grade(std::uint32_t(grade.id));
  bosses.set_progress(std::min(bosses.progress() + std::uint32_t(grade.apCost), needed));
  if (bosses.progress() < needed) return;
  for (const MainwildbossData& boss : GetConfigDic<MainwildbossData>()) {
    if (boss.groupId > Int(grade.uiGroup) || std::ranges::count(bosses.bossidlist(), std::uint32_t(boss.id))) continue;
    bosses.add_bossidlist(std::uint32_t(boss.id));
    return bosses.set_progress(0);
  }
}
}  // namespace

static const Feature worldTasks([](Behaviours& on) {
  on.Always(TellWhatWaits);

  on.Command<GetMainRogueTask>([](Caller& caller, const GetMainRogueTaskRequest&, GetMainRogueTaskResponse& reply) {
    Tell<MainroguetaskData>(caller, *reply.mutable_tasklist());
    Tell<SoulstorytaskData>(caller, *reply.mutable_storytasklist());
    return SUCCESSED;
  });
  on.Command<GetMainRogueTaskReward>(
      [](Caller& caller, const GetMainRogueTaskRewardRequest& request, GetMainRogueTaskRewardResponse& reply) {
        const int id = int(request.tplid());
        const ErrorCodeEnum result = Claim<MainroguetaskData>(caller, id);
        if (result != SUCCESSED) return result;
        GiveReward(caller.player, GetConfigDic<MainroguetaskData>().Find(id)->reward, *reply.mutable_reward());
        return SUCCESSED;
      });
  on.Command<GetAllMainRogueTaskReward>(
      [](Caller& caller, const GetAllMainRogueTaskRewardRequest&, GetAllMainRogueTaskRewardResponse& reply) {
        for (const MainroguetaskData& row : GetConfigDic<MainroguetaskData>()) {
          if (Claim<MainroguetaskData>(caller, row.id) != SUCCESSED) continue;
          GiveReward(caller.player, row.reward, *reply.mutable_reward());
        }
        return SUCCESSED;
      });

  on.Command<GetSoulStoryTask>([](Caller& caller, const GetSoulStoryTaskRequest&, GetSoulStoryTaskResponse& reply) {
    Tell<SoulstorytaskData>(caller, *reply.mutable_tasklist());
    return SUCCESSED;
  });
  on.Command<GetSoulStoryTaskReward>(
      [](Caller& caller, const GetSoulStoryTaskRewardRequest& request, GetSoulStoryTaskRewardResponse& reply) {
        const ErrorCodeEnum result = Claim<SoulstorytaskData>(caller, request.tplid());
        if (result != SUCCESSED) return result;
        const auto tale = GetConfigDic<SoulstorytaskData>().Find(request.tplid());
        GiveServant(caller.player, tale->soulId, *reply.mutable_reward());
        return SUCCESSED;
      });
});

static const Feature sweeps([](Behaviours& on) {
  on.NewDay([](Caller& caller) { caller.player.clear_adsweeplist(); });

  on.Command<RogueSweep>([](Caller& caller, const RogueSweepRequest& request, RogueSweepResponse& reply) {
    Player& player = caller.player;
    const auto grade = GetConfigDic<MainrogueData>().Find(int(request.grade()));
    if (!grade || MainLinePosition(grade->rushUnlock) > BestRun(player)) return ERR_ROGUE_LOCK;
    if (!Pay(player, {kEnergy, grade->apCost})) return ERR_MAIN_ENERGY_NOT_ENOUGH;
    if (!(request.isbyad() ? TakeFreeSweep(player) : PayOneOf(player, grade->rushCost))) return ERR_ITEM_INSUFFICIENT;
    GiveExperience(player, grade->apCost);
    GiveReward(player, grade->rushReward, *reply.mutable_reward());
    DrawBossNear(player, *grade);
    return SUCCESSED;
  });
});

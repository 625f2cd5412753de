#include <algorithm>

#include "config/cells.h"
#include "config/tables/guardiangrade.h"
#include "config/tables/guardianlevel.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "servers/game/behaviours.h"
#include "servers/game/counters.h"

// The guardian rises by itself once there is enough experience, up to the limit of its grade; the player asks for the
// next grade when the tasks of this one are done.

namespace {
void RaiseLevel(Caller& caller) {
  Player& player = caller.player;
  const auto& levels = GetConfigDic<GuardianlevelData>();
  const auto grade = GetConfigDic<GuardiangradeData>().Find(static_cast<int>(player.guardiangrade()));
  while (grade && static_cast<int>(player.guardianlevel()) < grade->gradeLimit) {
    const int level = static_cast<int>(player.guardianlevel());
    const auto row = levels.Find(level);
    if (!row || row->cost.empty() || !levels.Find(level + 1) || !Pay(player, row->cost)) return;
    GiveReward(player, row->reward);
    player.set_guardianlevel(player.guardianlevel() + 1);
  }
}
}  // namespace

static const Feature guardian([](Behaviours& on) {
  on.Always(RaiseLevel);

  on.Command<GuardianGradeUp>([](Caller& caller, const GuardianGradeUpRequest&, GuardianGradeUpResponse& reply) {
    Player& player = caller.player;
    const auto& grades = GetConfigDic<GuardiangradeData>();
    const int grade = static_cast<int>(player.guardiangrade());
    const auto row = grades.Find(grade);
    if (!row || !grades.Find(grade + 1)) return ERR_GUARDIAN_LEVEL_MAX;
    if (static_cast<int>(player.guardianlevel()) < row->gradeLimit) return ERR_GUARDIAN_LEVEL_NOT_ENOUGH;
    const auto tasks = Split(row->task, '&').List();
    const bool isReady = std::ranges::all_of(tasks, [&](std::string_view task) { return IsDone(caller, task); });
    if (!isReady) return ERR_GUARDIAN_LEVEL_TASK_NOT_COMPLETE;
    GiveReward(player, row->reward, *reply.mutable_reward());
    player.set_guardiangrade(player.guardiangrade() + 1);
    return SUCCESSED;
  });
});

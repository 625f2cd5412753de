#include <algorithm>
#include <string_view>

#include "config/cells.h"
#include "config/enums/tasktype.h"
#include "config/marks/herorecord.h"
#include "config/tables/warriorrecordevent.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "servers/game/behaviours.h"
#include "servers/game/counters.h"

// The warrior's records: one task after the other, from record to record. Their rewards wait until they are fetched.

namespace {
enum TaskType { kEnd, kCondition, kBattle, kChallenge };

Ref<const WarriorrecordeventData> TaskAt(std::uint32_t record, std::uint32_t sort) {
  for (const WarriorrecordeventData& row : GetConfigDic<WarriorrecordeventData>()) {
    if (row.groupId == static_cast<int>(record) && row.sort == static_cast<int>(sort)) return &row;
  }
  return nullptr;
}
Ref<const WarriorrecordeventData> CurrentTask(const Player& player) {
  return TaskAt(player.warriorcurgroupid(), player.warriorcursort());
}

// Behind the last task of a record the next one begins. Behind the very last, its end is where the player stays, until
// there is another.
void BeginNextRecord(Player& player) {
  const auto next = CurrentTask(player);
  if ((next && next->type != kEnd) || !TaskAt(player.warriorcurgroupid() + 1, 1)) return;
  player.set_warriorcurgroupid(player.warriorcurgroupid() + 1);
  player.set_warriorcursort(1);
}

void Finish(Player& player, const WarriorrecordeventData& task) {
  player.add_warriorrewardtplidlist(task.id);
  player.set_warriorcursort(player.warriorcursort() + 1);
  BeginNextRecord(player);
}

void Reward(Player& player, const WarriorrecordeventData& task, GetWarriorRecordRewardResponse& told) {
  Messages::AllReward won;
  GiveReward(player, task.reward, won, task.equipLevel);
  told.mutable_equips()->Swap(won.mutable_equipitemlist());
  told.mutable_items()->Swap(won.mutable_itemlist());
  for (const Messages::SkillBook& book : won.skillbooklist()) {
    Messages::Item& item = *told.add_items();
    item.set_tplid(static_cast<int>(book.tplid()));
    item.set_count(1);
  }
}

// Begins the first record, and finishes what has come true.
void Follow(Caller& caller) {
  Player& player = caller.player;
  if (player.warriorcurgroupid() == 0) player.set_warriorcurgroupid(1);
  if (player.warriorcursort() == 0) player.set_warriorcursort(1);
  BeginNextRecord(player);
  for (auto task = CurrentTask(player); task; task = CurrentTask(player)) {
    const bool isDone = (task->type == kCondition || task->type == kChallenge) && IsDone(caller, task->typeArg);
    if (!isDone) break;
    Finish(player, *task);
  }
  SetTip(player, Marks::HeroRecord, !player.warriorrewardtplidlist().empty());
}
}  // namespace

static const Feature warriorRecords([](Behaviours& on) {
  on.Always(Follow);

  on.Command<GetWarriorRecordInfo>(
      [](Player& player, const GetWarriorRecordInfoRequest&, GetWarriorRecordInfoResponse& reply) {
        *reply.mutable_rewardtplidlist() = player.warriorrewardtplidlist();
        reply.set_curgroupid(player.warriorcurgroupid());
        reply.set_cursort(player.warriorcursort());
        reply.set_progress(player.warriorprogress());
        return SUCCESSED;
      });

  // The client has won the battle of the current task.
  on.Command<WarriorRecordComplete>(
      [](Caller& caller, const WarriorRecordCompleteRequest&, WarriorRecordCompleteResponse&) {
        Player& player = caller.player;
        const auto task = CurrentTask(player);
        if (!task || task->type != kBattle) return ERR_WARRIOR_RECORD_COMPLETE;
        CountVictoryOn(caller, Int(CellFields<std::string_view, 2, '|'>(task->typeArg)[0]));
        Finish(player, *task);
        constexpr int kWorth = 10;  // it costs no energy, and teaches as if it did
        GiveExperience(player, kWorth);
        return SUCCESSED;
      });

  on.Command<GetWarriorRecordReward>(
      [](Player& player, const GetWarriorRecordRewardRequest& request, GetWarriorRecordRewardResponse& reply) {
        auto& waiting = *player.mutable_warriorrewardtplidlist();
        const auto found = std::ranges::find(waiting, static_cast<int>(request.tplid()));
        const auto task = GetConfigDic<WarriorrecordeventData>().Find(static_cast<int>(request.tplid()));
        if (found == waiting.end() || !task) return ERR_NO_THE_WARRIOR_RECORD_REWARD;
        waiting.erase(found);
        Reward(player, *task, reply);
        return SUCCESSED;
      });
});

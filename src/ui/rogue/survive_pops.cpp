#include <algorithm>
#include <vector>

#include "base/messages/surviverogueviewmsg.h"
#include "config/tables/costrewardgroup.h"
#include "config/tables/gachalimittask.h"
#include "config/tables/surviveroguesub.h"
#include "config/tables/surviveroguesubtask.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "core/common/screens/surviverewardhelppopview.h"
#include "net/commands/rogue.h"
#include "net/messages/rogue.pb.h"
#include "player/models/survive_info.h"
#include "player/models/task_model.h"
#include "player/rules/rewards.h"
#include "ui/parts/race_task_item.h"
#include "ui/rewards/rewards.h"

// What survival trials bring beside their fights: goals of a grade, tasks that raise the week's coins, and a table of
// what each minute is worth.

namespace {
std::vector<TaskInfoData>& TasksOf(TaskFamily family) { return OwnTasks()[family]; }

void Finish(std::vector<TaskInfoData>& tasks, std::uint32_t id) {
  const auto task = std::ranges::find(tasks, int(id), &TaskInfoData::taskId);
  if (task != tasks.end()) task->taskStatus = StageTaskStatus::GetReward;
}
}  // namespace

// The goals of the grade whose page is open; that page has asked for them.
class SurviveTaskPopView final : public View {
 public:
  Text title{*this, "title", Lang::Chapter::SurviveGoalsTitle};
  Button close{*this, "close", &SurviveTaskPopView::HideView};
  RowList<RaceTaskItem> tasks{*this, "tasks", RaceTaskItem::kHeight};

  void BeginShow(const Args&) override { SortTasks<SurviveroguesubtaskData>(Tasks()); }
  void Renew() override {
    tasks.Renew(int(Tasks().size()), [this](RaceTaskItem& item, int i) {
      const TaskInfoData& task = Tasks()[i];
      const auto row = GetConfigDic<SurviveroguesubtaskData>().Find(task.taskId);
      item.Show(task, row ? row->taskArg : std::string_view(), row ? row->reward : std::string_view());
      item.onClaim = [this, id = task.taskId] {
        SurviveRogueGetGradeTaskRewardRequest request;
        request.set_taskid(std::uint32_t(id));
        Send<SurviveRogueGetGradeTaskReward>(std::move(request), &SurviveTaskPopView::OnClaimed);
      };
    });
  }

 private:
  static std::vector<TaskInfoData>& Tasks() { return TasksOf(TaskFamily::Survive); }

  void OnClaimed(const SurviveRogueGetGradeTaskRewardResponse& reply,
                 const SurviveRogueGetGradeTaskRewardRequest& request) {
    Finish(Tasks(), request.taskid());
    ShowRewardTips(GetAllTypeItems(reply.reward()));
    Tell(SurviveRogueViewMsg::SurviveStageTaskUpdate());
  }
};
REGISTER_VIEW(SurviveTaskPopView);

// How many coins of each kind were earned this week, and the tasks that allow more.
class SurviveObtainCoinPopView final : public View {
 public:
  Text title{*this, "title", Lang::Chapter::CoinCapTitle};
  Button close{*this, "close", &SurviveObtainCoinPopView::HideView};
  Text normalLabel{*this, "normalLabel", Lang::Chapter::NormalCoins};
  ProgressBar normalBar{*this, "normalBar"};
  Text normalCount{*this, "normalCount"};
  Text timedLabel{*this, "timedLabel", Lang::Chapter::TimeCoins};
  ProgressBar timedBar{*this, "timedBar"};
  Text timedCount{*this, "timedCount"};
  RowList<RaceTaskItem> tasks{*this, "tasks", RaceTaskItem::kHeight};

  // A task stays where it is when the player takes its reward.
  void BeginShow(const Args&) override { SortTasks<GachalimittaskData>(Tasks()); }
  void Renew() override {
    tasks.Renew(int(Tasks().size()), [this](RaceTaskItem& item, int i) { ShowTask(item, Tasks()[i]); });
    const auto show = [](const SurviveInfo::Coins& coins, Slider& bar, Text& count) {
      bar->SetValueQuietly(coins.cap > 0 ? float(coins.current) / float(coins.cap) : 0);
      count.Set(Format("{0}/{1}", coins.current, coins.cap));
    };
    show(Coins().normal, normalBar, normalCount);
    show(Coins().timed, timedBar, timedCount);
  }

 private:
  static std::vector<TaskInfoData>& Tasks() { return TasksOf(TaskFamily::SurviveCaps); }
  static SurviveInfo& Coins() { return OwnSurvive(); }

  void ShowTask(RaceTaskItem& item, const TaskInfoData& task) {
    const auto row = GetConfigDic<GachalimittaskData>().Find(task.taskId);
    if (!row) return item.Show(task, {}, {});
    const LangText kind =
        row->typeId == SurviveInfo::kOrdinary ? Lang::Chapter::NormalCoinCap : Lang::Chapter::TimeCoinCap;
    item.Show(task, row->taskArg, row->reward, Format("{0} +{1}", kind.Get(), row->gachaAdd));
    item.onClaim = [this, id = task.taskId] {
      SurviveGetLimitTaskRewardRequest request;
      request.set_taskid(std::uint32_t(id));
      Send<SurviveGetLimitTaskReward>(std::move(request), &SurviveObtainCoinPopView::OnClaimed);
    };
  }

  void OnClaimed(const SurviveGetLimitTaskRewardResponse& reply, const SurviveGetLimitTaskRewardRequest& request) {
    Finish(Tasks(), request.taskid());
    if (const auto row = GetConfigDic<GachalimittaskData>().Find(int(request.taskid()))) {
      Coins().CoinsOf(row->typeId).cap += row->gachaAdd;
    }
    ShowRewardTips(GetAllTypeItems(reply.reward()));
    Tell(SurviveRogueViewMsg::GaChaLimitPointUpdate());
  }
};
REGISTER_VIEW(SurviveObtainCoinPopView);

class SurviveRewardHelpPopItem final : public UiPart {
 public:
  static constexpr float kHeight = 84;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Text surviveTime{*this, "surviveTime"};
  Text costAp{*this, "costAp"};
  Text reward{*this, "reward"};

  void InitItem(const CostrewardgroupData& row) {
    surviveTime.Set(Format(Lang::Chapter::SurviveSeconds.Get(), row.surviveTime));
    costAp.Set(Format("-{0}", row.costAp));
    reward.Set(Format("+{0}", row.gachaPoint));
  }
};
REGISTER_COMPONENT(SurviveRewardHelpPopItem);

// What a run of a length costs and earns.
class SurviveRewardHelpPopView final : public View {
 public:
  Text title{*this, "title"};
  Button close{*this, "close", &SurviveRewardHelpPopView::HideView};
  Text timeHead{*this, "timeHead", Lang::Chapter::SurviveTimeColumn};
  Text energyHead{*this, "energyHead", Lang::Chapter::SurviveEnergyColumn};
  Text coinHead{*this, "coinHead", Lang::Chapter::SurviveCoinColumn};
  RowList<SurviveRewardHelpPopItem> rows{*this, "rows", SurviveRewardHelpPopItem::kHeight};

  void BeginShow(const Args& args) override {
    const Screens::SurviveRewardHelpPopView opened = args;
    const auto& grade = *opened.grade;
    title.Set(Format(Lang::Chapter::SurviveRewardTitle.Get(), Utility::GetLangValueByLine(grade.name)));
    std::vector<const CostrewardgroupData*> costs;
    for (const CostrewardgroupData& row : GetConfigDic<CostrewardgroupData>()) {
      if (row.groupId == grade.costReward) costs.push_back(&row);
    }
    std::ranges::sort(costs, {}, &CostrewardgroupData::surviveTime);
    rows.Show(int(costs.size()), [costs](SurviveRewardHelpPopItem& item, int i) { item.InitItem(*costs[i]); });
  }
};
REGISTER_VIEW(SurviveRewardHelpPopView);
